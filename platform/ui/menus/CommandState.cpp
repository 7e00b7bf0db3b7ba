// Asking commands for their state, and the list of recent files, which fills itself that way.
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/WinApp.h"

#include <algorithm>

// The handler may have deleted the item: then there is nothing to change.
UINT CMenuCmdUI::Position() const { return m_pMenu && m_pMenu->GetMenuItemID(int(m_nIndex)) == m_nID ? m_nIndex : UINT(-1); }

void CMenuCmdUI::Enable(BOOL on) {
    CCmdUI::Enable(on);
    if (m_pMenu) m_pMenu->EnableMenuItem(Position(), MF_BYPOSITION | (on ? MF_ENABLED : MF_GRAYED));
}
void CMenuCmdUI::SetCheck(int state) {
    if (m_pMenu) m_pMenu->CheckMenuItem(Position(), MF_BYPOSITION | (state ? MF_CHECKED : MF_UNCHECKED));
}
void CMenuCmdUI::SetRadio(BOOL on) {
    SetCheck(on);
    if (on && m_pMenu) m_pMenu->CheckMenuRadioItem(Position(), Position(), Position(), MF_BYPOSITION);
}
void CMenuCmdUI::SetText(const std::string& text) {
    const UINT at = Position();
    if (m_pMenu && at != UINT(-1) && m_pMenu->GetMenuString(at, MF_BYPOSITION) != text)
        m_pMenu->ModifyMenu(at, MF_BYPOSITION | m_pMenu->GetMenuState(at, MF_BYPOSITION), m_nID, text);
}

CMenu* MenuOf(CCmdUI& ui) {
    auto* menu = dynamic_cast<CMenuCmdUI*>(&ui);
    return menu ? menu->m_pMenu : nullptr;
}

static bool HasHandler(CCmdTarget& target, UINT id) {
    CCmdInfo info;
    return target.OnCmdMsg(id, CN_COMMAND, nullptr, &info);
}

bool IsCommandEnabled(CCmdTarget& target, UINT id) {
    CCmdUI state;
    state.m_nID = id;
    target.OnCmdMsg(id, CN_UPDATE_COMMAND_UI, &state);
    return state.m_enabled;
}

void UpdateMenu(CMenu& menu, CCmdTarget& target, bool disableIfNoHandler) {
    const std::weak_ptr<CMenu*> there = menu.Self();
    int left = menu.GetMenuItemCount() + 1000; // a handler that puts its item in anew each time ends somewhere
    for (int i = 0; i < menu.GetMenuItemCount() && left-- > 0;) {
        const UINT id = menu.GetMenuItemID(i);
        if (id == 0 || id == UINT(-1)) {
            ++i;
            continue;
        }
        CMenuCmdUI ui;
        ui.m_pMenu = &menu;
        ui.m_nIndex = UINT(i);
        ui.m_nID = id;
        const bool asked = target.OnCmdMsg(id, CN_UPDATE_COMMAND_UI, &ui);
        if (there.expired()) return;
        constexpr UINT kSystemCommands = 0xF000; // handled by no binding
        if (!asked && disableIfNoHandler && id < kSystemCommands && !ui.m_enableChanged) ui.Enable(HasHandler(target, id));
        if (menu.GetMenuItemID(i) == id) ++i; // else the handler has deleted it, and the next one stands here
    }
}

// ---- Recent files

constexpr UINT kFirstRecent = 57616;

CRecentFileList::CRecentFileList(int size, const std::string& section, const std::string& entryFormat)
    : m_names(size_t(std::max(size, 0))), m_section(section), m_format(entryFormat) {}

// Several copies of a program may run. Each change is made to the list as it is stored, and stored at once, so that none is lost.
static void ChangeStored(CRecentFileList& list, const std::function<void()>& change) {
    constexpr DWORD kPatienceMs = 2000;
    CMutex changing("recent files");
    const bool alone = changing.Lock(kPatienceMs);
    list.ReadList();
    change();
    list.WriteList();
    if (alone) changing.Unlock();
}

static auto FindName(std::vector<std::string>& names, const std::string& wanted) {
    return std::ranges::find_if(names, [&](const std::string& name) { return CompareNoCase(name, wanted) == 0; });
}

void CRecentFileList::Add(const std::string& text) {
    if (m_names.empty() || text.empty()) return;
    ChangeStored(*this, [&] {
        auto at = FindName(m_names, text);
        if (at == m_names.end()) --at;
        std::rotate(m_names.begin(), at, at + 1);
        m_names.front() = text;
    });
}

void CRecentFileList::Remove(int index) {
    if (index < 0 || index >= GetSize()) return;
    const std::string name = m_names[size_t(index)];
    ChangeStored(*this, [&] {
        const auto at = FindName(m_names, name);
        if (at == m_names.end()) return;
        m_names.erase(at);
        m_names.emplace_back();
    });
}

void CRecentFileList::Rename(const std::string& old, const std::string& name) {
    ChangeStored(*this, [&] {
        if (const auto at = FindName(m_names, old); at != m_names.end()) *at = name;
    });
}

void CRecentFileList::ReadList() {
    CWinApp* app = AfxGetApp();
    for (int i = 0; app && i < GetSize(); ++i) m_names[size_t(i)] = app->GetProfileString(m_section, Format(m_format.c_str(), i + 1));
}

void CRecentFileList::WriteList() {
    CWinApp* app = AfxGetApp();
    for (int i = 0; app && i < GetSize(); ++i) {
        const std::string entry = Format(m_format.c_str(), i + 1), &name = m_names[size_t(i)];
        if (name.empty())
            app->Profile().DeleteEntry(m_section, entry);
        else
            app->WriteProfileString(m_section, entry, name);
    }
}

static std::string RecentText(int index, const std::string& name) {
    std::string shown;
    for (char c : name) shown.append(c == '&' ? 2 : 1, c);
    return Format(index < 9 ? "&%d %s" : "%d %s", index + 1, shown);
}

void CRecentFileList::UpdateMenu(CCmdUI& ui) {
    CMenu* menu = MenuOf(ui);
    if (!menu) return;
    const auto used = std::find(m_names.begin(), m_names.end(), "") - m_names.begin();
    if (!used) return ui.Enable(FALSE); // its own text, such as "Recent File", stays
    for (int i = GetSize(); i-- > 0;)
        if (i) menu->DeleteMenu(kFirstRecent + UINT(i));
    const UINT at = ui.m_nIndex;
    menu->ModifyMenu(at, MF_BYPOSITION, kFirstRecent, RecentText(0, m_names[0]));
    for (int i = 1; i < used; ++i) menu->InsertMenu(at + UINT(i), MF_BYPOSITION, kFirstRecent + UINT(i), RecentText(i, m_names[size_t(i)]));
    ui.Enable();
}
