// Notes which texts stand on an image while others draw on it, so that a program can be read from outside as a person reads it.
// Only a program that is driven keeps them.
#pragma once
#include "platform/ui/drawing/Canvas.h"

class ReadableCanvas final : public Canvas {
public:
    static void KeepTexts(); // from now on, of all windows
    static bool AreTextsKept();
    // What the lists of controls draw themselves: `paint` makes them do it, and gets the texts with their places on the painter's device.
    static std::vector<PixelImage::ShownText> TextsPaintedBy(const std::function<void()>& paint);
    static void PaintedThrough(const PixelImage& image, CPoint at);

    ReadableCanvas(std::unique_ptr<Canvas> canvas, std::shared_ptr<PixelImage> image, CPoint origin);

    CRect Bounds() const override { return m_canvas->Bounds(); }
    void SetClip(const CRgn* region) override;
    std::vector<CRect> ClipRects() const override { return m_clip; }
    void Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) override { m_canvas->Line(from, to, stroke, phase); }
    void Arc(const CRect& box, CPoint start, CPoint end, const Stroke& stroke) override { m_canvas->Arc(box, start, end, stroke); }
    void Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Points(std::span<const int> columns, std::span<const int> rows, COLORREF color) override {
        m_canvas->Points(columns, rows, color);
    }
    void Polygon(std::span<const CPoint> points, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Ellipse(const CRect& box, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) override;
    void Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) override;
    void RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) override;
    void Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut, const CBrush& brush,
               CPoint brushOrigin) override;
    PixelImage* Pixels(CPoint& origin) override { return m_canvas->Pixels(origin); }

private:
    int64_t ShownOf(const CRect& box) const; // area within the clip
    void Cover(const CRect& box);

    std::unique_ptr<Canvas> m_canvas;
    std::shared_ptr<PixelImage> m_image;
    CPoint m_origin;
    std::vector<CRect> m_clip;
};
