// Moving and sizing with the mouse, from a press to the button's release.
#pragma once
#include "platform/ui/include/Wnd.h"

// Calls `moved` with the pointer's place on the screen until the button goes up, and answers true then. False when Escape was pressed, the
// mouse was taken away or the window is gone. The rest of the program goes on meanwhile.
bool FollowMouse(CWnd& window, const std::function<void(CPoint screen)>& moved);
