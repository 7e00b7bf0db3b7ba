// Keys that belong to a dialog and not to the control with the focus: Tab, Enter, Escape, F1 and underlined letters. Windows with tabs
// use them for themselves and the open page together.
#pragma once
#include "platform/ui/include/Wnd.h"

bool TranslateDialogKey(CWnd& dialog, const MSG& message, UINT defaultButton); // true: the key was for the dialog
CWnd* NextTabStop(CWnd& dialog, CWnd* from, bool back);
void FocusByKey(CWnd& control); // with its text selected, and a mark where the focus is
