// Printers and previews: everything through the toolkit's painter. Sizes of fonts and thin lines follow the resolution.
#include "platform/qt.h"
#include "platform/ui/drawing/DrawState.h"
#include "platform/ui/drawing/Shapes.h"
#include "platform/ui/drawing/ToolkitDC.h"

#include <QPainter>
#include <QPrinter>

#include <algorithm>

namespace {

class PainterCanvas : public Canvas {
public:
    PainterCanvas(QPainter& painter, QSize size, double perPixel) : m_painter(painter), m_size(size), m_perPixel(perPixel) {}

    CRect Bounds() const override { return {0, 0, m_size.width(), m_size.height()}; }
    void SetClip(const CRgn* region) override {
        m_clip = region ? region->Rects() : std::vector<CRect>{Bounds()};
        if (!m_painter.isActive()) return;
        if (!region) return m_painter.setClipping(false);
        QRegion clip;
        for (const CRect& r : m_clip) clip += ToQt(r);
        m_painter.setClipRegion(clip);
    }
    std::vector<CRect> ClipRects() const override { return m_clip; }

    void Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t&) override {
        if (!stroke.width || !Ready()) return;
        m_painter.setPen(Pen(stroke));
        m_painter.drawLine(from.x, from.y, to.x, to.y);
    }
    void Fill(const CRect& rect, const CBrush& brush, int, CPoint origin) override {
        if (brush.GetKind() == CBrush::Hollow || !Ready()) return;
        m_painter.setBrushOrigin(origin.x, origin.y);
        m_painter.fillRect(ToQt(rect), Brush(brush));
    }
    void Polygon(std::span<const CPoint> points, const CBrush& brush, int, CPoint) override {
        if (brush.GetKind() == CBrush::Hollow || !Ready()) return;
        QPolygon polygon;
        for (CPoint p : points) polygon << QPoint(p.x, p.y);
        m_painter.setPen(Qt::NoPen);
        m_painter.setBrush(Brush(brush));
        m_painter.drawPolygon(polygon, Qt::OddEvenFill);
    }
    void Ellipse(const CRect& box, const Stroke& stroke, const CBrush& brush, int, CPoint) override {
        if (!Ready()) return;
        m_painter.setPen(stroke.width ? Pen(stroke) : QPen(Qt::NoPen));
        m_painter.setBrush(brush.GetKind() == CBrush::Hollow ? QBrush(Qt::NoBrush) : Brush(brush));
        m_painter.drawEllipse(ToQt(box).adjusted(0, 0, -1, -1));
    }
    void Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) override {
        if (!Ready()) return;
        m_painter.setFont(face.font);
        m_painter.setPen(Color(color));
        for (size_t i = 0; i < text.size();) { // one by one: the advances are those that were measured
            const std::string_view first = FontFace::First(text.substr(i));
            const auto c = uint8_t(first[0]);
            if (c > 32) m_painter.drawText(at.x, at.y, first.size() > 1 ? ::ToQt(first) : QString(QChar(face.Character(c))));
            at.x += advances ? advances[i] : face.Advance(first);
            i += first.size();
        }
    }
    void RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) override {
        if (!Ready()) return;
        m_painter.save();
        m_painter.translate(centre.x, centre.y);
        m_painter.rotate(-degrees);
        Text({-int32_t(face.Width(text) / 2), (face.metrics.tmAscent - face.metrics.tmDescent) / 2}, text, face, color, nullptr);
        m_painter.restore();
    }
    void Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD, COLORREF leaveOut, const CBrush&,
               CPoint) override {
        if (!Ready()) return;
        QImage picture = image.Header().copy(ToQt(source));
        if (leaveOut != kNoColor) {
            const QRgb hole = ToPixel(leaveOut);
            picture = picture.convertToFormat(QImage::Format_ARGB32);
            for (int y = 0; y < picture.height(); ++y) {
                auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
                std::replace(row, row + picture.width(), hole, QRgb(0));
            }
        }
        m_painter.setRenderHint(QPainter::SmoothPixmapTransform);
        m_painter.drawImage(ToQt(target), picture);
    }

private:
    bool Ready() const { return m_painter.isActive(); } // nothing is drawn between two pages
    static QColor Color(COLORREF c) { return QColor(QRgb(ToPixel(c))); }
    static QBrush Brush(const CBrush& brush) {
        return brush.GetKind() == CBrush::Pattern && brush.Image() ? QBrush(brush.Image()->Header().copy()) : QBrush(Color(brush.Color()));
    }
    QPen Pen(const Stroke& stroke) const {
        static constexpr Qt::PenStyle kStyles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine};
        const double width = stroke.width == 1 ? std::max(1.0, m_perPixel / 2) : stroke.width;
        return QPen(Color(stroke.color), width, stroke.style >= 0 && stroke.style < 5 ? kStyles[stroke.style] : Qt::SolidLine);
    }

    QPainter& m_painter;
    QSize m_size;
    double m_perPixel; // dots for one pixel of the screen
    std::vector<CRect> m_clip = {Bounds()};
};

} // namespace

struct CPrinterDC::Pages {
    QPainter painter;
    bool begun = false, open = false;
};

CPrinterDC::CPrinterDC(std::shared_ptr<QPrinter> printer) : m_printer(std::move(printer)), m_pages(std::make_unique<Pages>()) {
    const int dots = m_printer->resolution();
    m_state->printing = true;
    m_state->resolution = {dots, dots};
    m_state->canvas =
        std::make_unique<PainterCanvas>(m_pages->painter, m_printer->pageRect(QPrinter::DevicePixel).size().toSize(), dots / 96.0);
    SelectObject(StockFont());
}

CPrinterDC::~CPrinterDC() = default;

int CPrinterDC::StartDoc(const std::string& title) {
    m_printer->setDocName(ToQt(title));
    return 1;
}

int CPrinterDC::StartPage() {
    if (!m_pages->begun)
        m_pages->begun = m_pages->painter.begin(m_printer.get());
    else if (!m_printer->newPage())
        return 0;
    m_state->ClipChanged();
    return m_pages->begun;
}

int CPrinterDC::EndPage() { return 1; }

int CPrinterDC::EndDoc() {
    const bool ended = m_pages->painter.isActive() && m_pages->painter.end();
    m_pages->begun = false;
    return ended && m_printer->printerState() != QPrinter::Error;
}

int CPrinterDC::AbortDoc() {
    m_printer->abort();
    if (m_pages->painter.isActive()) m_pages->painter.end();
    return 1;
}

int CDC::StartDoc(const std::string&) { return 0; }
int CDC::StartPage() { return 0; }
int CDC::EndPage() { return 0; }
int CDC::EndDoc() { return 0; }
int CDC::AbortDoc() { return 0; }
