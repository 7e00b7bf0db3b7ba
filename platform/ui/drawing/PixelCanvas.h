// Draws on pixels in memory: surfaces and bitmaps.
#pragma once
#include "platform/ui/drawing/Canvas.h"

class PixelCanvas final : public Canvas {
public:
    // `origin`: where device unit (0, 0) lies in the image; `allowed`: what may be drawn on, in pixels of the image.
    PixelCanvas(std::shared_ptr<PixelImage> image, CPoint origin, std::vector<CRect> allowed);

    CRect Bounds() const override;
    void SetClip(const CRgn* region) override;
    void ClipTo(const std::vector<CRect>& rects);
    std::vector<CRect> ClipRects() const override;
    void Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) override;
    void Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Points(std::span<const int> columns, std::span<const int> rows, COLORREF color) override;
    void Polygon(std::span<const CPoint> points, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Ellipse(const CRect& box, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) override;
    void RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) override;
    void Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut, const CBrush& brush,
               CPoint brushOrigin) override;
    PixelImage* Pixels(CPoint& origin) override {
        origin = m_origin;
        return m_image.get();
    }

private:
    class Filler;                                            // fills rows and rectangles by a brush
    template <class F> void ForClips(const CRect& box, F f); // box and clips in pixels of the image
    CPoint ToImage(CPoint p) const;
    CRect ToImage(const CRect& r) const;

    std::shared_ptr<PixelImage> m_image;
    CPoint m_origin;
    std::vector<CRect> m_allowed, m_clip;
};
