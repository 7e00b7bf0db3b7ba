#include "platform/ui/drawing/ReadableCanvas.h"

#include "platform/ui/drawing/FontFace.h"

static bool s_areTextsKept = false;

void ReadableCanvas::KeepTexts() { s_areTextsKept = true; }
bool ReadableCanvas::AreTextsKept() { return s_areTextsKept; }

static std::vector<PixelImage::ShownText>* s_painted = nullptr;

std::vector<PixelImage::ShownText> ReadableCanvas::TextsPaintedBy(const std::function<void()>& paint) {
    std::vector<PixelImage::ShownText> texts;
    s_painted = &texts;
    paint();
    s_painted = nullptr;
    return texts;
}

void ReadableCanvas::PaintedThrough(const PixelImage& image, CPoint at) {
    if (!s_painted) return;
    for (PixelImage::ShownText shown : image.texts) {
        shown.place.OffsetRect(at);
        s_painted->push_back(std::move(shown));
    }
}

ReadableCanvas::ReadableCanvas(std::unique_ptr<Canvas> canvas, std::shared_ptr<PixelImage> image, CPoint origin)
    : m_canvas(std::move(canvas)), m_image(std::move(image)), m_origin(origin), m_clip(m_canvas->ClipRects()) {}

void ReadableCanvas::SetClip(const CRgn* region) {
    m_canvas->SetClip(region);
    m_clip = m_canvas->ClipRects();
}

static int64_t Area(const CRect& r) { return int64_t(r.Width()) * r.Height(); }

int64_t ReadableCanvas::ShownOf(const CRect& box) const {
    int64_t area = 0;
    for (const CRect& clip : m_clip)
        if (CRect both; both.IntersectRect(clip, box)) area += Area(both);
    return area;
}

// A text is gone once its middle has been painted over. Grid lines and the like are too narrow for that.
void ReadableCanvas::Cover(const CRect& box) {
    constexpr int kReach = 2;
    std::erase_if(m_image->texts, [&](const PixelImage::ShownText& shown) {
        CRect middle(shown.place.CenterPoint() - m_origin, CSize{});
        middle.InflateRect(kReach, kReach);
        CRect painted;
        painted.IntersectRect(middle, box);
        return painted == middle && ShownOf(middle) == Area(middle);
    });
}

void ReadableCanvas::Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) {
    m_canvas->Fill(rect, brush, rop2, brushOrigin);
    if (rop2 == R2_COPYPEN && brush.GetKind() != CBrush::Hollow) Cover(rect);
}

void ReadableCanvas::Polygon(std::span<const CPoint> points, const CBrush& brush, int rop2, CPoint brushOrigin) {
    m_canvas->Polygon(points, brush, rop2, brushOrigin);
}

void ReadableCanvas::Ellipse(const CRect& box, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) {
    m_canvas->Ellipse(box, stroke, brush, rop2, brushOrigin);
}

void ReadableCanvas::Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) {
    m_canvas->Text(at, text, face, color, advances);
    const auto width = int32_t(std::min<int64_t>(face.Width(text), INT16_MAX));
    CRect place(CPoint{at.x, at.y - face.metrics.tmAscent}, CSize{width, face.metrics.tmHeight});
    if (place.IsRectEmpty() || 2 * ShownOf(place) < Area(place)) return;
    place.OffsetRect(m_origin.x, m_origin.y);
    std::erase_if(m_image->texts, [&](const PixelImage::ShownText& shown) { return shown.place.TopLeft() == place.TopLeft(); });
    m_image->texts.push_back({place, std::string(text)});
}

void ReadableCanvas::RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) {
    m_canvas->RotatedText(centre, text, face, color, degrees);
}

void ReadableCanvas::Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut,
                           const CBrush& brush, CPoint brushOrigin) {
    m_canvas->Image(target, image, source, rop, leaveOut, brush, brushOrigin);
    if (rop == SRCCOPY && leaveOut == kNoColor) Cover(target);
}
