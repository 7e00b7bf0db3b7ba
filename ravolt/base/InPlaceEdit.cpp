#include "ravolt/base/InPlaceEdit.h"

#include "platform/ui/include/Activity.h"
#include "ravolt/base/FrameCalls.h"

bool CInPlaceEdit::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    NoteHand();
    return CEdit::Create(style, rect, parent, id);
}

void CInPlaceEdit::OnLButtonDown(UINT flags, CPoint point) {
    NoteHand();
    CEdit::OnLButtonDown(flags, point);
}

void CInPlaceEdit::NoteHand() {
    m_presses = PressCount();
    m_menus = MenuCount();
    m_choices = s_choices;
}

// A dialog that opens by itself only borrows the keys.
void CInPlaceEdit::OnLostFocus() {
    if (GetActiveWindow() == GetTopLevelParent()) Finish();
}

bool CInPlaceEdit::HasTurnedElsewhere() const {
    if (MenuCount() != m_menus || s_choices != m_choices) return true;
    const CWnd* pressed = PressCount() == m_presses ? nullptr : PressedWindow();
    return pressed && pressed != this && pressed->GetTopLevelParent() == GetTopLevelParent();
}

void CInPlaceEdit::OnChar(UINT character, UINT repeat, UINT flags) {
    if (!HasTurnedElsewhere()) return CEdit::OnChar(character, repeat, flags);
    GetParent()->SetFocus(); // which ends it
    Frame().ForwardKeyToToolbar(character);
}
