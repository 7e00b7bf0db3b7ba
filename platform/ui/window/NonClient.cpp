#include "platform/ui/window/NonClient.h"

#include "platform/qt.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/input/FollowMouse.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/SurfacePainter.h"

#include <QTimer>

#include <algorithm>

namespace {

constexpr int kCorner = 16;      // so far along both edges a corner is caught
constexpr int kStaysInside = 64; // of a caption, whatever its window does

struct FrameButton {
    UINT hit;
    DWORD style; // has to have it
    Mark mark;
};
constexpr FrameButton kButtons[] = {
    {HTCLOSE, WS_SYSMENU, Mark::Close}, {HTMAXBUTTON, WS_MAXIMIZEBOX, Mark::Maximize}, {HTMINBUTTON, WS_MINIMIZEBOX, Mark::Minimize}};

int Border(const WindowPeer& peer) {
    if (!peer.parent || peer.shown == SW_SHOWMAXIMIZED) return 0;
    if (peer.style & WS_THICKFRAME) return GetSystemMetrics(SM_CXFRAME);
    return (peer.style & (WS_BORDER | WS_DLGFRAME)) || (peer.exStyle & WS_EX_CLIENTEDGE) ? GetSystemMetrics(SM_CXBORDER) : 0;
}

// Closing is the rightmost one. In window coordinates, empty for a button that the window lacks.
QRect ButtonBox(const SurfacePeer& peer, UINT hit) {
    const int border = Border(peer), width = GetSystemMetrics(SM_CXSIZE);
    int right = peer.Widget()->width() - border;
    for (const FrameButton& button : kButtons) {
        if (!(peer.style & button.style)) continue;
        right -= width;
        if (button.hit == hit) return {right, border, width, GetSystemMetrics(SM_CYCAPTION)};
    }
    return {};
}

// The button under the pointer. Only one can be; it cools down when the pointer has gone, wherever it went.
class HotButton : public QObject {
public:
    void Set(SurfacePeer& peer, UINT hit) {
        const HWND before = std::exchange(m_window, peer.Handle());
        if (before == m_window && m_hit == hit) return;
        m_hit = hit;
        if (before != m_window) Redraw(before);
        Redraw(m_window);
        if (hit) m_timer.start(60, this);
    }
    UINT On(const SurfacePeer& peer) const { return peer.Handle() == m_window ? m_hit : 0; }
    bool pressed = false;

protected:
    void timerEvent(QTimerEvent*) override {
        auto* peer = dynamic_cast<SurfacePeer*>(WindowPeer::Of(m_window));
        if (peer && m_hit && peer->Widget() && ButtonBox(*peer, m_hit).contains(peer->Widget()->mapFromGlobal(QCursor::pos()))) return;
        m_timer.stop();
        if (std::exchange(m_hit, 0)) Redraw(m_window);
    }

private:
    static void Redraw(HWND window) {
        if (auto* peer = dynamic_cast<SurfacePeer*>(WindowPeer::Of(window))) peer->InvalidateFrame();
    }
    HWND m_window = 0;
    UINT m_hit = 0;
    QBasicTimer m_timer;
};
HotButton& Hot() {
    static HotButton& hot = *new HotButton;
    return hot;
}

int CaptionHeight(const WindowPeer& peer) { return NonClient::HasCaption(peer) ? GetSystemMetrics(SM_CYCAPTION) : 0; }

// The caption can always be caught again.
CPoint KeepInside(const SurfacePeer& peer, CPoint at, int width) {
    const CRect area = peer.parent->Wnd().GetClientRect();
    const int caption = std::max(CaptionHeight(peer), 16) + Border(peer);
    return {std::clamp(at.x, std::min(kStaysInside - width, 0), std::max(area.right - kStaysInside, 0)),
            std::clamp(at.y, 0, std::max(area.bottom - caption, 0))};
}

void Move(SurfacePeer& peer, CPoint from) {
    const CRect place = peer.Place();
    const HWND self = peer.Handle();
    CWnd& wnd = peer.Wnd();
    if (!peer.Send(WM_ENTERSIZEMOVE, 0, 0)) return;
    const bool done = FollowMouse(wnd, [&](CPoint to) {
        const CPoint at = KeepInside(peer, place.TopLeft() + (to - from), place.Width());
        CRect rect(at, place.Size());
        if (peer.Send(WM_MOVING, 0, LPARAM(&rect)))
            wnd.SetWindowPos(nullptr, rect.left, rect.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    });
    if (WindowPeer::Of(self) != &peer) return;
    if (!done) wnd.SetWindowPos(nullptr, place.left, place.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    peer.Send(WM_EXITSIZEMOVE, 0, 0);
}

void Size(SurfacePeer& peer, UINT hit, CPoint from) {
    const CRect place = peer.Place();
    const HWND self = peer.Handle();
    CWnd& wnd = peer.Wnd();
    MINMAXINFO limits;
    limits.ptMinTrackSize = {112 + 2 * Border(peer), CaptionHeight(peer) + 2 * Border(peer)};
    limits.ptMaxTrackSize = {32767, 32767};
    if (!peer.Send(WM_GETMINMAXINFO, 0, LPARAM(&limits)) || !peer.Send(WM_ENTERSIZEMOVE, 0, 0)) return;
    const bool left = hit == HTLEFT || hit == HTTOPLEFT || hit == HTBOTTOMLEFT,
               right = hit == HTRIGHT || hit == HTTOPRIGHT || hit == HTBOTTOMRIGHT;
    const bool top = hit == HTTOP || hit == HTTOPLEFT || hit == HTTOPRIGHT,
               bottom = hit == HTBOTTOM || hit == HTBOTTOMLEFT || hit == HTBOTTOMRIGHT;
    const auto between = [](int size, int least, int most) { return std::clamp(size, least, std::max(least, most)); };
    const bool done = FollowMouse(wnd, [&](CPoint to) {
        const CPoint by = to - from;
        CRect rect = place;
        const int width = between(place.Width() + (right ? by.x : left ? -by.x : 0), limits.ptMinTrackSize.x, limits.ptMaxTrackSize.x);
        const int height = between(place.Height()
                                       + (bottom ? by.y
                                          : top  ? -std::max(by.y, -place.top)
                                                 : 0),
                                   limits.ptMinTrackSize.y, limits.ptMaxTrackSize.y);
        if (left)
            rect.left = rect.right - width;
        else
            rect.right = rect.left + width;
        if (top)
            rect.top = rect.bottom - height;
        else
            rect.bottom = rect.top + height;
        if (peer.Send(WM_SIZING, hit - HTLEFT + 1, LPARAM(&rect)))
            wnd.SetWindowPos(nullptr, rect.left, rect.top, rect.Width(), rect.Height(), SWP_NOZORDER | SWP_NOACTIVATE);
    });
    if (WindowPeer::Of(self) != &peer) return;
    if (!done) wnd.MoveWindow(place);
    peer.Send(WM_EXITSIZEMOVE, 0, 0);
}

UINT CommandOf(const WindowPeer& peer, UINT hit) {
    if (hit == HTCLOSE) return SC_CLOSE;
    if (hit == HTMINBUTTON) return peer.shown == SW_SHOWMINIMIZED ? SC_RESTORE : SC_MINIMIZE;
    return peer.shown == SW_SHOWMAXIMIZED ? SC_RESTORE : SC_MAXIMIZE;
}

void PressButton(SurfacePeer& peer, UINT hit) {
    const HWND self = peer.Handle();
    const auto isOver = [&](CPoint screen) {
        return ButtonBox(peer, hit).contains(peer.Widget()->mapFromGlobal(QPoint(screen.x, screen.y)));
    };
    bool over = true;
    Hot().pressed = true;
    Hot().Set(peer, hit);
    peer.InvalidateFrame();
    const bool done = FollowMouse(peer.Wnd(), [&](CPoint to) { over = isOver(to); });
    Hot().pressed = false;
    if (WindowPeer::Of(self) != &peer) return;
    peer.InvalidateFrame();
    if (done && over) peer.Send(WM_SYSCOMMAND, CommandOf(peer, hit), 0);
}

void ShowSystemMenu(SurfacePeer& peer, CPoint screen) {
    const bool normal = peer.shown == SW_SHOWNORMAL;
    CMenu menu;
    menu.CreatePopupMenu();
    menu.AppendMenu(normal ? MF_GRAYED : MF_ENABLED, SC_RESTORE, "&Restore");
    if (peer.style & WS_MINIMIZEBOX) menu.AppendMenu(peer.shown == SW_SHOWMINIMIZED ? MF_GRAYED : MF_ENABLED, SC_MINIMIZE, "Mi&nimize");
    if (peer.style & WS_MAXIMIZEBOX) menu.AppendMenu(peer.shown == SW_SHOWMAXIMIZED ? MF_GRAYED : MF_ENABLED, SC_MAXIMIZE, "Ma&ximize");
    menu.AppendMenu(MF_SEPARATOR);
    menu.AppendMenu(MF_ENABLED, SC_CLOSE, "&Close\tCtrl+F4");
    const HWND self = peer.Handle();
    if (const int command = menu.TrackPopupMenu(TPM_RETURNCMD | TPM_RIGHTBUTTON, screen.x, screen.y, &peer.Wnd()))
        ::SendMessage(self, WM_SYSCOMMAND, WPARAM(command));
}

} // namespace

bool NonClient::HasCaption(const WindowPeer& peer) {
    return peer.parent && peer.shown != SW_SHOWMAXIMIZED && (peer.style & WS_CAPTION) == WS_CAPTION;
}

CSize NonClient::SizeMinimized() { return {200, GetSystemMetrics(SM_CYCAPTION) + 2 * GetSystemMetrics(SM_CYFRAME)}; }

QRect NonClient::OwnCaption(const SurfacePeer& peer) {
    const int border = GetSystemMetrics(SM_CXFRAME), right = peer.Widget()->width() - border - 3 * GetSystemMetrics(SM_CXSIZE);
    return {right - peer.captionRoom, border, peer.captionRoom, GetSystemMetrics(SM_CYCAPTION)};
}

QMargins NonClient::Margins(const WindowPeer& peer) {
    const int border = Border(peer);
    return {border, border + CaptionHeight(peer), border, border};
}

UINT NonClient::HitTest(const SurfacePeer& peer, CPoint screen) {
    const QWidget* widget = peer.Widget();
    const QPoint at = widget->mapFromGlobal(QPoint(screen.x, screen.y));
    const int width = widget->width(), height = widget->height(), border = Border(peer);
    if (!widget->rect().contains(at)) return HTNOWHERE;
    if (peer.shown != SW_SHOWMINIMIZED && peer.ClientArea().contains(at)) return HTCLIENT;
    if ((peer.style & WS_THICKFRAME) && peer.shown == SW_SHOWNORMAL
        && (at.x() < border || at.y() < border || at.x() >= width - border || at.y() >= height - border)) {
        const int column = at.x() < kCorner            ? 0
                           : at.x() >= width - kCorner ? 2
                                                       : 1,
                  row = at.y() < kCorner             ? 0
                        : at.y() >= height - kCorner ? 2
                                                     : 1;
        static constexpr UINT kEdges[3][3] = {
            {HTTOPLEFT, HTTOP, HTTOPRIGHT}, {HTLEFT, HTBORDER, HTRIGHT}, {HTBOTTOMLEFT, HTBOTTOM, HTBOTTOMRIGHT}};
        return kEdges[row][column];
    }
    if (!HasCaption(peer) || at.y() >= border + CaptionHeight(peer)) return HTBORDER;
    for (const FrameButton& button : kButtons)
        if (ButtonBox(peer, button.hit).contains(at)) return button.hit;
    return HTCAPTION;
}

void NonClient::Paint(SurfacePeer& peer, bool active) {
    const QRect all = peer.Widget()->rect(), client = peer.ClientArea();
    if (!peer.parent || !peer.Surface() || client == all) return;
    const UiColors& c = Colors();
    SurfacePainter painter(peer);
    if (peer.shown != SW_SHOWMINIMIZED) painter->setClipRegion(QRegion(all) - client);
    if (!HasCaption(peer)) {
        painter->fillRect(all, c.controlBorder);
        const int line = std::min(Border(peer), 1);
        painter->fillRect(all.adjusted(line, line, -line, -line), c.window); // also the corner between two scroll bars
        return;
    }
    painter->fillRect(all, active ? c.captionActive : c.captionIdle);
    std::erase_if(peer.Surface()->texts, [&](const auto& shown) { return !client.contains(ToQt(shown.place).center()); });
    DrawBorder(*painter, all, active ? c.activeBorder : c.controlBorder);
    if (peer.shown != SW_SHOWMINIMIZED && Border(peer) > 1) // the client area lies in a line of its own
        DrawBorder(*painter, client.adjusted(-1, -1, 1, 1), c.line);

    int right = all.right() - Border(peer);
    for (const FrameButton& button : kButtons) {
        const QRect box = ButtonBox(peer, button.hit);
        if (box.isEmpty()) continue;
        right = std::min(right, box.left());
        const bool hot = Hot().On(peer) == button.hit, closing = hot && button.hit == HTCLOSE;
        if (hot) painter->fillRect(box.adjusted(0, 0, 0, -1), closing ? c.closeHover : Mix(c.window, c.text, Hot().pressed ? 0.18 : 0.10));
        const bool restores =
            (button.hit == HTMINBUTTON && peer.shown == SW_SHOWMINIMIZED) || (button.hit == HTMAXBUTTON && peer.shown == SW_SHOWMAXIMIZED);
        DrawMark(*painter, restores ? Mark::Restore : button.mark, QRectF(box).adjusted(0, -1, 0, -1),
                 closing  ? QColor(Qt::white)
                 : active ? c.text
                          : c.secondaryText,
                 1.3);
    }
    const QRect text(Border(peer) + 8, Border(peer) - 1,
                     right - (peer.shown == SW_SHOWMINIMIZED ? 0 : peer.captionRoom) - Border(peer) - 12, CaptionHeight(peer));
    painter->setFont(InterfaceFont());
    painter->setPen(active ? c.text : c.secondaryText);
    painter->drawText(text, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine,
                      painter->fontMetrics().elidedText(ToQt(peer.Text()), Qt::ElideRight, text.width()));
}

bool NonClient::ShowPointer(UINT hit) {
    UINT shape = 0;
    switch (hit) {
    case HTLEFT:
    case HTRIGHT: shape = IDC_SIZEWE; break;
    case HTTOP:
    case HTBOTTOM: shape = IDC_SIZENS; break;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT: shape = IDC_SIZENWSE; break;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT: shape = IDC_SIZENESW; break;
    default: shape = IDC_ARROW;
    }
    SetCursor(LoadStandardCursor(shape));
    return true;
}

LRESULT NonClient::Pressed(SurfacePeer& peer, UINT message, UINT hit, CPoint screen) {
    if (!peer.parent) return 0;
    const bool button = hit == HTCLOSE || hit == HTMAXBUTTON || hit == HTMINBUTTON;
    switch (message) {
    case WM_NCMOUSEMOVE: Hot().Set(peer, button ? hit : 0); break;
    case WM_NCLBUTTONDOWN:
        if (button)
            PressButton(peer, hit);
        else if (hit == HTCAPTION && peer.shown == SW_SHOWNORMAL)
            Move(peer, screen);
        else if (hit >= HTLEFT && hit <= HTBOTTOMRIGHT)
            Size(peer, hit, screen);
        break;
    case WM_NCLBUTTONDBLCLK:
        if (button)
            PressButton(peer, hit);
        else if (hit == HTCAPTION && (peer.style & WS_MAXIMIZEBOX))
            peer.Send(WM_SYSCOMMAND, peer.shown == SW_SHOWNORMAL ? SC_MAXIMIZE : SC_RESTORE, 0);
        break;
    case WM_NCRBUTTONUP:
        if (hit == HTCAPTION && HasCaption(peer) && (peer.style & WS_SYSMENU)) ShowSystemMenu(peer, screen);
        break;
    }
    return 0;
}
