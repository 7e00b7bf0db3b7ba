// Small drawings that style, captions and bars share.
#include "platform/ui/style/CardWidget.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/style/Style.h"

#include <QPainter>
#include <QPainterPath>

void DrawMark(QPainter& painter, Mark mark, const QRectF& box, const QColor& color, double width) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    const QPointF c = box.center();
    const auto line = [&](std::initializer_list<QPointF> points) {
        QPolygonF polygon;
        for (QPointF p : points) polygon << c + p;
        painter.drawPolyline(polygon);
    };
    const auto sharp = [&](QRectF r) { // edges on pixels
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.setPen(QPen(color, 1));
        painter.drawRect(QRect(r.translated(c).topLeft().toPoint(), r.size().toSize()));
    };
    switch (mark) {
    case Mark::ChevronDown: line({{-3.5, -1.75}, {0, 1.75}, {3.5, -1.75}}); break;
    case Mark::ChevronUp: line({{-3.5, 1.75}, {0, -1.75}, {3.5, 1.75}}); break;
    case Mark::ChevronRight: line({{-1.75, -3.5}, {1.75, 0}, {-1.75, 3.5}}); break;
    case Mark::ChevronLeft: line({{1.75, -3.5}, {-1.75, 0}, {1.75, 3.5}}); break;
    case Mark::Tick: line({{-3.8, 0.2}, {-1.2, 2.8}, {3.8, -2.8}}); break;
    case Mark::Dot:
        painter.setPen(Qt::NoPen);
        painter.setBrush(color);
        painter.drawEllipse(c, 3, 3);
        break;
    case Mark::Close:
        line({{-4, -4}, {4, 4}});
        line({{4, -4}, {-4, 4}});
        break;
    case Mark::Minimize: line({{-4.5, 0}, {4.5, 0}}); break;
    case Mark::Maximize: sharp({-5, -5, 9, 9}); break;
    case Mark::Restore:
        sharp({-5, -3, 7, 7});
        line({{-2.5, -4.5}, {4.5, -4.5}, {4.5, 2.5}});
        break;
    }
    painter.restore();
}

void DrawField(QPainter& painter, const QRectF& rect, const QColor& fill, bool focused, bool enabled) {
    const UiColors& c = Colors();
    const double width = focused ? 1.5 : 1;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(focused ? c.accent : enabled ? c.controlBorder : c.line, width));
    painter.setBrush(fill);
    painter.drawRoundedRect(rect.adjusted(width / 2, width / 2, -width / 2, -width / 2), look::kRadius, look::kRadius);
    painter.restore();
}

void DrawCard(QPainter& painter, const QRectF& rect) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Colors().line, 1));
    painter.setBrush(Colors().card);
    painter.drawRoundedRect(rect.adjusted(0.5, 0.5, -0.5, -0.5), look::kCardRadius, look::kCardRadius);
    painter.restore();
}

void CardWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    DrawCard(painter, rect());
}

void DrawBorder(QPainter& painter, const QRect& rect, const QColor& color) {
    for (const QRect& side : QRegion(rect) - rect.adjusted(1, 1, -1, -1)) painter.fillRect(side, color);
}
