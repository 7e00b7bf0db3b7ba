// Pens, brushes, fonts, bitmaps and regions. They are plain values: a drawing context keeps what was selected into it, also when the
// object is gone or has changed since.
#pragma once
#include "platform/core/include/Geometry.h"

#include <memory>
#include <string>
#include <vector>

enum PenKind { PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_DASHDOT = 3, PS_DASHDOTDOT = 4, PS_NULL = 5 };

// Dashes hold only at width 0 or 1; wider pens are solid.
class CPen {
public:
    CPen() = default;
    CPen(int style, int width, COLORREF color) : m_style(style), m_width(width), m_color(color) {}
    int Style() const { return m_style; }
    int Width() const { return m_width; }
    COLORREF Color() const { return m_color; }

private:
    int m_style = PS_SOLID, m_width = 0;
    COLORREF m_color = 0;
};

class CBitmap;
struct PixelImage;

// A colour, or a bitmap that repeats from the window's corner whatever the clip.
class CBrush {
public:
    enum Kind { Solid, Hollow, Pattern };
    CBrush() = default;
    explicit CBrush(COLORREF color) : m_color(color) {}
    explicit CBrush(const CBitmap& pattern);
    bool CreatePatternBrush(const CBitmap& pattern);
    Kind GetKind() const { return m_kind; }
    COLORREF Color() const { return m_color; }
    const std::shared_ptr<PixelImage>& Image() const { return m_image; }

private:
    friend CBrush* StockBrush(int);
    Kind m_kind = Solid;
    COLORREF m_color = 0xFFFFFF;
    std::shared_ptr<PixelImage> m_image;
};

struct TEXTMETRIC {
    int32_t tmHeight = 0, tmAscent = 0, tmDescent = 0, tmInternalLeading = 0, tmExternalLeading = 0, tmAveCharWidth = 0, tmMaxCharWidth = 0,
            tmWeight = 400;
};

struct FontFace;
class CFont {
public:
    CFont() = default;
    explicit CFont(const LOGFONT& description) { CreateFontIndirect(description); }
    bool CreateFontIndirect(const LOGFONT& description);
    bool CreatePointFont(int tenthsOfPoint, const std::string& face);
    bool GetLogFont(LOGFONT& out) const; // exactly what went in
    bool IsValid() const { return m_face != nullptr; }
    const std::shared_ptr<const FontFace>& Face() const { return m_face; } // for the layer itself

private:
    std::shared_ptr<const FontFace> m_face;
};

// Pixels in memory. Copies share them.
class CBitmap {
public:
    CBitmap() = default;
    bool CreateCompatibleBitmap(int width, int height);
    bool CreateBitmap(int width, int height, int bitsPerPixel, const void* rowsOf16Bits); // top down, for monochrome patterns
    bool LoadFile(const std::string& path);                                               // png, jpeg, bmp, gif
    bool IsValid() const { return m_image != nullptr; }
    CSize Size() const;
    bool HasAlpha() const;
    const std::shared_ptr<PixelImage>& Image() const { return m_image; } // for the layer itself
    void SetImage(std::shared_ptr<PixelImage> image) { m_image = std::move(image); }

private:
    std::shared_ptr<PixelImage> m_image;
};

class CRgn {
public:
    CRgn() = default;
    explicit CRgn(const CRect& rect) { SetRectRgn(rect); }
    void SetRectRgn(const CRect& rect);
    enum Mode { And = 1, Or = 2, Xor = 3, Diff = 4, Copy = 5 };
    int CombineRgn(const CRgn& a, const CRgn& b, int mode);     // 1 nothing, 2 one rectangle, 3 more
    const std::vector<CRect>& Rects() const { return m_rects; } // disjoint, from top to bottom, then left to right

private:
    std::vector<CRect> m_rects;
};

// clang-format off
enum StockObject {
    WHITE_BRUSH = 0, LTGRAY_BRUSH = 1, GRAY_BRUSH = 2, DKGRAY_BRUSH = 3, BLACK_BRUSH = 4, NULL_BRUSH = 5, WHITE_PEN = 6, BLACK_PEN = 7,
    NULL_PEN = 8, SYSTEM_FONT = 13, DEFAULT_GUI_FONT = 17
};
// clang-format on
CPen* StockPen(int which);
CBrush* StockBrush(int which);
CFont* StockFont(int which = DEFAULT_GUI_FONT);
CFont* GetCaptionFont();
CFont* GetStatusFont();
COLORREF DefaultPaletteColor(int index); // 0 to 19, the colours offered wherever a user picks one
