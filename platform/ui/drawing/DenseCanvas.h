// Draws on an image that has several pixels to a unit. Upright figures come out as at one pixel a unit, enlarged; all else is finer.
#pragma once
#include "platform/ui/drawing/PixelCanvas.h"

class DenseCanvas final : public Canvas {
public:
    DenseCanvas(const std::shared_ptr<PixelImage>& image, CPoint origin, const std::vector<CRect>& allowed); // in units

    CRect Bounds() const override;
    void SetClip(const CRgn* region) override;
    std::vector<CRect> ClipRects() const override;
    void Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) override;
    void Arc(const CRect& box, CPoint start, CPoint end, const Stroke& stroke) override;
    void Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Points(std::span<const int> columns, std::span<const int> rows, COLORREF color) override;
    void Polygon(std::span<const CPoint> points, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Ellipse(const CRect& box, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) override;
    void RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) override;
    void Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut, const CBrush& brush,
               CPoint brushOrigin) override;
    PixelImage* Pixels(CPoint& origin) override;

private:
    void ThinLine(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase);
    void SideBySide(CPoint start, CPoint end, const Stroke& stroke, uint32_t& phase); // in pixels
    int WideOffset(int width) const;
    const CBrush& Enlarged(const CBrush& brush);

    const PixelImage& m_image;
    const int m_scale;
    const CPoint m_origin;
    PixelCanvas m_pixels;
    std::shared_ptr<PixelImage> m_pattern; // the last one used, and its enlargement
    CBrush m_enlarged;
};

// The canvas that fits the image's scale. `origin`: where device unit (0, 0) lies; `allowed`: what may be drawn on, both in units.
std::unique_ptr<Canvas> CanvasOn(std::shared_ptr<PixelImage> image, CPoint origin, std::vector<CRect> allowed);
std::unique_ptr<Canvas> CanvasOn(std::shared_ptr<PixelImage> image);
