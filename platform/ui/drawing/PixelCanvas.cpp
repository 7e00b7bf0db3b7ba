#include "platform/ui/drawing/PixelCanvas.h"

#include "platform/qt.h"
#include "platform/ui/drawing/FontFace.h"
#include "platform/ui/drawing/PixelLoops.h"
#include "platform/ui/drawing/Shapes.h"

#include <QPainter>

#include <algorithm>
#include <numeric>

// Coordinates near the ends of 32 bits stay there instead of turning over.
static int32_t Add(int32_t a, int32_t b) { return int32_t(std::clamp<int64_t>(int64_t(a) + b, INT32_MIN, INT32_MAX)); }
static CRect Common(const CRect& a, const CRect& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

Ink MakeInk(int rop2, COLORREF color) {
    const uint32_t p = ToPixel(color) & 0xFFFFFF, all = 0xFFFFFFFF;
    switch (rop2) {
    case R2_BLACK: return {0, 0xFF000000};
    case R2_WHITE: return {0, all};
    case R2_NOT: return {all, 0xFFFFFF};
    case R2_NOP: return {all, 0};
    case R2_XORPEN: return {all, p};
    case R2_NOTXORPEN: return {all, p ^ 0xFFFFFF};
    case R2_MASKPEN: return {p | 0xFF000000, 0};
    case R2_MERGEPEN: return {~p, p};
    }
    return {0, p | 0xFF000000};
}

PixelCanvas::PixelCanvas(std::shared_ptr<PixelImage> image, CPoint origin, std::vector<CRect> allowed)
    : m_image(std::move(image)), m_origin(origin), m_allowed(std::move(allowed)), m_clip(m_allowed) {}

CPoint PixelCanvas::ToImage(CPoint p) const { return {Add(p.x, m_origin.x), Add(p.y, m_origin.y)}; }
CRect PixelCanvas::ToImage(const CRect& r) const {
    return {Add(r.left, m_origin.x), Add(r.top, m_origin.y), Add(r.right, m_origin.x), Add(r.bottom, m_origin.y)};
}

CRect PixelCanvas::Bounds() const { return {-m_origin.x, -m_origin.y, m_image->width - m_origin.x, m_image->height - m_origin.y}; }

void PixelCanvas::SetClip(const CRgn* region) {
    if (region) return ClipTo(region->Rects());
    m_clip = m_allowed;
}

void PixelCanvas::ClipTo(const std::vector<CRect>& rects) {
    m_clip.clear();
    for (const CRect& allowed : m_allowed)
        for (const CRect& rect : rects) {
            const CRect both = Common(allowed, ToImage(rect));
            if (!both.IsRectEmpty()) m_clip.push_back(both);
        }
}

std::vector<CRect> PixelCanvas::ClipRects() const {
    std::vector<CRect> rects;
    for (const CRect& rect : m_clip) {
        CRect inside = Common(rect, {0, 0, m_image->width, m_image->height});
        if (inside.IsRectEmpty()) continue;
        inside.OffsetRect(-m_origin.x, -m_origin.y);
        rects.push_back(inside);
    }
    return rects;
}

template <class F> void PixelCanvas::ForClips(const CRect& box, F f) {
    const CRect inside = Common(box, {0, 0, m_image->width, m_image->height}); // the image may have shrunk since
    if (inside.IsRectEmpty()) return;
    for (const CRect& rect : m_clip) {
        const CRect clip = Common(rect, inside);
        if (clip.IsRectEmpty()) continue;
        f(clip);
        m_image->Touch(clip);
    }
}

class PixelCanvas::Filler {
public:
    Filler(PixelImage& image, const CBrush& brush, int rop2, CPoint origin)
        : m_image(image), m_brush(brush), m_rop2(rop2), m_origin(origin), m_ink(MakeInk(rop2, brush.Color())) {}
    bool IsNothing() const { return m_brush.GetKind() == CBrush::Hollow; }
    void operator()(const CRect& rect) const {
        if (m_brush.GetKind() == CBrush::Solid)
            loops::Fill(m_image, rect, m_ink);
        else if (m_brush.Image())
            loops::Pattern(m_image, rect, *m_brush.Image(), m_origin, m_rop2);
    }
    void Row(const CRect& clip, int y, Span span) const {
        const int left = int(std::max<int64_t>(span.left, clip.left)), right = int(std::min<int64_t>(span.right, clip.right));
        if (left < right) (*this)({left, y, right, y + 1});
    }

private:
    PixelImage& m_image;
    const CBrush& m_brush;
    int m_rop2;
    CPoint m_origin;
    Ink m_ink;
};

void PixelCanvas::Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) {
    if (stroke.width <= 0) return;
    from = ToImage(from), to = ToImage(to);
    if (stroke.width == 1) {
        const CRect box(std::min(from.x, to.x), std::min(from.y, to.y), Add(std::max(from.x, to.x), 1), Add(std::max(from.y, to.y), 1));
        uint32_t drawn = 0;
        if (from == to)
            ForClips(box, [&](const CRect& clip) { loops::Fill(*m_image, clip, stroke.ink); });
        else {
            ForClips(box, [&](const CRect& clip) { drawn = loops::Line(*m_image, clip, from, to, stroke, phase); });
            if (!stroke.dashes.empty()) drawn = uint32_t(std::max(std::abs(int64_t(to.x) - from.x), std::abs(int64_t(to.y) - from.y)));
        }
        phase += drawn;
        return;
    }
    const int reach = stroke.width / 2 + 1;
    const CRect box(Add(std::min(from.x, to.x), -reach), Add(std::min(from.y, to.y), -reach), Add(std::max(from.x, to.x), reach + 1),
                    Add(std::max(from.y, to.y), reach + 1));
    const ThickLine line(from, to, stroke.width);
    ForClips(box, [&](const CRect& clip) {
        for (int y = clip.top; y < clip.bottom; ++y) {
            const Span span = line.Row(y);
            const int left = int(std::max<int64_t>(span.left, clip.left)), right = int(std::min<int64_t>(span.right, clip.right));
            if (left < right) loops::Fill(*m_image, {left, y, right, y + 1}, stroke.ink);
        }
    });
}

void PixelCanvas::Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) {
    const Filler fill(*m_image, brush, rop2, ToImage(brushOrigin));
    if (!fill.IsNothing()) ForClips(ToImage(rect), fill);
}

void PixelCanvas::Points(std::span<const int> columns, std::span<const int> rows, COLORREF color) {
    if (columns.empty() || rows.empty()) return;
    const auto [left, right] = std::ranges::minmax(columns);
    const auto [top, bottom] = std::ranges::minmax(rows);
    const uint32_t pixel = ToPixel(color);
    std::vector<int> visible;
    ForClips(ToImage({left, top, Add(right, 1), Add(bottom, 1)}), [&](const CRect& clip) {
        visible.clear();
        for (const int column : columns)
            if (const int x = Add(column, m_origin.x); x >= clip.left && x < clip.right) visible.push_back(x);
        for (const int row : rows) {
            const int y = Add(row, m_origin.y);
            if (y < clip.top || y >= clip.bottom) continue;
            uint32_t* const pixels = m_image->Row(y);
            for (const int x : visible) pixels[x] = pixel;
        }
    });
}

void PixelCanvas::Polygon(std::span<const CPoint> given, const CBrush& brush, int rop2, CPoint brushOrigin) {
    const Filler fill(*m_image, brush, rop2, ToImage(brushOrigin));
    if (fill.IsNothing() || given.size() < 3) return;
    std::vector<CPoint> points(given.begin(), given.end());
    CRect box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (CPoint& p : points) {
        p = ToImage(p);
        box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x), std::max(box.bottom, p.y)};
    }
    ForClips(box,
             [&](const CRect& clip) { PolygonRows(points, clip.top, clip.bottom, [&](int y, Span span) { fill.Row(clip, y, span); }); });
}

void PixelCanvas::Ellipse(const CRect& given, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) {
    const CRect box = ToImage(given);
    const Filler fill(*m_image, brush, rop2, ToImage(brushOrigin));
    const int out = stroke.width > 1 ? stroke.width / 2 : 0, in = stroke.width - out;
    const CRect outer(Add(box.left, -out), Add(box.top, -out), Add(box.right, out), Add(box.bottom, out));
    const CRect inner(Add(box.left, in), Add(box.top, in), Add(box.right, -in), Add(box.bottom, -in));
    ForClips(outer, [&](const CRect& clip) {
        for (int y = clip.top; y < clip.bottom; ++y) {
            const Span whole = EllipseRow(outer, y);
            Span inside = whole;
            if (stroke.width == 1) { // what touches the outside is the edge
                const Span above = EllipseRow(outer, int64_t(y) - 1), below = EllipseRow(outer, int64_t(y) + 1);
                inside = {std::max({whole.left + 1, above.left, below.left}), std::min({whole.right - 1, above.right, below.right})};
                if (above.left >= above.right || below.left >= below.right) inside = {whole.right, whole.right};
            } else if (stroke.width > 1)
                inside = EllipseRow(inner, y);
            if (inside.left >= inside.right) inside = {whole.right, whole.right};
            for (const Span edge : {Span{whole.left, inside.left}, Span{inside.right, whole.right}}) {
                const int left = int(std::max<int64_t>(edge.left, clip.left)), right = int(std::min<int64_t>(edge.right, clip.right));
                if (left < right) loops::Fill(*m_image, {left, y, right, y + 1}, stroke.ink);
            }
            if (!fill.IsNothing()) fill.Row(clip, y, inside);
        }
    });
}

void PixelCanvas::Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) {
    at = ToImage(at);
    const uint32_t ink = ToPixel(color);
    const int reach = face.metrics.tmHeight; // letters may lean out of their cells
    const CRect box(Add(at.x, -reach), Add(at.y, -face.metrics.tmAscent - reach), INT32_MAX, Add(at.y, face.metrics.tmDescent + reach));
    const int64_t end = at.x + (advances ? std::accumulate(advances, advances + text.size(), int64_t{0}) : face.Width(text));
    const CRect drawn(box.left, box.top, int32_t(std::min<int64_t>(end + reach, INT32_MAX)), box.bottom);
    ForClips(drawn, [&](const CRect& clip) {
        int64_t x = at.x;
        for (size_t i = 0; i < text.size() && x < clip.right + reach;) {
            const std::string_view first = FontFace::First(text.substr(i));
            const int advance = advances ? advances[i] : face.Advance(first);
            i += first.size();
            if (x + advance + reach > clip.left) {
                const FontFace::Glyph& glyph = face.At(first);
                if (glyph.width)
                    loops::Blend(*m_image, clip, {int32_t(x) + glyph.left, at.y - glyph.top}, glyph.mask.data(), glyph.width, glyph.height,
                                 ink);
            }
            x += advance;
        }
        const auto rule = [&](int y) {
            const CRect line = Common({at.x, y, int32_t(std::min<int64_t>(end, INT32_MAX)), y + 1}, clip);
            if (!line.IsRectEmpty()) loops::Fill(*m_image, line, {0, ink});
        };
        if (face.underline) rule(face.UnderlineRow(at.y));
        if (face.strikeOut) rule(face.StrikeOutRow(at.y));
    });
}

void PixelCanvas::RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) {
    centre = ToImage(centre);
    const int half = int(std::min<int64_t>(face.Width(text), 100000)) / 2 + face.metrics.tmHeight;
    const CRect box(Add(centre.x, -half), Add(centre.y, -half), Add(centre.x, half), Add(centre.y, half));
    QImage canvas = m_image->Canvas();
    canvas.setDevicePixelRatio(1);
    ForClips(box, [&](const CRect& clip) {
        QPainter painter(&canvas);
        painter.setClipRect(clip.left, clip.top, clip.Width(), clip.Height());
        painter.translate(centre.x, centre.y);
        painter.rotate(-degrees);
        painter.setFont(face.font);
        painter.setPen(QColor(QRgb(ToPixel(color))));
        painter.drawText(-int(face.Width(text)) / 2, (face.metrics.tmAscent - face.metrics.tmDescent) / 2, ToQt(text));
    });
}

void PixelCanvas::Image(const CRect& given, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut, const CBrush& brush,
                        CPoint brushOrigin) {
    const CRect target = ToImage(given);
    const bool plain = leaveOut == kNoColor, same = target.Size() == source.Size();
    const bool usesBrush = rop == PATCOPY || rop == PATINVERT;
    if (usesBrush) return Fill(given, brush, rop == PATCOPY ? R2_COPYPEN : R2_XORPEN, brushOrigin);
    const int64_t width = int64_t(target.right) - target.left, height = int64_t(target.bottom) - target.top;
    const int64_t fromWidth = int64_t(source.right) - source.left, fromHeight = int64_t(source.bottom) - source.top;
    if (!width || !height) return;
    CRect box = target;
    box.NormalizeRect(); // negative sizes mirror the picture
    if (same) {          // only what the source has
        const CRect has(int32_t(std::clamp<int64_t>(int64_t(target.left) - source.left, INT32_MIN, INT32_MAX)),
                        int32_t(std::clamp<int64_t>(int64_t(target.top) - source.top, INT32_MIN, INT32_MAX)),
                        int32_t(std::clamp<int64_t>(int64_t(target.left) - source.left + image.width, INT32_MIN, INT32_MAX)),
                        int32_t(std::clamp<int64_t>(int64_t(target.top) - source.top + image.height, INT32_MIN, INT32_MAX)));
        box = Common(box, has);
    }
    const uint32_t hole = ToPixel(leaveOut);
    std::vector<uint32_t> row;
    ForClips(box, [&](const CRect& clip) {
        const int count = clip.Width();
        row.resize(size_t(count));
        const bool upward = &image == m_image.get() && target.top > source.top; // onto itself
        for (int i = 0; i < clip.Height(); ++i) {
            const int y = upward ? clip.bottom - 1 - i : clip.top + i;
            uint32_t* to = m_image->Row(y) + clip.left;
            if (same && plain) {
                loops::CopyRow(rop, to,
                               image.Row(int(int64_t(y) - target.top + source.top)) + (int64_t(clip.left) - target.left + source.left),
                               count);
                continue;
            }
            const int64_t sy = source.top + (2 * (int64_t(y) - target.top) + 1) * fromHeight / (2 * height);
            if (sy < 0 || sy >= image.height) continue;
            const uint32_t* from = image.Row(int(sy));
            for (int x = 0; x < count; ++x) {
                const int64_t sx = source.left + (2 * (int64_t(clip.left) + x - target.left) + 1) * fromWidth / (2 * width);
                const bool outside = sx < 0 || sx >= image.width;
                const uint32_t pixel = outside ? 0 : from[sx] | 0xFF000000;
                row[size_t(x)] = outside || (!plain && pixel == hole)
                                     ? to[x]
                                     : (rop == SRCCOPY ? pixel : loops::Raster(rop, pixel, 0, to[x]) | 0xFF000000);
            }
            std::copy(row.begin(), row.end(), to);
        }
    });
}
