#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/Menu.h"

#include <algorithm>

CMenu::CMenu() = default;
CMenu::~CMenu() = default;

bool CMenu::CreateMenu() {
    m_items.clear();
    ++m_version;
    return true;
}

CMenu::Item* CMenu::Find(UINT item, UINT flags, CMenu** owner, int* position) {
    if (flags & MF_BYPOSITION) {
        if (item >= m_items.size()) return nullptr;
        if (owner) *owner = this;
        if (position) *position = int(item);
        return &m_items[item];
    }
    for (size_t i = 0; i < m_items.size(); ++i) {
        Item& here = m_items[i];
        if (here.popup) {
            if (Item* below = here.popup->Find(item, flags, owner, position)) return below;
        } else if (here.id == item && !(here.flags & MF_SEPARATOR))
            return Find(UINT(i), MF_BYPOSITION, owner, position);
    }
    return nullptr;
}

CMenu* CMenu::GetSubMenu(int position) const {
    return position >= 0 && position < GetMenuItemCount() ? m_items[size_t(position)].popup.get() : nullptr;
}

int CMenu::GetMenuItemCount() const { return int(m_items.size()); }

UINT CMenu::GetMenuItemID(int position) const {
    if (position < 0 || position >= GetMenuItemCount()) return UINT(-1);
    const Item& item = m_items[size_t(position)];
    return item.popup ? UINT(-1) : item.flags & MF_SEPARATOR ? 0 : item.id;
}

std::string CMenu::GetMenuString(UINT item, UINT flags) const {
    const Item* found = const_cast<CMenu*>(this)->Find(item, flags);
    return found ? found->text : "";
}

UINT CMenu::GetMenuState(UINT item, UINT flags) const {
    const Item* found = const_cast<CMenu*>(this)->Find(item, flags);
    if (!found) return UINT(-1);
    return found->popup ? (found->flags & 0xFF) | MF_POPUP | UINT(found->popup->GetMenuItemCount()) << 8 : found->flags;
}

static CMenu::Item MakeItem(UINT flags, UINT id, const std::string& text) {
    CMenu::Item item;
    item.flags = flags & ~UINT(MF_BYPOSITION | MF_POPUP);
    item.id = id;
    if (!(flags & MF_SEPARATOR)) item.text = text;
    return item;
}

bool CMenu::AppendMenu(UINT flags, UINT id, const std::string& text) { return InsertMenu(UINT(-1), flags | MF_BYPOSITION, id, text); }
bool CMenu::AppendMenu(std::unique_ptr<CMenu> popup, const std::string& text) {
    return InsertMenu(UINT(-1), MF_BYPOSITION, std::move(popup), text);
}

bool CMenu::InsertMenu(UINT before, UINT flags, UINT id, const std::string& text) {
    CMenu* owner = this;
    int position = GetMenuItemCount();
    if (!Find(before, flags & MF_BYPOSITION, &owner, &position) && !(flags & MF_BYPOSITION)) return false;
    owner->m_items.insert(owner->m_items.begin() + position, MakeItem(flags, id, text));
    ++owner->m_version;
    return true;
}

bool CMenu::InsertMenu(UINT before, UINT flags, std::unique_ptr<CMenu> popup, const std::string& text) {
    if (!popup) return false;
    CMenu* owner = this;
    int position = GetMenuItemCount();
    if (!Find(before, flags & MF_BYPOSITION, &owner, &position) && !(flags & MF_BYPOSITION)) return false;
    Item item = MakeItem(flags, 0, text);
    item.popup = std::move(popup);
    owner->m_items.insert(owner->m_items.begin() + position, std::move(item));
    ++owner->m_version;
    return true;
}

bool CMenu::ModifyMenu(UINT item, UINT flags, UINT id, const std::string& text) {
    CMenu* owner = nullptr;
    Item* found = Find(item, flags & MF_BYPOSITION, &owner);
    if (!found) return false;
    if (found->popup)
        found->text = text, found->flags = flags & ~UINT(MF_BYPOSITION | MF_POPUP);
    else
        *found = MakeItem(flags, id, text);
    ++owner->m_version;
    return true;
}

bool CMenu::DeleteMenu(UINT item, UINT flags) {
    CMenu* owner = nullptr;
    int position = 0;
    if (!Find(item, flags & MF_BYPOSITION, &owner, &position)) return false;
    owner->m_items.erase(owner->m_items.begin() + position);
    ++owner->m_version;
    return true;
}

std::unique_ptr<CMenu> CMenu::RemoveMenu(UINT item, UINT flags) {
    Item* found = Find(item, flags & MF_BYPOSITION);
    if (!found) return nullptr;
    std::unique_ptr<CMenu> popup = std::move(found->popup);
    DeleteMenu(item, flags);
    return popup;
}

UINT CMenu::CheckMenuItem(UINT item, UINT flags) {
    CMenu* owner = nullptr;
    Item* found = Find(item, flags & MF_BYPOSITION, &owner);
    if (!found) return UINT(-1);
    const UINT old = found->flags & MF_CHECKED;
    found->flags = (found->flags & ~UINT(MF_CHECKED | MF_RADIO)) | (flags & MF_CHECKED);
    if (old != (found->flags & MF_CHECKED)) ++owner->m_version;
    return old;
}

UINT CMenu::EnableMenuItem(UINT item, UINT flags) {
    CMenu* owner = nullptr;
    Item* found = Find(item, flags & MF_BYPOSITION, &owner);
    if (!found) return UINT(-1);
    constexpr UINT kOff = MF_GRAYED | MF_DISABLED;
    const UINT old = found->flags & kOff;
    found->flags = (found->flags & ~kOff) | (flags & kOff);
    if (old != (found->flags & kOff)) ++owner->m_version;
    return old;
}

bool CMenu::CheckMenuRadioItem(UINT first, UINT last, UINT checked, UINT flags) {
    for (UINT item = first; item <= last; ++item)
        if (CheckMenuItem(item, (flags & MF_BYPOSITION) | (item == checked ? MF_CHECKED : MF_UNCHECKED)) != UINT(-1) && item == checked)
            Find(item, flags & MF_BYPOSITION)->flags |= MF_RADIO;
    return true;
}

bool CMenu::SetDefaultItem(UINT item, BOOL byPosition) {
    Item* chosen = item == UINT(-1) ? nullptr : Find(item, byPosition ? MF_BYPOSITION : MF_BYCOMMAND);
    for (Item& other : m_items) other.standard = &other == chosen;
    ++m_version;
    return chosen != nullptr;
}

bool CMenu::SetMenuItemBitmap(UINT item, UINT flags, const CBitmap& bitmap) {
    CMenu* owner = nullptr;
    Item* found = Find(item, flags & MF_BYPOSITION, &owner);
    if (!found) return false;
    found->bitmap = std::make_shared<CBitmap>(bitmap);
    ++owner->m_version;
    return true;
}
