// Where a drawing context draws. Coordinates are device units: 1/96 inch from the corner of the client area, or dots of a printer.
#pragma once
#include "platform/ui/drawing/PixelImage.h"
#include "platform/ui/drawing/Shapes.h"
#include "platform/ui/include/DC.h"

#include <span>

struct FontFace;

// A raster mode with one colour: the new pixel is (old & keep) ^ flip.
struct Ink {
    uint32_t keep = 0, flip = 0xFF000000;
    bool IsPlain() const { return !keep; }
};
Ink MakeInk(int rop2, COLORREF color);

// A pen as it draws now.
struct Stroke {
    int width = 1; // 0: no pen at all
    Ink ink, gaps;
    std::span<const uint8_t> dashes; // on, off, on ...; none: solid
    COLORREF color = 0;
    int style = PS_SOLID;
};

class Canvas {
public:
    virtual ~Canvas() = default;
    virtual CRect Bounds() const = 0;             // everything that can be drawn on
    virtual void SetClip(const CRgn* region) = 0; // on top of what the canvas itself leaves out
    virtual std::vector<CRect> ClipRects() const = 0;

    // `phase` counts the pixels drawn so far, so that dashes go on along a curve.
    virtual void Line(CPoint from, CPoint to, const Stroke& stroke, uint32_t& phase) = 0;
    virtual void Arc(const CRect& box, CPoint start, CPoint end, const Stroke& stroke) { // see ArcPoints()
        const std::vector<CPoint> points = ArcPoints(box, start, end);
        uint32_t phase = 0;
        if (points.size() == 1) Line(points[0], points[0], stroke, phase);
        for (size_t i = 1; i < points.size(); ++i) Line(points[i - 1], points[i], stroke, phase);
    }
    virtual void Fill(const CRect& rect, const CBrush& brush, int rop2, CPoint brushOrigin) = 0;
    virtual void Points(std::span<const int> columns, std::span<const int> rows, COLORREF color) { // one unit at each crossing
        const CBrush brush(color);
        for (const int x : columns)
            for (const int y : rows) Fill({x, y, x + 1, y + 1}, brush, R2_COPYPEN, {});
    }
    virtual void Polygon(std::span<const CPoint> points, const CBrush& brush, int rop2, CPoint brushOrigin) = 0;
    virtual void Ellipse(const CRect& box, const Stroke& stroke, const CBrush& brush, int rop2, CPoint brushOrigin) = 0;
    // Left edge and baseline.
    virtual void Text(CPoint at, std::string_view text, const FontFace& face, COLORREF color, const int* advances) = 0;
    virtual void RotatedText(CPoint centre, std::string_view text, const FontFace& face, COLORREF color, int degrees) = 0;
    // `source` counts in the pixels of `image`.
    virtual void Image(const CRect& target, const PixelImage& image, const CRect& source, DWORD rop, COLORREF leaveOut, const CBrush& brush,
                       CPoint brushOrigin) = 0;
    virtual PixelImage* Pixels(CPoint& origin) {
        origin = {};
        return nullptr;
    } // null where nothing can be read back
};
