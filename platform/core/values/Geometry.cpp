// Sums saturate: coordinates of far-away points reach both ends of their range.
#include "platform/core/include/Geometry.h"

#include <algorithm>
#include <cstdlib>

static int32_t Sum(int64_t a, int64_t b) { return int32_t(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX)); }

bool CPoint::IsNear(CPoint p, CSize most) const { return std::abs(int64_t(x) - p.x) <= most.cx && std::abs(int64_t(y) - p.y) <= most.cy; }

CPoint CRect::CenterPoint() const { return {int32_t((int64_t(left) + right) / 2), int32_t((int64_t(top) + bottom) / 2)}; }

void CRect::NormalizeRect() {
    if (left > right) std::swap(left, right);
    if (top > bottom) std::swap(top, bottom);
}

void CRect::InflateRect(int32_t dx, int32_t dy) { InflateRect(dx, dy, dx, dy); }

void CRect::InflateRect(int32_t l, int32_t t, int32_t r, int32_t b) {
    *this = CRect(Sum(left, -int64_t(l)), Sum(top, -int64_t(t)), Sum(right, r), Sum(bottom, b));
}

void CRect::OffsetRect(int32_t dx, int32_t dy) { *this = CRect(Sum(left, dx), Sum(top, dy), Sum(right, dx), Sum(bottom, dy)); }

bool CRect::IntersectRect(const CRect& a, const CRect& b) {
    const CRect common(std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom));
    const bool any = !a.IsRectEmpty() && !b.IsRectEmpty() && !common.IsRectEmpty();
    *this = any ? common : CRect();
    return any;
}

bool CRect::UnionRect(const CRect& a, const CRect& b) {
    const CRect all(std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom));
    *this = a.IsRectEmpty() ? (b.IsRectEmpty() ? CRect() : b) : b.IsRectEmpty() ? a : all;
    return !IsRectEmpty();
}
