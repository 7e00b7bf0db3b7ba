// From the toolkit's events to messages. One filter of the application sees every event before its widget does.
#pragma once
#include "platform/ui/include/Wnd.h"

class QMouseEvent;
class WindowPeer;

void StartInput(); // once the toolkit's application object exists

UINT MouseFlags();
CPoint ScreenPlaceOf(const QMouseEvent& event);

// Runs a message past hooks, filters, the application and PreTranslateMessage from the window up to its frame; true when swallowed.
bool PreTranslate(MSG& message);
bool PreTranslateAlong(MSG& message); // only the windows
// PreTranslate, then SendMessage.
LRESULT DispatchInput(MSG message);

// A dialog or menu opens: whoever holds the mouse loses it.
void CancelCapture();
// The button goes down somewhere: activates what lies under it (WM_MOUSEACTIVATE), before the press is delivered.
bool ActivateByMouse(WindowPeer& peer, UINT hit, UINT message);
