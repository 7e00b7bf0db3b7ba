#include "platform/ui/mdi/CaptionButtons.h"

#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"
#include "platform/ui/window/LayerMessages.h"

#include <QMouseEvent>
#include <QPainter>

constexpr int kWidth = 30;
constexpr struct {
    Mark mark;
    unsigned command;
} kButtons[] = {{Mark::Minimize, SC_MINIMIZE}, {Mark::Restore, SC_RESTORE}, {Mark::Close, SC_CLOSE}};

CaptionButtons::CaptionButtons(QWidget* parent, std::function<void(unsigned)> pressed) : QWidget(parent), m_pressed(std::move(pressed)) {
    setMouseTracking(true);
}

QSize CaptionButtons::sizeHint() const { return {3 * kWidth, look::kMenuBarHeight}; }

int CaptionButtons::At(const QPoint& point) const { return rect().contains(point) ? point.x() / kWidth : -1; }

bool CaptionButtons::event(QEvent* event) {
    const auto point = [event] { return static_cast<QMouseEvent*>(event)->pos(); };
    switch (event->type()) {
    case QEvent::MouseMove: m_hot = At(point()); break;
    case QEvent::Leave: m_hot = -1; break;
    case QEvent::MouseButtonPress: m_down = m_hot = At(point()); break;
    case QEvent::MouseButtonRelease: {
        const int released = At(point()), pressed = std::exchange(m_down, -1);
        if (released >= 0 && released == pressed) m_pressed(kButtons[released].command);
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
    for (int i = 0; i < 3; ++i) {
        const QRect box(i * kWidth, 2, kWidth, height() - 4);
        const bool hot = m_hot == i, closing = hot && kButtons[i].mark == Mark::Close;
        if (hot) painter.fillRect(box, closing ? c.closeHover : Mix(c.window, c.text, m_down == i ? 0.18 : 0.10));
        DrawMark(painter, kButtons[i].mark, box, closing ? QColor(Qt::white) : c.text, 1.3);
    }
}
