#include "platform/ui/window/NonClient.h"

#include "platform/ui/include/DC.h"
#include "platform/ui/style/Colors.h"

QMargins NonClient::Margins(const WindowPeer& peer) {
    if (!peer.parent) return {}; // the desktop's frame
    int border = 0;
    if (peer.style & WS_THICKFRAME) border = GetSystemMetrics(SM_CXFRAME);
    else if ((peer.style & (WS_BORDER | WS_DLGFRAME)) || (peer.exStyle & WS_EX_CLIENTEDGE)) border = GetSystemMetrics(SM_CXBORDER);
    const int caption = (peer.style & WS_CAPTION) == WS_CAPTION ? GetSystemMetrics(SM_CYCAPTION) : 0;
    return {border, border + caption, border, border};
}

UINT NonClient::HitTest(const SurfacePeer& peer, CPoint screen) {
    CWnd& wnd = peer.Wnd();
    CPoint client = screen;
    wnd.ScreenToClient(client);
    if (wnd.GetClientRect().PtInRect(client)) return HTCLIENT;
    if (!wnd.GetWindowRect().PtInRect(screen)) return HTNOWHERE;
    return client.y < 0 && (peer.style & WS_CAPTION) == WS_CAPTION ? HTCAPTION : HTBORDER;
}

void NonClient::Paint(SurfacePeer& peer, bool active) {
    const QRect client = peer.ClientArea();
    if (!peer.parent || client == peer.Widget()->rect()) return;
    CWindowDC dc(&peer.Wnd());
    const CRect whole(0, 0, peer.Widget()->width(), peer.Widget()->height());
    dc.ExcludeClipRect({CPoint{client.x(), client.y()}, CSize{client.width(), client.height()}});
    const CBrush ground(ToColorRef(active ? Colors().captionActive : Colors().captionIdle));
    const CBrush edge(ToColorRef(active ? Colors().activeBorder : Colors().controlBorder));
    dc.FillRect(whole, &ground);
    dc.FrameRect(whole, &edge);
}

// A drag on the caption, or on a plain child that calls itself one, moves the window inside its parent.
LRESULT NonClient::Pressed(SurfacePeer& peer, UINT message, UINT hit, CPoint screen) {
    static CPoint s_start;
    static CRect s_place;
    static HWND s_moving = 0;
    CWnd& wnd = peer.Wnd();
    if (message == WM_NCLBUTTONDOWN && hit == HTCAPTION && peer.parent) {
        s_start = screen;
        s_place = peer.Place();
        s_moving = peer.Handle();
        wnd.SetCapture();
        const int filter = AddMessageFilter([&wnd](MSG& msg) {
            if (msg.hwnd != s_moving || (msg.message != WM_MOUSEMOVE && msg.message != WM_LBUTTONUP)) return false;
            CPoint by = GetCursorPos() - s_start;
            if (msg.message == WM_LBUTTONUP) ReleaseCapture();
            else wnd.SetWindowPos(nullptr, s_place.left + by.x, s_place.top + by.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
            return true;
        });
        PumpFor(INFINITE, [] { return !CWnd::GetCapture() || CWnd::GetCapture()->m_hWnd != s_moving; });
        RemoveMessageFilter(filter);
        s_moving = 0;
    }
    return 0;
}
