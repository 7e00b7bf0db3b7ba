// Points, sizes and rectangles of 32-bit pixels, and the stored description of a font, which libraries keep too.
#pragma once
#include "platform/core/include/Types.h"

struct CSize {
    int32_t cx = 0, cy = 0;
    bool operator==(const CSize&) const = default;
};

struct CPoint {
    int32_t x = 0, y = 0;
    void Offset(int32_t dx, int32_t dy) { x += dx, y += dy; }
    bool operator==(const CPoint&) const = default;
    CPoint operator+(CSize s) const { return {x + s.cx, y + s.cy}; }
    CPoint operator+(CPoint p) const { return {x + p.x, y + p.y}; }
    CPoint operator-(CPoint p) const { return {x - p.x, y - p.y}; }
    bool IsNear(CPoint p, CSize most) const; // such as a mouse that a resting hand has moved a little
};

// The right and bottom edges lie outside.
struct CRect {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    CRect() = default;
    CRect(int32_t l, int32_t t, int32_t r, int32_t b) : left(l), top(t), right(r), bottom(b) {}
    CRect(CPoint p, CSize s) : left(p.x), top(p.y), right(p.x + s.cx), bottom(p.y + s.cy) {}

    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    CSize Size() const { return {Width(), Height()}; }
    CPoint TopLeft() const { return {left, top}; }
    CPoint BottomRight() const { return {right, bottom}; }
    CPoint CenterPoint() const;
    bool IsRectEmpty() const { return right <= left || bottom <= top; }
    bool PtInRect(CPoint p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    bool operator==(const CRect&) const = default;

    void SetRectEmpty() { *this = CRect(); }
    void NormalizeRect();
    void InflateRect(int32_t dx, int32_t dy);
    void InflateRect(int32_t l, int32_t t, int32_t r, int32_t b);
    void DeflateRect(int32_t dx, int32_t dy) { InflateRect(-dx, -dy); }
    void DeflateRect(int32_t l, int32_t t, int32_t r, int32_t b) { InflateRect(-l, -t, -r, -b); }
    void OffsetRect(int32_t dx, int32_t dy);
    void OffsetRect(CPoint by) { OffsetRect(by.x, by.y); }
    bool IntersectRect(const CRect& a, const CRect& b); // false and all zero when they have nothing in common
    bool UnionRect(const CRect& a, const CRect& b);     // an empty one does not count
};

// Stored as 60 bytes: five numbers, eight bytes, 32 characters of the face.
struct LOGFONT {
    int32_t lfHeight = 0; // negative: height of the letters; 0 counts as 12
    int32_t lfWidth = 0, lfEscapement = 0, lfOrientation = 0, lfWeight = 400;
    uint8_t lfItalic = 0, lfUnderline = 0, lfStrikeOut = 0, lfCharSet = 0;
    uint8_t lfOutPrecision = 0, lfClipPrecision = 0, lfQuality = 0, lfPitchAndFamily = 0;
    char lfFaceName[32] = {};
    bool operator==(const LOGFONT&) const = default;
};
static_assert(sizeof(LOGFONT) == 60);
