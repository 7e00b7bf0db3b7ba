#include "platform/ui/drawing/ToolkitDC.h"

#include "platform/ui/drawing/DenseCanvas.h"
#include "platform/ui/drawing/DrawState.h"
#include "platform/ui/drawing/ReadableCanvas.h"

#include <QPainter>

CImageDC::CImageDC(std::shared_ptr<PixelImage> image) { m_state->canvas = CanvasOn(std::move(image)); }

void DrawThroughDC(QPainter& painter, const QRect& area, COLORREF ground, const std::function<void(CDC&)>& draw) {
    if (area.isEmpty()) return;
    auto image = std::make_shared<PixelImage>();
    image->Make({area.width(), area.height()}, WholeScale(painter.device()->devicePixelRatioF()), ToPixel(ground));
    CImageDC dc(image);
    draw(dc);
    const QPoint corner = painter.combinedTransform().map(area.topLeft());
    ReadableCanvas::PaintedThrough(*image, {corner.x(), corner.y()});
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(area.topLeft(), image->Header());
}

QFont ToolkitFont(const CFont& font) { return font.Face()->font; }
