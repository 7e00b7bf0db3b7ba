#include "platform/ui/input/FollowMouse.h"

bool FollowMouse(CWnd& window, const std::function<void(CPoint)>& moved) {
    const HWND self = window.m_hWnd;
    window.SetCapture();
    bool released = false, cancelled = false;
    const int filter = AddMessageFilter([&](MSG& message) {
        if (message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE) return cancelled = true;
        if (message.hwnd != self || released) return false;
        // The release may have gone to another program, when the pressed window went.
        if (message.message == WM_LBUTTONUP || (message.message == WM_MOUSEMOVE && !(message.wParam & MK_LBUTTON)))
            ReleaseCapture(), released = true;
        else if (message.message == WM_MOUSEMOVE)
            moved(message.pt);
        else
            return false;
        return true;
    });
    PumpFor(INFINITE, [&] { return released || cancelled || !CWnd::GetCapture() || CWnd::GetCapture()->m_hWnd != self; });
    RemoveMessageFilter(filter);
    if (CWnd* holder = CWnd::GetCapture(); holder && holder->m_hWnd == self) ReleaseCapture();
    return released && CWnd::FromWindowHandle(self);
}
