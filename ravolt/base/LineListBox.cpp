#include "ravolt/base/LineListBox.h"
#include "platform/ui/include/DC.h"
#include "ravolt/base/menus.h"

constexpr UINT kEntryMenu = 596;
static const menu::ContextMenu s_entryMenu(kEntryMenu,
                                           {menu::Popup(""), menu::Item(CLineListBox::kHideOrUnhide, "Hide/Unhide"), menu::End()});

CLineListBox::CLineListBox() { OnCommand(kHideOrUnhide, &CLineListBox::OnHideOrUnhide); }

BOOL CLineListBox::PreCreateWindow(CREATESTRUCT& create) {
    create.style |= LBS_NOTIFY | LBS_OWNERDRAWFIXED | LBS_HASSTRINGS;
    return CListBox::PreCreateWindow(create);
}

BOOL CLineListBox::DrawItem(DRAWITEMSTRUCT& item) {
    CDC& dc = *item.hDC;
    const CRect& row = item.rcItem;
    if (item.itemID >= 0 && (item.itemAction & (ODA_DRAWENTIRE | ODA_SELECT))) {
        const int saved = dc.SaveDC();
        const std::string text = GetText(item.itemID);
        dc.ExtTextOut(row.left + row.Height(), row.CenterPoint().y - dc.GetTextExtent(text).cy / 2, ETO_OPAQUE, &row, text);
        CPen edge(PS_SOLID, 1, dc.GetTextColor());
        CBrush fill{COLORREF(item.itemData)};
        dc.SelectObject(&edge);
        dc.SelectObject(&fill);
        dc.Rectangle(row.left + 2, row.top + 2, row.left + row.Height() - 2, row.bottom - 2);
        dc.RestoreDC(saved);
    }
    if (item.itemAction & ODA_FOCUS) dc.DrawFocusRect(row);
    return TRUE;
}

void CLineListBox::PostToDialog(Command command) { GetParent()->PostMessage(WM_COMMAND, command); }

void CLineListBox::OnKeyUp(UINT key, UINT repeat, UINT flags) {
    if (key == VK_INSERT)
        PostToDialog(kAdd);
    else if (key == VK_DELETE)
        PostToDialog(kRemove);
    else
        CListBox::OnKeyUp(key, repeat, flags);
}

void CLineListBox::OnChar(UINT character, UINT repeat, UINT flags) {
    constexpr std::pair<char, Command> kLetters[] = {{'a', kAdd}, {'e', kEdit}, {'r', kRemove}, {'v', kRemoveAll}};
    CListBox::OnChar(character, repeat, flags);
    for (const auto& [letter, command] : kLetters)
        if (std::tolower(int(character & 0xFF)) == letter) PostToDialog(command);
}

void CLineListBox::OnContextMenu(CWnd*, CPoint screen) {
    CPoint point = screen;
    ScreenToClient(point);
    bool outside = true;
    const int entry = ItemFromPoint(point, outside);
    CMenu menu;
    if (outside || entry < 0 || !menu.LoadMenu(kEntryMenu)) return;
    SetCurSel(entry);
    menu.GetSubMenu(0)->TrackPopupMenu(TPM_RIGHTBUTTON, screen.x, screen.y, this);
}
