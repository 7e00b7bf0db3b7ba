#include "platform/ui/window/WindowPeer.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/qt.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/LayerMessages.h"

#include <QApplication>
#include <QIcon>
#include <QScreen>
#include <QWindow>

#include <algorithm>
#include <unordered_map>

static std::unordered_map<const QWidget*, WindowPeer*>& Widgets() {
    static auto& widgets = *new std::unordered_map<const QWidget*, WindowPeer*>;
    return widgets;
}

WindowPeer::WindowPeer(CWnd& wnd) : m_made(&wnd), m_front(&wnd) {}

WindowPeer::~WindowPeer() { Widgets().erase(m_key); }

// Whoever is in the middle of something with this peer finds it still there, but without a window.
void WindowPeer::Retire() {
    destroying = true;
    Widgets().erase(m_key);
    if (parent) std::erase(parent->children, this);
    if (!m_widget) return delete this;
    QObject::connect(m_widget, &QObject::destroyed, [this] { delete this; });
    m_widget->deleteLater(); // one of its own events may be what we are in
}

void WindowPeer::Adopt(QWidget* widget) {
    m_widget = widget;
    m_key = widget;
    Widgets()[widget] = this;
}

WindowPeer* WindowPeer::Of(HWND window) {
    auto* wnd = dynamic_cast<CWnd*>(FromHandle(window));
    return wnd ? wnd->Peer() : nullptr;
}

WindowPeer* WindowPeer::Of(const QWidget* widget) {
    for (const QWidget* w = widget; w; w = w->parentWidget()) {
        if (auto it = Widgets().find(w); it != Widgets().end()) return it->second;
        if (w->isWindow()) break;
    }
    return nullptr;
}

void WindowPeer::DropAll() {
    while (!Widgets().empty()) {
        WindowPeer* peer = Widgets().begin()->second;
        for (CWnd* wnd : {peer->m_made, peer->m_front}) {
            wnd->m_peer = nullptr;
            wnd->m_subclassed = wnd->m_subclassedBy = nullptr;
            if (wnd == peer->m_made) wnd->Detach();
            wnd->m_hWnd = 0;
        }
        peer->Retire();
    }
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

bool WindowPeer::Send(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
    const HWND window = m_handle; // the handler may end this object
    const LRESULT answer = ::SendMessage(window, message, wParam, lParam);
    if (result) *result = answer;
    return Of(window) != nullptr;
}

bool WindowPeer::IsBlocked() const {
    for (const WindowPeer* p = this; p; p = p->parent)
        if (p->style & WS_DISABLED) return true;
    return false;
}

bool WindowPeer::IsShown() const {
    for (const WindowPeer* p = this; p; p = p->parent)
        if (!p->visible) return false;
    return true;
}

void WindowPeer::SetText(const std::string& text) {
    m_text = text;
    if (!parent && m_widget) {
        m_widget->setWindowTitle(ToQt(text));
        Publish();
    }
}

void WindowPeer::SetFont(CFont* newFont) { font = newFont; }

// Other programs find frames by class and title.
void WindowPeer::Publish() {
    if (parent || destroying || (exStyle & WS_EX_TOOLWINDOW) || !(style & WS_CAPTION)) return;
    PublishWindow({m_handle, windowClass, Text(), visible});
}

void WindowPeer::Show(int how) {
    if (!m_widget) return;
    const bool show = how != SW_HIDE;
    if (show && !visible) m_appeared = TickCount64();
    visible = show;
    if (!show) {
        m_widget->hide();
        return;
    }
    if (parent) {
        m_widget->show();
        return;
    }
    MINMAXINFO limits;
    if (!Send(WM_GETMINMAXINFO, 0, LPARAM(&limits))) return;
    if (limits.ptMinTrackSize.x > 0) m_widget->setMinimumSize(limits.ptMinTrackSize.x, limits.ptMinTrackSize.y);
    if (limits.ptMaxTrackSize.x > 0) m_widget->setMaximumSize(limits.ptMaxTrackSize.x, limits.ptMaxTrackSize.y);
    if (how == SW_SHOWMINIMIZED || how == SW_MINIMIZE)
        m_widget->showMinimized();
    else if (how == SW_SHOWMAXIMIZED)
        m_widget->showMaximized();
    else if (how == SW_SHOWNORMAL || how == SW_RESTORE)
        m_widget->showNormal();
    else if (how == SW_SHOWNA) {
        m_widget->setAttribute(Qt::WA_ShowWithoutActivating, true);
        m_widget->show();
        m_widget->setAttribute(Qt::WA_ShowWithoutActivating, false);
    } else
        m_widget->show();
    if (how == SW_SHOWMAXIMIZED) gallery::FillScreen(*m_widget);
    if (how != SW_SHOWNA && how != SW_MINIMIZE && how != SW_SHOWMINIMIZED) {
        m_widget->raise();
        m_widget->activateWindow();
    }
}

static CPoint ClientOrigin(const WindowPeer& peer) {
    const QRect area = peer.ClientArea();
    return {area.x(), area.y()};
}

static QMargins FrameOf(const QWidget* widget) { return widget->windowHandle() ? widget->windowHandle()->frameMargins() : QMargins(); }

// The desktop has begun with its frame, which is still smaller than the window and stands elsewhere.
static bool IsBeingFramed(const QWidget* widget) {
    const QMargins frame = FrameOf(widget);
    return std::min({frame.left(), frame.top(), frame.right(), frame.bottom()}) < 0;
}

QMargins WindowPeer::DesktopFrame() const { return IsBeingFramed(m_widget) ? QMargins() : FrameOf(m_widget); }

CRect WindowPeer::Place() const {
    if (!m_widget) return known;
    if (!parent) return FromQt(m_widget->geometry().marginsAdded(DesktopFrame()));
    const CPoint origin = ClientOrigin(*parent);
    const QPoint at = m_widget->parentWidget() == parent->m_widget ? m_widget->pos() : m_widget->mapTo(parent->m_widget, QPoint());
    return {CPoint{at.x() - origin.x, at.y() - origin.y}, CSize{m_widget->width(), m_widget->height()}};
}

void WindowPeer::MoveTo(const CRect& rect) {
    known = rect;
    if (!m_widget) return;
    const QSize size(std::max(rect.Width(), 0), std::max(rect.Height(), 0));
    if (!parent) {
        m_unframed = CRect();
        const QMargins frame = DesktopFrame();
        m_widget->setGeometry(QRect(QPoint(rect.left, rect.top), size).marginsRemoved(frame));
        return;
    }
    const CPoint origin = ClientOrigin(*parent);
    QPoint at(rect.left + origin.x, rect.top + origin.y);
    if (m_widget->parentWidget() != parent->m_widget && m_widget->parentWidget())
        at = m_widget->parentWidget()->mapFrom(parent->m_widget, at);
    m_widget->setGeometry(QRect(at, size));
}

// Some desktops put their frame around the place that was asked for, others within it, where the screen ends.
bool WindowPeer::IsPlacedWithoutFrame(const CRect& asked) const {
    const CRect inside = FromQt(m_widget->geometry()), outside = Place();
    return inside.Size() == asked.Size() && outside.left <= asked.left && asked.left <= inside.left && outside.top <= asked.top
           && asked.top <= inside.top;
}

void WindowPeer::PlaceChanged() {
    if (destroying || !m_widget) return;
    if (!parent && IsBeingFramed(m_widget) && Place().Size() == known.Size()) return; // its place is told once the frame stands
    int now = SW_SHOWNORMAL;
    const bool isNormal = !m_widget->isMaximized() && !m_widget->isMinimized() && !m_widget->isFullScreen();
    if (!parent && !m_framed && !DesktopFrame().isNull()) {
        constexpr uint64_t kOpening = 500;  // ms
        if (!m_widget->isVisible()) return; // it counts once the window is seen
        m_framed = true;
        if (!isNormal) m_unframed = normal;
        if (isNormal && TickCount64() - m_appeared > kOpening && !IsPlacedWithoutFrame(known)) { // the user has pulled at its title
            known = {known.TopLeft(), Place().Size()};
        } else if (isNormal) {
            MoveTo(known); // the frame belongs to the place, so the client area is smaller now
            TellPlace(false, true);
            return;
        }
    }
    if (!parent && isNormal && !m_unframed.IsRectEmpty() && IsPlacedWithoutFrame(m_unframed)) {
        MoveTo(CRect(m_unframed));
        normal = known;
        shown = SW_SHOWNORMAL;
        TellPlace(true, true);
        return;
    }
    if (!parent)
        now = m_widget->isMinimized() ? SW_SHOWMINIMIZED : m_widget->isMaximized() ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
    else
        now = shown;
    CRect place = Place();
    if (!parent && now == SW_SHOWNORMAL && shown == now
        && place.Size() != known.Size()) { // the user has pulled at an edge of the desktop's frame
        const int across = place.left != known.left     ? 1
                           : place.right != known.right ? 2
                                                        : 0,
                  down = place.top != known.top         ? 3
                         : place.bottom != known.bottom ? 6
                                                        : 0;
        CRect wanted = place;
        if (!Send(WM_SIZING, WPARAM(across + down), LPARAM(&wanted))) return;
        if (wanted != place) MoveTo(wanted), known = CRect(), place = wanted;
    }
    const bool moved = place.TopLeft() != known.TopLeft(), sized = place.Size() != known.Size() || now != shown;
    if (!moved && !sized) return;
    known = place;
    shown = now;
    if (shown == SW_SHOWNORMAL) normal = place;
    TellPlace(moved, sized);
}

bool WindowPeer::TellPlace(bool moved, bool sized, UINT flags) {
    WINDOWPOS pos{m_handle, 0, known.left, known.top, known.Width(), known.Height(), flags | SWP_NOZORDER};
    if (!moved) pos.flags |= SWP_NOMOVE;
    if (!sized) pos.flags |= SWP_NOSIZE;
    return Send(WM_WINDOWPOSCHANGED, 0, LPARAM(&pos));
}

void WindowPeer::Restack(WindowPeer* child, const CWnd* after) {
    auto at = std::find(children.begin(), children.end(), child);
    if (at == children.end()) return;
    children.erase(at);
    auto place = children.begin();
    if (after == CWnd::wndBottom)
        place = children.end();
    else if (after != CWnd::wndTop && after != CWnd::wndTopMost && after != CWnd::wndNoTopMost) {
        place = std::find_if(children.begin(), children.end(), [&](WindowPeer* p) { return p == after->Peer(); });
        if (place != children.end()) ++place;
    }
    const bool top = place == children.begin();
    WindowPeer* above = top ? nullptr : *(place - 1);
    children.insert(place, child);
    if (!child->m_widget) return;
    if (top)
        child->m_widget->raise();
    else if (above->m_widget && above->m_widget->parentWidget() == child->m_widget->parentWidget())
        child->m_widget->stackUnder(above->m_widget);
}

BOOL WindowPeer::ReflectNotice(int code, NMHDR* notice, LRESULT& result) { return m_front->Reflect(code, notice, result); }
BOOL WindowPeer::ReflectDraw(DRAWITEMSTRUCT& item) { return m_front->DrawItem(item); }
BOOL WindowPeer::ReflectMeasure(MEASUREITEMSTRUCT& item) { return m_front->MeasureItem(item); }
CBrush* WindowPeer::ReflectColors(CDC& dc, UINT kind) { return m_front->OnReflectedCtlColor(dc, kind); }

// What windows of all kinds do when nobody does something else.
LRESULT WindowPeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    WindowPeer* up = parent;
    switch (message) {
    case WM_CLOSE: m_front->DestroyWindow(); return 0;
    case WM_SETTEXT: SetText(reinterpret_cast<const char*>(lParam)); return TRUE;
    case WM_GETTEXT: {
        const std::string text = Text();
        if (!wParam) return 0;
        const size_t copied = text.copy(reinterpret_cast<char*>(lParam), wParam - 1);
        reinterpret_cast<char*>(lParam)[copied] = 0;
        return LRESULT(copied);
    }
    case WM_SETFONT: SetFont(reinterpret_cast<CFont*>(wParam)); return 0;
    case WM_GETFONT: return LRESULT(font);
    case WM_SETREDRAW: redraw = wParam != 0; return 0;
    case WM_WINDOWPOSCHANGED: {
        const WINDOWPOS& pos = *reinterpret_cast<WINDOWPOS*>(lParam);
        const HWND self = m_handle;
        const QRect client = ClientArea();
        if (!(pos.flags & SWP_NOMOVE) && !Send(WM_MOVE, 0, MAKELONG(WORD(known.left), WORD(known.top)))) return 0;
        if (pos.flags & SWP_NOSIZE) return 0;
        const int kind = shown == SW_SHOWMINIMIZED ? SIZE_MINIMIZED : shown == SW_SHOWMAXIMIZED ? SIZE_MAXIMIZED : SIZE_RESTORED;
        ::SendMessage(self, WM_SIZE, WPARAM(kind), MAKELONG(WORD(std::max(client.width(), 0)), WORD(std::max(client.height(), 0))));
        return 0;
    }
    case WM_CONTEXTMENU:
    case WM_MOUSEWHEEL:
    case WM_HELP: // nobody here wants it: the parent may
        return up ? ::SendMessage(up->m_handle, message, wParam, lParam) : 0;
    case WM_MOUSEACTIVATE: {
        const LRESULT answer = up ? ::SendMessage(up->m_handle, message, wParam, lParam) : 0;
        return answer ? answer : LRESULT(MA_ACTIVATE);
    }
    case WM_SETCURSOR: {
        if (up && ::SendMessage(up->m_handle, message, wParam, lParam)) return TRUE;
        if (wParam != m_handle || LOWORD(uintptr_t(lParam)) != HTCLIENT) return FALSE;
        if (CCursor* cursor = LoadStandardCursor(classDetails.cursor ? UINT(classDetails.cursor) : IDC_ARROW)) SetCursor(cursor);
        return TRUE;
    }
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSTATIC:
    case WM_CTLCOLORSCROLLBAR: return 0; // the style's own colours
    case WM_SYSCOMMAND:
        switch (wParam & 0xFFF0) {
        case SC_CLOSE: ::PostMessage(m_handle, WM_CLOSE); break;
        case SC_MINIMIZE: m_front->ShowWindow(SW_MINIMIZE); break;
        case SC_MAXIMIZE: m_front->ShowWindow(SW_SHOWMAXIMIZED); break;
        case SC_RESTORE: m_front->ShowWindow(SW_RESTORE); break;
        }
        return 0;
    case WM_KEYDOWN:
        if (wParam == VK_F1) {
            HELPINFO help{int32_t(id), m_handle, 0, GetCursorPos()};
            ::SendMessage(m_handle, WM_HELP, 0, LPARAM(&help));
        }
        return 0;
    case WM_QUERYENDSESSION: return TRUE;
    case WM_QUERYCENTERWND: return up ? LRESULT(up->m_handle) : 0;
    }
    return 0;
}
