#include "ravolt/grid/QuoteEdit.h"

#include "platform/ui/include/Activity.h"
#include "ravolt/base/FrameCalls.h"

CQuoteEdit::CQuoteEdit() { OnReflect(EN_KILLFOCUS, &CQuoteEdit::OnFocusLost); }

// A dialog that opens by itself only borrows the keys.
void CQuoteEdit::OnFocusLost() {
    if (GetActiveWindow() == GetTopLevelParent()) DestroyWindow();
}

void CQuoteEdit::Begin() { m_presses = PressCount(); }

void CQuoteEdit::OnChar(UINT character, UINT repeat, UINT flags) {
    const CWnd* pressed = PressCount() == m_presses ? nullptr : PressedWindow();
    if (!pressed || pressed == this || pressed->GetTopLevelParent() != GetTopLevelParent()) return CEdit::OnChar(character, repeat, flags);
    GetParent()->SetFocus();
    Frame().ForwardKeyToToolbar(character);
}

void CQuoteEdit::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    if (key == VK_TAB) key = VK_RETURN; // as in other tables: what follows would go on in this cell
    for (const UINT ending : {VK_RETURN, VK_ESCAPE, VK_PRIOR, VK_NEXT, VK_UP, VK_DOWN})
        if (key == ending) return void(GetParent()->SendMessage(WM_KEYDOWN, key));
    CEdit::OnKeyDown(key, repeat, flags);
}
