#include "ravolt/grid/QuoteEdit.h"

void CQuoteEdit::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    if (key == VK_TAB) key = VK_RETURN; // as in other tables: what follows would go on in this cell
    for (const UINT ending : {VK_RETURN, VK_ESCAPE, VK_PRIOR, VK_NEXT, VK_UP, VK_DOWN})
        if (key == ending) return void(GetParent()->SendMessage(WM_KEYDOWN, key));
    CEdit::OnKeyDown(key, repeat, flags);
}
