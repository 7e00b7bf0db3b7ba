// Where windows are, and how they get there.
#include "platform/ui/include/Wnd.h"

#include "platform/core/include/Bus.h"
#include "platform/qt.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QApplication>
#include <QScreen>

#include <algorithm>
#include <cstring>

void CWnd::GetWindowRect(CRect& rect) const {
    rect.SetRectEmpty();
    if (!m_peer) return;
    rect = m_peer->Place();
    if (m_peer->parent) m_peer->parent->Wnd().ClientToScreen(rect);
}

void CWnd::GetClientRect(CRect& rect) const {
    rect.SetRectEmpty();
    if (!m_peer || m_peer->shown == SW_SHOWMINIMIZED) return;
    const QRect area = m_peer->ClientArea();
    rect = {0, 0, std::max(area.width(), 0), std::max(area.height(), 0)};
}

void CWnd::ClientToScreen(CPoint& point) const {
    if (!m_peer || !m_peer->m_widget) return;
    const QPoint at = m_peer->m_widget->mapToGlobal(m_peer->ClientArea().topLeft());
    point.Offset(at.x(), at.y());
}

void CWnd::ScreenToClient(CPoint& point) const {
    CPoint origin;
    ClientToScreen(origin);
    point.Offset(-origin.x, -origin.y);
}

void CWnd::ClientToScreen(CRect& rect) const {
    CPoint origin;
    ClientToScreen(origin);
    rect.OffsetRect(origin);
}

void CWnd::ScreenToClient(CRect& rect) const {
    CPoint origin;
    ClientToScreen(origin);
    rect.OffsetRect(-origin.x, -origin.y);
}

void CWnd::MapWindowPoints(const CWnd* to, CPoint* points, int count) const {
    CPoint by;
    ClientToScreen(by);
    if (to) to->ScreenToClient(by);
    for (int i = 0; i < count; ++i) points[i].Offset(by.x, by.y);
}

void CWnd::MapWindowPoints(const CWnd* to, CRect& rect) const {
    CPoint by;
    MapWindowPoints(to, &by, 1);
    rect.OffsetRect(by);
}

void CWnd::MoveWindow(int x, int y, int width, int height, BOOL) {
    SetWindowPos(nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
}
void CWnd::MoveWindow(const CRect& rect, BOOL repaint) { MoveWindow(rect.left, rect.top, rect.Width(), rect.Height(), repaint); }

BOOL CWnd::SetWindowPos(const CWnd* after, int x, int y, int cx, int cy, UINT flags) {
    if (!m_peer) return FALSE;
    const HWND window = m_hWnd;
    WindowPeer& peer = *m_peer;
    peer.known = peer.Place();
    WINDOWPOS pos{window, 0, x, y, cx, cy, flags};
    if (flags & SWP_NOMOVE) pos.x = peer.known.left, pos.y = peer.known.top;
    if (flags & SWP_NOSIZE) pos.cx = peer.known.Width(), pos.cy = peer.known.Height();
    if (!peer.Send(WM_WINDOWPOSCHANGING, 0, LPARAM(&pos))) return FALSE;

    const CRect place{CPoint{pos.x, pos.y}, CSize{std::max(pos.cx, 0), std::max(pos.cy, 0)}};
    const bool moved = place.TopLeft() != peer.known.TopLeft(), sized = place.Size() != peer.known.Size();
    if (moved || sized) {
        peer.MoveTo(place);
        if (peer.shown == SW_SHOWNORMAL) peer.normal = place;
    }
    bool stacked = false;
    if (!(pos.flags & SWP_NOZORDER)) {
        const CWnd* place = after ? after : wndTop;
        if (peer.parent) {
            const WindowPeer* first = peer.parent->children.front();
            peer.parent->Restack(&peer, place);
            if (auto* area = dynamic_cast<SurfacePeer*>(peer.parent)) area->PlaceBars(); // they stay above its children
            stacked = first != peer.parent->children.front();
        } else if (QWidget* widget = peer.m_widget) {
            if (place == wndTopMost || place == wndNoTopMost) {
                const bool on = place == wndTopMost, was = widget->windowFlags() & Qt::WindowStaysOnTopHint;
                if (on != was) { // the toolkit hides a window whose flags change
                    const bool visible = widget->isVisible();
                    widget->setWindowFlag(Qt::WindowStaysOnTopHint, on);
                    if (visible) widget->show();
                }
            } else if (place == wndBottom)
                widget->lower();
            else
                widget->raise();
        }
        if (WindowPeer::Of(window) != &peer) return TRUE;
    }
    if (pos.flags & SWP_FRAMECHANGED)
        if (auto* surface = dynamic_cast<SurfacePeer*>(&peer)) surface->UpdateFrame();
    if (pos.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW)) {
        ShowWindow(pos.flags & SWP_HIDEWINDOW ? SW_HIDE : pos.flags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
        if (WindowPeer::Of(window) != &peer) return TRUE;
    }
    if (moved || sized || stacked) {
        if (!peer.TellPlace(moved, sized, pos.flags & ~(SWP_NOMOVE | SWP_NOSIZE))) return TRUE;
    }
    if (!(pos.flags & SWP_NOACTIVATE) && !(pos.flags & SWP_NOZORDER) && !peer.parent && peer.visible) SetActiveWindow();
    return TRUE;
}

// Moves a rectangle inside the screen where most of it lies.
static void KeepOnDesktop(CRect& rect) {
    const CRect screen = GetMonitorRect(rect.CenterPoint());
    rect.OffsetRect(std::min(screen.right - rect.right, 0), std::min(screen.bottom - rect.bottom, 0));
    rect.OffsetRect(std::max(screen.left - rect.left, 0), std::max(screen.top - rect.top, 0));
}

void CWnd::CenterWindow(CWnd* over) {
    if (!m_peer) return;
    if (!over && (over = m_peer->parent ? GetParent() : GetOwner()))
        if (CWnd* other = FromWindowHandle(HWND(over->SendMessage(WM_QUERYCENTERWND)))) over = other;
    CRect around, rect = GetWindowRect();
    if (over && over->IsWindowVisible() && !over->IsIconic()) {
        if (m_peer->parent)
            over->GetClientRect(around);
        else
            over->GetWindowRect(around);
        // The desktop tells only later where it has put a window that was just maximised.
        if (!over->GetParent() && over->IsZoomed()) around = GetMonitorRect(around.CenterPoint());
    } else
        around = GetMonitorRect(rect.CenterPoint());
    const CPoint to{around.CenterPoint().x - rect.Width() / 2, around.CenterPoint().y - rect.Height() / 2};
    rect = {to, rect.Size()};
    if (!m_peer->parent) KeepOnDesktop(rect);
    SetWindowPos(nullptr, rect.left, rect.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

BOOL CWnd::GetWindowPlacement(WINDOWPLACEMENT& placement) const {
    if (!m_peer) return FALSE;
    placement = m_peer->placement;
    placement.length = sizeof placement;
    placement.showCmd = m_peer->shown;
    if (!m_peer->parent && m_peer->m_widget && IsIconic()) {
        placement.flags &= ~WPF_RESTORETOMAXIMIZED;
        if (m_peer->m_widget->isMaximized()) placement.flags |= WPF_RESTORETOMAXIMIZED;
    }
    if (m_peer->parent && IsIconic()) placement.ptMinPosition = m_peer->Place().TopLeft();
    placement.rcNormalPosition = m_peer->shown == SW_SHOWNORMAL ? m_peer->Place() : m_peer->normal;
    return TRUE;
}

// Placements come from files, and each pixel of a window takes memory.
static CRect BoundedByDesktop(const CRect& stored) {
    constexpr int kFarthest = 1 << 20;
    const QScreen* screen = QGuiApplication::primaryScreen();
    const QSize most = screen ? screen->virtualSize() : QSize(0, 0);
    const auto length = [](int64_t from, int64_t to, int limit) { return int(std::clamp<int64_t>(to - from, 0, limit)); };
    return {CPoint{std::clamp<int>(stored.left, -kFarthest, kFarthest), std::clamp<int>(stored.top, -kFarthest, kFarthest)},
            CSize{length(stored.left, stored.right, most.width()), length(stored.top, stored.bottom, most.height())}};
}

BOOL CWnd::SetWindowPlacement(const WINDOWPLACEMENT& stored) {
    if (!m_peer || stored.length != sizeof stored) return FALSE;
    WINDOWPLACEMENT placement = stored;
    placement.rcNormalPosition = BoundedByDesktop(stored.rcNormalPosition);
    const HWND window = m_hWnd;
    m_peer->placement = placement;
    m_peer->normal = placement.rcNormalPosition;
    const bool normal = placement.showCmd != SW_SHOWMINIMIZED && placement.showCmd != SW_SHOWMAXIMIZED && placement.showCmd != SW_MINIMIZE;
    if (m_peer->shown != SW_SHOWNORMAL && normal) ShowWindow(SW_RESTORE);
    if (FromWindowHandle(window) && m_peer->shown == SW_SHOWNORMAL) MoveWindow(placement.rcNormalPosition);
    if (FromWindowHandle(window)) ShowWindow(placement.showCmd);
    return TRUE;
}

void GetDesktopRect(CRect& rect) {
    const QScreen* screen = QGuiApplication::primaryScreen();
    rect = screen ? FromQt(screen->availableVirtualGeometry()) : CRect();
}

CRect GetMonitorRect(CPoint at) {
    const QScreen* screen = QGuiApplication::screenAt({at.x, at.y});
    if (!screen) screen = QGuiApplication::primaryScreen();
    return screen ? FromQt(screen->availableGeometry()) : CRect();
}

int GetSystemMetrics(int which) {
    const QScreen* screen = QGuiApplication::primaryScreen();
    const QRect whole = screen ? screen->geometry() : QRect(), free = screen ? screen->availableGeometry() : QRect();
    switch (which) {
    case SM_CXSCREEN: return whole.width();
    case SM_CYSCREEN: return whole.height();
    case SM_CXFULLSCREEN: return free.width();
    case SM_CYFULLSCREEN: return free.height();
    case SM_CXVSCROLL:
    case SM_CYHSCROLL: return 14;
    case SM_CYCAPTION: return 25;
    case SM_CXBORDER:
    case SM_CYBORDER: return 1;
    case SM_CXSIZE:
    case SM_CYSIZE: return 24;
    case SM_CXFRAME:
    case SM_CYFRAME: return 4;
    }
    return 0;
}

// Asked by other programs of the suite.
void ServeForeignWindows() {
    ForeignWindowCalls calls;
    calls.getText = [](HWND window) {
        CWnd* wnd = CWnd::FromWindowHandle(window);
        return wnd ? wnd->GetWindowText() : std::string();
    };
    calls.getPlacement = [](HWND window, WindowPlacementData& out) {
        CWnd* wnd = CWnd::FromWindowHandle(window);
        WINDOWPLACEMENT placement;
        if (!wnd || !wnd->GetWindowPlacement(placement)) return false;
        static_assert(sizeof placement == sizeof out.values);
        std::memcpy(out.values, &placement, sizeof placement);
        return true;
    };
    calls.setPlacement = [](HWND window, const WindowPlacementData& data) {
        CWnd* wnd = CWnd::FromWindowHandle(window);
        WINDOWPLACEMENT placement;
        std::memcpy(&placement, data.values, sizeof placement);
        return wnd && wnd->SetWindowPlacement(placement);
    };
    calls.show = [](HWND window, int how) {
        CWnd* wnd = CWnd::FromWindowHandle(window);
        return wnd && wnd->ShowWindow(how);
    };
    calls.setForeground = [](HWND window) {
        CWnd* wnd = CWnd::FromWindowHandle(window);
        return wnd && wnd->SetForegroundWindow() && QGuiApplication::platformName() != QLatin1String("offscreen"); // nobody sees it there
    };
    calls.takesInput = [](HWND window) {
        const CWnd* wnd = CWnd::FromWindowHandle(window);
        return wnd && wnd->IsWindowEnabled();
    };
    SetForeignWindowCalls(std::move(calls));
}
