#include "platform/ui/window/SurfacePeer.h"

#include "platform/qt.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/NonClient.h"
#include "platform/ui/window/PaintCycle.h"
#include "platform/ui/window/ScrollBars.h"

#include <QBackingStore>
#include <QCloseEvent>
#include <QDropEvent>
#include <QMimeData>
#include <QPaintEvent>
#include <QPainter>
#include <QPointer>
#include <QUrl>
#include <QWindow>

#include <cstring>

void SurfacePeer::Retire() {
    PaintCycle::Forget(*this);
    if (m_surface) m_surface->onChange = nullptr;
    if (auto* widget = static_cast<SurfaceWidget*>(m_widget.data())) widget->Release();
    WindowPeer::Retire();
}

Qt::WindowFlags WindowPeer::DesktopFlags(const CREATESTRUCT& create) {
    const DWORD style = create.style;
    Qt::WindowFlags flags = Qt::Window;
    const bool caption = (style & WS_CAPTION) == WS_CAPTION;
    if (!caption)
        flags = Qt::Tool | Qt::FramelessWindowHint;
    else if (create.dwExStyle & WS_EX_TOOLWINDOW)
        flags = Qt::Tool;
    else if (style & WS_POPUP)
        flags = Qt::Dialog;
    if (caption) {
        flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint;
        if (style & WS_SYSMENU) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
        if (style & WS_MINIMIZEBOX) flags |= Qt::WindowMinimizeButtonHint;
        if (style & WS_MAXIMIZEBOX) flags |= Qt::WindowMaximizeButtonHint;
    }
    if (create.dwExStyle & WS_EX_TOPMOST) flags |= Qt::WindowStaysOnTopHint;
    return flags;
}

QWidget* SurfacePeer::MakeWidget(const CREATESTRUCT& create, QWidget* around) {
    return new SurfaceWidget(*this, around, create.style & WS_CHILD ? Qt::WindowFlags() : DesktopFlags(create));
}

COLORREF SurfacePeer::Ground() const {
    return GetSysColor(classDetails.backgroundColor < 0 ? int(COLOR_WINDOW) : classDetails.backgroundColor);
}

void SurfacePeer::Created() {
    m_surface = std::make_shared<PixelImage>();
    m_surface->onChange = [this] { PaintCycle::Request(*this); };
    for (int bar : {int(SB_HORZ), int(SB_VERT)}) UpdateBar(bar);
    Resized();
}

QRect SurfacePeer::ClientArea() const { return m_widget ? m_widget->rect().marginsRemoved(m_margins) : QRect(); }

void SurfacePeer::MoveTo(const CRect& rect) {
    WindowPeer::MoveTo(rect);
    Resized();
}

QMargins SurfacePeer::FrameMargins() const {
    QMargins margins = NonClient::Margins(*this);
    if (bars[SB_VERT].shown) margins += QMargins(0, 0, GetSystemMetrics(SM_CXVSCROLL), 0);
    if (bars[SB_HORZ].shown) margins += QMargins(0, 0, 0, GetSystemMetrics(SM_CYHSCROLL));
    return margins;
}

void SurfacePeer::Resized() {
    if (!m_surface || !m_widget) return;
    const CSize now{m_widget->width(), m_widget->height()};
    const int scale = WholeScale(m_widget->devicePixelRatioF());
    const CSize kept = scale == m_surface->scale ? m_surface->Size() : CSize(); // on a screen of another density all is drawn anew
    if (now == kept) return;
    const QRect before = QRect(0, 0, kept.cx, kept.cy).marginsRemoved(m_margins);
    m_surface->Make(now, scale, ToPixel(Ground()));
    UpdateFrame();
    const QRect client = ClientArea();
    const QRect whole(0, 0, client.width(), client.height());
    if (classDetails.style & (CS_HREDRAW | CS_VREDRAW))
        Invalidate(whole, true);
    else
        Invalidate(QRegion(whole) - QRect(0, 0, before.width(), before.height()), true);
}

void SurfacePeer::UpdateFrame() {
    if (!m_surface || !m_widget) return;
    CRect client(0, 0, m_widget->width(), m_widget->height());
    if (!Send(WM_NCCALCSIZE, FALSE, LPARAM(&client))) return;
    const QMargins margins(client.left, client.top, m_widget->width() - client.right, m_widget->height() - client.bottom);
    const QMargins old = m_margins;
    m_margins = margins;
    PlaceBars();
    InvalidateFrame();
    if (margins == old) return;
    const QPoint by(margins.left() - old.left(), margins.top() - old.top());
    if (!by.isNull())
        for (WindowPeer* child : children)
            if (child->Widget() && child->Widget()->parentWidget() == m_widget) child->Widget()->move(child->Widget()->pos() + by);
    Invalidate(QRect(0, 0, client.Width(), client.Height()), true);
}

void SurfacePeer::InvalidateFrame() {
    m_frameInvalid = true;
    if (!destroying) PaintCycle::Request(*this);
}

void SurfacePeer::Invalidate(const QRegion& client, bool erase) {
    if (destroying) return;
    const QRect area = ClientArea();
    const QRegion inside = client & QRect(0, 0, area.width(), area.height());
    if (inside.isEmpty()) return;
    for (const QRect& rect : inside) m_invalid += rect; // one by one: uniting two regions can lose a part
    if (m_invalid.rectCount() > 64) m_invalid = m_invalid.boundingRect();
    m_erase |= erase;
    PaintCycle::Request(*this);
}

QRegion SurfacePeer::TakeInvalid(bool& erase) {
    m_taken = true;
    erase = std::exchange(m_erase, false);
    return std::exchange(m_invalid, {});
}

void SurfacePeer::PaintNow() {
    if (m_painting || !redraw || (shown == SW_SHOWMINIMIZED && !parent) || !m_widget || !NeedsPaint() || !IsShown()) return;
    const HWND self = m_handle;
    if (m_frameInvalid) {
        m_frameInvalid = false;
        if (!m_margins.isNull() && !Send(WM_NCPAINT, 1, 0)) return;
    }
    if (m_invalid.isEmpty()) return;
    m_painting = true;
    m_taken = false;
    ::SendMessage(self, WM_PAINT);
    if (Of(self) != this) return;
    m_painting = false;
    if (!m_taken) m_invalid = {}; // the handler made no paint context
}

void SurfacePeer::ShowNow() {
    if (!m_surface || !m_widget) return;
    for (const CRect& box : m_surface->changed) m_widget->update(ToQt(box));
    m_surface->changed.clear();
}

void SurfacePeer::Scroll(int dx, int dy, const CRect& area, const CRect& clip) {
    const QRect client = ClientArea();
    const QRect from = ToQt(area) & ToQt(clip) & QRect(0, 0, client.width(), client.height());
    const QRect to = from.translated(dx, dy) & from;
    if (from.isEmpty()) return;
    if (!to.isEmpty()) {
        PixelImage& image = *m_surface;
        const CRect box = image.ToPixels(FromQt(to.translated(client.topLeft())));
        const CPoint by = image.ToPixels(CPoint{dx, dy});
        for (int i = 0; i < box.Height(); ++i) {
            const int y = dy > 0 ? box.bottom - 1 - i : box.top + i;
            std::memmove(image.Row(y) + box.left, image.Row(y - by.y) + box.left - by.x, size_t(box.Width()) * 4);
        }
        image.Touch(box);
    }
    const QRegion waiting = m_invalid & from;
    m_invalid -= from;
    Invalidate((waiting.translated(dx, dy) & from) + (QRegion(from) - to), true);
}

void SurfacePeer::ColorsChanged() {
    InvalidateFrame();
    const QRect area = ClientArea();
    Invalidate(QRect(0, 0, area.width(), area.height()), true);
}

void SurfacePeer::StyleChanged(DWORD old) {
    constexpr DWORD kFrame = WS_CAPTION | WS_THICKFRAME | WS_HSCROLL | WS_VSCROLL;
    if (!((old ^ style) & kFrame) && old != style) return;
    for (int bar : {int(SB_HORZ), int(SB_VERT)}) UpdateBar(bar);
    UpdateFrame();
}

void SurfacePeer::UpdateBar(int which) {
    Bar& bar = bars[which];
    const SCROLLINFO& info = bar.info;
    const bool wanted =
        (style & (which == SB_VERT ? WS_VSCROLL : WS_HSCROLL)) && ((info.fMask & SIF_DISABLENOSCROLL) || ScrollLimit(info) > info.nMin);
    if (wanted && !bar.widget && m_widget)
        bar.widget = new ScrollBarWidget(which == SB_VERT ? Qt::Vertical : Qt::Horizontal, m_widget,
                                         [this, which](int code, int position) { Scrolled(which, code, position); });
    if (bar.widget) bar.widget->Show(info);
    if (wanted == bar.shown) return;
    bar.shown = wanted;
    bar.widget->setVisible(wanted);
    const HWND self = m_handle;
    const QRect before = ClientArea();
    UpdateFrame();
    if (Of(self) == this && ClientArea() != before) TellPlace(false, true);
}

void SurfacePeer::PlaceBars() {
    if (!m_widget) return;
    const QRect client = ClientArea();
    const int thick = GetSystemMetrics(SM_CXVSCROLL);
    if (bars[SB_VERT].shown) bars[SB_VERT].widget->setGeometry(client.right() + 1, client.top(), thick, client.height());
    const int corner = bars[SB_VERT].shown ? thick : 0; // else children would show through there
    if (bars[SB_HORZ].shown) bars[SB_HORZ].widget->setGeometry(client.left(), client.bottom() + 1, client.width() + corner, thick);
    for (const Bar& bar : bars)
        if (bar.shown) bar.widget->raise();
}

void SurfacePeer::Scrolled(int bar, int code, int position) {
    Send(bar == SB_VERT ? WM_VSCROLL : WM_HSCROLL, MAKELONG(UINT(code), UINT(position)), 0);
}

LRESULT SurfacePeer::Default(UINT message, WPARAM wParam, LPARAM lParam) {
    const CPoint point{int16_t(LOWORD(uintptr_t(lParam))), int16_t(HIWORD(uintptr_t(lParam)))};
    switch (message) {
    case WM_PAINT: {
        CPaintDC dc(m_front);
        return 0;
    }
    case WM_ERASEBKGND: {
        if (classDetails.backgroundColor < 0) return FALSE;
        auto& dc = *reinterpret_cast<CDC*>(wParam);
        CRect box;
        dc.GetClipBox(box);
        const CBrush brush(Ground());
        dc.FillRect(box, &brush);
        return TRUE;
    }
    case WM_SETREDRAW:
        redraw = wParam != 0;
        if (redraw) PaintCycle::Request(*this);
        return 0;
    case WM_SYSCOLORCHANGE: ColorsChanged(); return 0;
    case WM_SETTEXT: {
        const LRESULT result = WindowPeer::Default(message, wParam, lParam);
        if (parent) InvalidateFrame();
        return result;
    }
    case WM_RBUTTONUP: {
        CPoint screen = point;
        m_front->ClientToScreen(screen);
        return ::SendMessage(m_handle, WM_CONTEXTMENU, m_handle, MAKELONG(WORD(screen.x), WORD(screen.y)));
    }
    case WM_NCCALCSIZE: {
        const QMargins m = FrameMargins();
        reinterpret_cast<CRect*>(lParam)->DeflateRect(m.left(), m.top(), m.right(), m.bottom());
        return 0;
    }
    case WM_NCPAINT: NonClient::Paint(*this, frameActive); return 0;
    case WM_NCACTIVATE:
        frameActive = wParam != 0;
        if (parent) NonClient::Paint(*this, frameActive);
        return TRUE;
    case WM_NCHITTEST: return NonClient::HitTest(*this, point);
    case WM_SETCURSOR: {
        const UINT hit = LOWORD(uintptr_t(lParam));
        if (parent && wParam == m_handle && hit != HTCLIENT) return NonClient::ShowPointer(hit);
        break;
    }
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
    case WM_NCLBUTTONDBLCLK:
    case WM_NCRBUTTONDOWN:
    case WM_NCRBUTTONUP:
    case WM_NCMBUTTONDOWN:
    case WM_NCMOUSEMOVE: return NonClient::Pressed(*this, message, UINT(wParam), point);
    }
    return WindowPeer::Default(message, wParam, lParam);
}

SurfaceWidget::SurfaceWidget(SurfacePeer& peer, QWidget* parent, Qt::WindowFlags flags) : QWidget(parent, flags), m_peer(&peer) {
    setAttribute(Qt::WA_OpaquePaintEvent); // else the toolkit paints covered siblings again
    setAttribute(Qt::WA_NoSystemBackground);
    setMouseTracking(true);
}

bool SurfaceWidget::event(QEvent* event) {
    if (m_peer) {
        switch (event->type()) {
        case QEvent::Resize:
            m_peer->Resized();
            if (m_peer) m_peer->PlaceChanged();
            break;
        case QEvent::ScreenChangeInternal: m_peer->Resized(); break;
        case QEvent::Move:
        case QEvent::WindowStateChange: m_peer->PlaceChanged(); break;
        case QEvent::DragEnter:
            if (auto* drag = static_cast<QDragEnterEvent*>(event); drag->mimeData()->hasUrls()) drag->acceptProposedAction();
            return true;
        case QEvent::Drop: {
            std::vector<std::string> paths;
            for (const QUrl& url : static_cast<QDropEvent*>(event)->mimeData()->urls())
                if (url.isLocalFile()) paths.push_back(::FromQt(url.toLocalFile()));
            if (!paths.empty()) m_peer->Send(WM_DROPFILES, WPARAM(&paths), 0);
            return true;
        }
        case QEvent::Show:
            if (m_peer->NeedsPaint()) PaintCycle::Request(*m_peer);
            m_frameNews = isWindow();
            break;
        default: break;
        }
    }
    return QWidget::event(event);
}

// Where many windows are painted in one turn, as at the start, the toolkit unites their places, and its union can lose a part when it
// joins places that touch. There the screen would keep what it had shown before. So the places are then sent to it once more, one by one.
// Live charts don't touch: their frames lie between them.
using PaintedPlace = std::pair<QPointer<QWidget>, QRect>; // the top window, and a place in it
static std::vector<PaintedPlace> s_painted;               // in this turn

static bool HaveTouchingPlaces(const std::vector<PaintedPlace>& painted) {
    for (size_t i = 1; i < painted.size(); ++i) {
        const QRect around = painted[i].second.adjusted(-1, -1, 1, 1);
        for (size_t j = 0; j < i; ++j)
            if (painted[j].first == painted[i].first && around.intersects(painted[j].second)) return true;
    }
    return false;
}

static void SendToScreenAgain() {
    const auto painted = std::exchange(s_painted, {});
    if (!HaveTouchingPlaces(painted)) return;
    for (const auto& [top, place] : painted)
        if (QWindow* window = top ? top->windowHandle() : nullptr; window && window->isExposed() && top->backingStore())
            top->backingStore()->flush(place & top->rect(), window);
}

static void NotePainted(const QWidget& widget, const QRect& rect) {
    if (s_painted.empty()) PostFunction(SendToScreenAgain);
    s_painted.emplace_back(widget.window(), QRect(widget.mapTo(widget.window(), rect.topLeft()), rect.size()));
}

void SurfaceWidget::paintEvent(QPaintEvent* event) {
    if (!m_peer || !m_peer->Surface()) return;
    NotePainted(*this, event->region().boundingRect());
    if (std::exchange(m_frameNews, false)) // the toolkit tells nobody when the desktop has put its frame around the window
        PostFunction([window = m_peer->Handle()] {
            if (WindowPeer* peer = WindowPeer::Of(window)) peer->PlaceChanged();
        });
    QPainter painter(this);
    const PixelImage& surface = *m_peer->Surface();
    const QImage picture = surface.Header();
    if (devicePixelRatioF() != surface.scale) { // in one piece, since pieces smoothed each by itself would show their seams
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(QPoint(), picture);
        return;
    }
    for (const QRect& rect : event->region()) painter.drawImage(rect, picture, ToQt(surface.ToPixels(FromQt(rect))));
}

void SurfaceWidget::closeEvent(QCloseEvent* event) {
    event->ignore(); // the window decides
    if (m_peer && !m_peer->IsBlocked()) m_peer->Send(WM_SYSCOMMAND, SC_CLOSE, 0);
}
