#include "platform/ui/drawing/DenseCanvas.h"

#include "platform/ui/drawing/FontFace.h"
#include "platform/ui/drawing/ReadableCanvas.h"

#include <algorithm>
#include <array>

std::unique_ptr<Canvas> CanvasOn(std::shared_ptr<PixelImage> image, CPoint origin, std::vector<CRect> allowed) {
    std::unique_ptr<Canvas> canvas;
    if (image->scale > 1)
        canvas = std::make_unique<DenseCanvas>(image, origin, allowed);
    else
        canvas = std::make_unique<PixelCanvas>(image, origin, std::move(allowed));
    if (ReadableCanvas::AreTextsKept()) return std::make_unique<ReadableCanvas>(std::move(canvas), std::move(image), origin);
    return canvas;
}

std::unique_ptr<Canvas> CanvasOn(std::shared_ptr<PixelImage> image) {
    const CRect all(CPoint(), image->Size());
    return CanvasOn(std::move(image), {}, {all});
}

static std::vector<CRect> InPixels(const PixelImage& image, std::vector<CRect> rects) {
    for (CRect& rect : rects) rect = image.ToPixels(rect);
    return rects;
}

DenseCanvas::DenseCanvas(const std::shared_ptr<PixelImage>& image, CPoint origin, const std::vector<CRect>& allowed)
    : m_image(*image), m_scale(image->scale), m_origin(origin), m_pixels(image, image->ToPixels(origin), InPixels(*image, allowed)) {}

CRect DenseCanvas::Bounds() const { return m_image.ToUnits(m_pixels.Bounds()); }

void DenseCanvas::SetClip(const CRgn* region) {
    if (!region) return m_pixels.SetClip(nullptr);
    m_pixels.ClipTo(InPixels(m_image, region->Rects()));
}

std::vector<CRect> DenseCanvas::ClipRects() const {
    std::vector<CRect> rects = m_pixels.ClipRects();
    for (CRect& rect : rects) rect = m_image.ToUnits(rect);
    return rects;
}

// A pen of an odd width has its middle within a unit, not at its corner.
int DenseCanvas::WideOffset(int width) const { return width % 2 ? m_scale / 2 : 0; }

void DenseCanvas::Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) {
    if (stroke.width == 1) return ThinLine(from, to, stroke, phase);
    Stroke wide = stroke;
    wide.width = int(std::min<int64_t>(int64_t(stroke.width) * m_scale, INT32_MAX));
    const CPoint middle{WideOffset(stroke.width), WideOffset(stroke.width)};
    m_pixels.Line(m_image.ToPixels(from) + middle, m_image.ToPixels(to) + middle, wide, phase);
}

void DenseCanvas::ThinLine(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) {
    const CPoint start = m_image.ToPixels(from), end = m_image.ToPixels(to);
    uint32_t reached = phase * uint32_t(m_scale);
    if (from == to) { // a dot fills its unit
        Stroke solid = stroke;
        solid.dashes = {};
        return SideBySide(start, end + CSize{m_scale, 0}, solid, reached);
    }
    SideBySide(start, end, stroke, reached);
    phase = reached / uint32_t(m_scale);
}

// As many lines as a unit has pixels. They never overlap, so no pixel is inverted twice.
void DenseCanvas::SideBySide(CPoint start, CPoint end, const Stroke& stroke, uint32_t& phase) {
    constexpr size_t kMostDashes = 8;
    std::array<uint8_t, kMostDashes> dashes;
    const size_t count = std::min(stroke.dashes.size(), kMostDashes);
    for (size_t i = 0; i < count; ++i) dashes[i] = uint8_t(std::min(stroke.dashes[i] * m_scale, int(UINT8_MAX)));
    Stroke dense = stroke;
    dense.dashes = {dashes.data(), count};

    const int64_t dx = int64_t(end.x) - start.x, dy = int64_t(end.y) - start.y;
    const bool steep = std::abs(dy) > std::abs(dx);
    const int back = (steep ? dy : dx) < 0 ? m_scale - 1 : 0; // a line that runs backward enters its first unit at the far side
    const uint32_t begin = phase;
    for (int beside = 0; beside < m_scale; ++beside) {
        const CPoint offset = steep ? CPoint{beside, back} : CPoint{back, beside};
        phase = begin;
        m_pixels.Line(start + offset, end + offset, dense, phase);
    }
}

// Its points are pixels, as those of whole units would show as corners.
void DenseCanvas::Arc(const CRect& box, CPoint start, CPoint end, const Stroke& stroke) {
    const bool dashed = stroke.width == 1 && !stroke.dashes.empty();
    const int middle = dashed ? 0 : WideOffset(stroke.width);
    const CPoint first = m_image.ToPixels(box.TopLeft()), last = m_image.ToPixels(CPoint{box.right - 1, box.bottom - 1});
    const CRect pixels(first.x + middle, first.y + middle, last.x + middle + 1, last.y + middle + 1);
    Stroke wide = stroke;
    wide.width = int(std::min<int64_t>(int64_t(stroke.width) * m_scale, INT32_MAX));
    const std::vector<CPoint> points = ArcPoints(pixels, m_image.ToPixels(start), m_image.ToPixels(end));
    uint32_t phase = 0;
    for (size_t i = 1; i < points.size(); ++i)
        if (dashed)
            SideBySide(points[i - 1], points[i], stroke, phase);
        else
            m_pixels.Line(points[i - 1], points[i], wide, phase);
}

const CBrush& DenseCanvas::Enlarged(const CBrush& brush) {
    if (!brush.Image() || brush.Image()->scale == m_scale) return brush;
    if (m_pattern != brush.Image()) {
        m_pattern = brush.Image();
        CBitmap enlarged;
        enlarged.SetImage(AtScale(m_pattern, m_scale));
        m_enlarged = CBrush(enlarged);
    }
    return m_enlarged;
}

void DenseCanvas::Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) {
    m_pixels.Fill(m_image.ToPixels(rect), Enlarged(brush), rop2, m_image.ToPixels(brushOrigin));
}

void DenseCanvas::Points(std::span<const int> columns, std::span<const int> rows, COLORREF color) {
    const auto inPixels = [&](std::span<const int> places) {
        std::vector<int> pixels;
        for (const int place : places)
            for (int part = 0; part < m_scale; ++part) pixels.push_back(m_image.ToPixels(CPoint{place, 0}).x + part);
        return pixels;
    };
    m_pixels.Points(inPixels(columns), inPixels(rows), color);
}

void DenseCanvas::Polygon(std::span<const CPoint> given, const CBrush& brush, int rop2, CPoint brushOrigin) {
    std::vector<CPoint> points(given.begin(), given.end());
    for (CPoint& point : points) point = m_image.ToPixels(point);
    m_pixels.Polygon(points, Enlarged(brush), rop2, m_image.ToPixels(brushOrigin));
}

void DenseCanvas::Ellipse(const CRect& given, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) {
    CRect box = m_image.ToPixels(given);
    box.DeflateRect(WideOffset(stroke.width), WideOffset(stroke.width));
    Stroke wide = stroke;
    wide.width = int(std::min<int64_t>(int64_t(stroke.width) * m_scale, INT32_MAX));
    m_pixels.Ellipse(box, wide, Enlarged(brush), rop2, m_image.ToPixels(brushOrigin));
}

// Each letter stands in the middle of the advance that it was measured with. A spelled one has its step at its first byte.
void DenseCanvas::Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) {
    if (text.empty()) return;
    const FontFace& dense = face.Denser(m_scale);
    const auto inset = [&](size_t i) {
        const std::string_view first = FontFace::First(text.substr(i));
        return (face.Advance(first) * m_scale - dense.Advance(first)) / 2;
    };
    std::vector<int> steps(text.size());
    int64_t end = at.x;
    for (size_t i = 0; i < text.size();) {
        const std::string_view first = FontFace::First(text.substr(i));
        const int advance = advances ? advances[i] : face.Advance(first);
        const size_t next = i + first.size();
        steps[i] = advance * m_scale - inset(i) + (next < text.size() ? inset(next) : 0);
        end += advance;
        i = next;
    }
    m_pixels.Text(m_image.ToPixels(at) + CPoint{inset(0), 0}, text, dense, color, steps.data());
    const auto rule = [&](int y) { Fill({at.x, y, int32_t(std::min<int64_t>(end, INT32_MAX)), y + 1}, CBrush(color), R2_COPYPEN, {}); };
    if (face.underline) rule(face.UnderlineRow(at.y));
    if (face.strikeOut) rule(face.StrikeOutRow(at.y));
}

void DenseCanvas::RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) {
    m_pixels.RotatedText(m_image.ToPixels(centre), text, face.Denser(m_scale), color, degrees);
}

void DenseCanvas::Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut,
                        const CBrush& brush, CPoint brushOrigin) {
    m_pixels.Image(m_image.ToPixels(target), image, source, rop, leaveOut, Enlarged(brush), m_image.ToPixels(brushOrigin));
}

PixelImage* DenseCanvas::Pixels(CPoint& origin) {
    PixelImage* image = m_pixels.Pixels(origin);
    origin = m_origin;
    return image;
}
