// Drawing. A context draws on a window's surface, on a bitmap or on a printer; what it draws on a window stays there until it is drawn
// over. Right and bottom edges and the last point of a line are left out; any 32-bit coordinate is legal.
#pragma once
#include "platform/ui/include/GdiObjects.h"

#include <memory>
#include <span>
#include <string_view>

class CIcon;
class CWnd;
struct DrawState;

// clang-format off
enum RasterCode : DWORD {
    SRCCOPY = 0x00CC0020, SRCPAINT = 0x00EE0086, SRCAND = 0x008800C6, SRCINVERT = 0x00660046, NOTSRCCOPY = 0x00330008, PATCOPY = 0x00F00021,
    PATINVERT = 0x005A0049, DSTINVERT = 0x00550009, BLACKNESS = 0x00000042, WHITENESS = 0x00FF0062
};
enum RasterMode { R2_BLACK = 1, R2_NOTXORPEN = 10, R2_MASKPEN = 9, R2_NOT = 6, R2_XORPEN = 7, R2_NOP = 11, R2_COPYPEN = 13, R2_MERGEPEN = 15, R2_WHITE = 16 };
enum BackgroundMode { TRANSPARENT = 1, OPAQUE = 2 };
enum TextAlign : UINT { TA_LEFT = 0, TA_TOP = 0, TA_UPDATECP = 1, TA_RIGHT = 2, TA_CENTER = 6, TA_BOTTOM = 8, TA_BASELINE = 24 };
enum ExtTextFlag : UINT { ETO_OPAQUE = 2, ETO_CLIPPED = 4 };
enum DrawTextFlag : UINT {
    DT_LEFT = 0, DT_TOP = 0, DT_CENTER = 1, DT_RIGHT = 2, DT_VCENTER = 4, DT_BOTTOM = 8, DT_WORDBREAK = 16, DT_SINGLELINE = 32, DT_EXPANDTABS = 64,
    DT_NOCLIP = 256, DT_CALCRECT = 1024, DT_NOPREFIX = 2048, DT_END_ELLIPSIS = 0x8000
};
enum MapMode { MM_TEXT = 1, MM_ISOTROPIC = 7, MM_ANISOTROPIC = 8 };
enum DeviceCap { HORZRES = 8, VERTRES = 10, RASTERCAPS = 38, LOGPIXELSX = 88, LOGPIXELSY = 90, PHYSICALWIDTH = 110, PHYSICALHEIGHT = 111 };
// clang-format on

// Describes rows of 4-byte steps, bottom up unless the height is negative.
struct BITMAPINFO {
    int32_t biWidth = 0, biHeight = 0;
    int32_t biBitCount = 32;      // 1, 4, 8, 16 (5 bits a colour), 24, 32
    std::vector<COLORREF> colors; // for 1, 4 and 8 bits
    size_t RowBytes() const { return size_t((int64_t(biWidth) * biBitCount + 31) / 32 * 4); }
};

class CDC {
public:
    CDC();
    virtual ~CDC();
    CDC(const CDC&) = delete;
    CDC& operator=(const CDC&) = delete;

    bool CreateCompatibleDC(const CDC* like = nullptr); // draws nowhere until a bitmap is selected
    bool IsPrinting() const;
    bool IsFinerThanUnits() const; // then a curve should be drawn as such, as the corners of a polyline would show
    int GetDeviceCaps(int which) const;

    // State. Each setter answers the old value; so does selecting.
    CPen* SelectObject(CPen* pen);
    CBrush* SelectObject(CBrush* brush);
    CFont* SelectObject(CFont* font);
    CBitmap* SelectObject(CBitmap* bitmap);
    int SaveDC(); // everything; answers a number for RestoreDC
    bool RestoreDC(int saved = -1);
    COLORREF SetTextColor(COLORREF color);
    COLORREF GetTextColor() const;
    COLORREF SetBkColor(COLORREF color);
    COLORREF GetBkColor() const;
    int SetBkMode(int mode); // OPAQUE at first: text and the gaps of dashes fill their ground
    UINT SetTextAlign(UINT align);
    int SetROP2(int mode);

    // Figures
    CPoint MoveTo(int x, int y);
    CPoint MoveTo(CPoint p) { return MoveTo(p.x, p.y); }
    void LineTo(int x, int y);
    void LineTo(CPoint p) { LineTo(p.x, p.y); }
    void Polyline(const CPoint* points, int count);
    void Polygon(const CPoint* points, int count);
    void Rectangle(const CRect& rect);
    void Rectangle(int left, int top, int right, int bottom) { Rectangle({left, top, right, bottom}); }
    void RoundRect(const CRect& rect, CPoint corner);
    void Ellipse(const CRect& rect);
    void Ellipse(int left, int top, int right, int bottom) { Ellipse({left, top, right, bottom}); }
    void Arc(const CRect& box, CPoint start, CPoint end); // counter-clockwise between the radials; equal points: the whole ellipse
    void FillRect(const CRect& rect, const CBrush* brush);
    void FillSolidRect(const CRect& rect, COLORREF color); // also sets the background colour
    void FrameRect(const CRect& rect, const CBrush* brush);
    void InvertRect(const CRect& rect);
    void DrawFocusRect(const CRect& rect); // drawn twice it is gone
    void Draw3dRect(const CRect& rect, COLORREF topLeft, COLORREF bottomRight);
    COLORREF SetPixel(int x, int y, COLORREF color); // answers what is there now, kNoColor outside
    COLORREF GetPixel(int x, int y) const;

    // Blocks
    bool PatBlt(int x, int y, int width, int height, DWORD rop);
    bool BitBlt(int x, int y, int width, int height, const CDC* source, int xSource, int ySource, DWORD rop);
    bool StretchBlt(int x, int y, int width, int height, const CDC* source, int xSource, int ySource, int widthSource, int heightSource,
                    DWORD rop);
    bool TransparentBlt(int x, int y, int width, int height, const CDC* source, int xSource, int ySource, int widthSource, int heightSource,
                        COLORREF leaveOut);
    void DrawBitmap(int x, int y, const CBitmap& bitmap); // with its transparency
    void DrawIcon(int x, int y, const CIcon& icon);
    int StretchDIBits(const CRect& target, const CRect& source, const void* bits, const BITMAPINFO& info, DWORD rop = SRCCOPY);
    int GetDIBits(const CBitmap& bitmap, int firstRow, int rows, void* bits,
                  BITMAPINFO& info) const; // null bits: fills width and height only

    // Text. Measuring and drawing agree to the pixel; a tab is one character.
    bool TextOut(int x, int y, std::string_view text);
    bool ExtTextOut(int x, int y, UINT flags, const CRect* rect, std::string_view text, const int* advances = nullptr);
    int DrawText(std::string_view text, CRect& rect, UINT flags); // answers the height
    int DrawText(std::string_view text, const CRect& rect, UINT flags) {
        CRect copy = rect;
        return DrawText(text, copy, flags);
    }
    CSize GetTextExtent(std::string_view text) const;
    bool GetTextMetrics(TEXTMETRIC& out) const;
    void DrawRotatedText(std::string_view text, const CRect& rect, int degrees); // 90 or 270

    // Space. Clip regions are in device units.
    int SetMapMode(int mode);
    CPoint SetWindowOrg(int x, int y);
    CSize SetWindowExt(int cx, int cy);
    CPoint SetViewportOrg(int x, int y);
    CSize SetViewportExt(int cx, int cy);
    void LPtoDP(CPoint* points, int count = 1) const;
    void LPtoDP(CRect& rect) const;
    void DPtoLP(CPoint* points, int count = 1) const;
    void DPtoLP(CRect& rect) const;
    int SelectClipRgn(const CRgn* region); // null: no clip
    int IntersectClipRect(const CRect& rect);
    int ExcludeClipRect(const CRect& rect);
    int GetClipBox(CRect& rect) const; // 1 nothing, 2 one rectangle, 3 more
    bool PtVisible(CPoint point) const;
    bool RectVisible(const CRect& rect) const;

    // Between BeginPath and EndPath figures are gathered, not drawn.
    bool BeginPath();
    bool EndPath();
    bool FlattenPath();
    int GetPath(std::vector<CPoint>& points, std::vector<uint8_t>& kinds) const; // kinds: 6 begins, 2 line, 4 curve, +1 closes

    // Printers; 0 or less means failure
    virtual int StartDoc(const std::string& title);
    virtual int StartPage();
    virtual int EndPage();
    virtual int EndDoc();
    virtual int AbortDoc();

    DrawState* State() const { return m_state.get(); } // for the layer itself

protected:
    std::unique_ptr<DrawState> m_state;
};

// Made in OnPaint: clipped to what was invalidated, which counts as painted from now on.
class CPaintDC : public CDC {
public:
    explicit CPaintDC(CWnd* window);
    ~CPaintDC() override;
    CRect m_rcPaint; // the box around the clip
};
// Draws at once, outside a paint too; the screen follows at the next turn.
class CClientDC : public CDC {
public:
    explicit CClientDC(CWnd* window);
};
// The whole window with its frame.
class CWindowDC : public CDC {
public:
    explicit CWindowDC(CWnd* window);
};

// Selects an object for the length of a block.
template <class T> class CSelect {
public:
    CSelect(CDC& dc, T& object) : m_dc(dc), m_old(dc.SelectObject(&object)) {}
    CSelect(CDC& dc, T* object) : m_dc(dc), m_old(dc.SelectObject(object)) {}
    ~CSelect() { m_dc.SelectObject(m_old); }
    CSelect(const CSelect&) = delete;
    CSelect& operator=(const CSelect&) = delete;

private:
    CDC& m_dc;
    T* m_old;
};
