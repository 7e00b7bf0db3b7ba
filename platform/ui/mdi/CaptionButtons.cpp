#include "platform/ui/mdi/CaptionButtons.h"

#include "platform/ui/drawing/ToolkitDC.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/NonClient.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

constexpr int kWidth = 30;
constexpr struct {
    Mark mark;
    unsigned command;
} kButtons[] = {{Mark::Minimize, SC_MINIMIZE}, {Mark::Restore, SC_RESTORE}, {Mark::Close, SC_CLOSE}};

// Each window that is closed here leaves its place to the next one's buttons. A hurried second or third click doesn't mean that.
static bool IsClickTooMany(const QMouseEvent& press) {
    static ulong s_last = 0;
    const ulong before = std::exchange(s_last, press.timestamp());
    return press.type() == QEvent::MouseButtonDblClick || press.timestamp() - before < ulong(QApplication::doubleClickInterval());
}

CaptionButtons::CaptionButtons(QWidget* parent, const SurfacePeer& child)
    : QWidget(parent), m_child(child.Handle()), m_ownWidth(child.captionRoom) {
    setMouseTracking(true);
}

bool CaptionButtons::Suits(const SurfacePeer& child) const { return m_child == child.Handle() && m_ownWidth == child.captionRoom; }

QSize CaptionButtons::sizeHint() const { return {m_ownWidth + 3 * kWidth, look::kMenuBarHeight}; }

int CaptionButtons::At(const QPoint& point) const {
    return rect().contains(point) && point.x() >= m_ownWidth ? (point.x() - m_ownWidth) / kWidth : -1;
}

QRect CaptionButtons::OwnPart() const {
    const int caption = GetSystemMetrics(SM_CYCAPTION);
    return {0, (height() - caption + 1) / 2, m_ownWidth, caption};
}

// The child gets the press as one on the place in its caption where the button would be.
void CaptionButtons::PressOwnPart(const QPoint& point) {
    const auto* child = dynamic_cast<SurfacePeer*>(WindowPeer::Of(m_child));
    if (!child || !child->Widget()) return;
    const QPoint screen = child->Widget()->mapToGlobal(NonClient::OwnCaption(*child).topLeft() + point - OwnPart().topLeft());
    ::SendMessage(m_child, WM_NCLBUTTONDOWN, HTCAPTION, MAKELONG(WORD(screen.x()), WORD(screen.y())));
}

bool CaptionButtons::event(QEvent* event) {
    const auto point = [event] { return static_cast<QMouseEvent*>(event)->pos(); };
    const auto isLeft = [event] { return static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton; };
    switch (event->type()) {
    case QEvent::MouseMove: m_hot = At(point()); break;
    case QEvent::Leave: m_hot = -1; break;
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonPress:
        if (!isLeft() || IsClickTooMany(*static_cast<QMouseEvent*>(event))) return true;
        m_down = m_hot = At(point());
        if (m_down < 0) PressOwnPart(point());
        break;
    case QEvent::MouseButtonRelease: {
        if (!isLeft()) return true;
        const int released = At(point()), pressed = std::exchange(m_down, -1);
        if (released >= 0 && released == pressed) ::PostMessage(m_child, WM_SYSCOMMAND, kButtons[released].command);
        break;
    }
    default: return QWidget::event(event);
    }
    update();
    return true;
}

void CaptionButtons::paintEvent(QPaintEvent*) {
    const UiColors& c = Colors();
    QPainter painter(this);
    painter.fillRect(rect(), c.window);
    if (const auto* child = dynamic_cast<SurfacePeer*>(WindowPeer::Of(m_child)))
        DrawThroughDC(painter, OwnPart(), ToColorRef(c.window), [&](CDC& dc) {
            const QRect place = NonClient::OwnCaption(*child);
            dc.SetViewportOrg(-place.x(), -place.y());
            ::SendMessage(m_child, WM_PRINT, WPARAM(&dc));
        });
    for (int i = 0; i < 3; ++i) {
        const QRect box(m_ownWidth + i * kWidth, 2, kWidth, height() - 4);
        const bool hot = m_hot == i, closing = hot && kButtons[i].mark == Mark::Close;
        if (hot) painter.fillRect(box, closing ? c.closeHover : Mix(c.window, c.text, m_down == i ? 0.18 : 0.10));
        DrawMark(painter, kButtons[i].mark, box, closing ? QColor(Qt::white) : c.text, 1.3);
    }
}
