#include "platform/ui/drawing/Shapes.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

Span EllipseRow(const CRect& box, int64_t y) {
    const int64_t width = int64_t(box.right) - box.left, height = int64_t(box.bottom) - box.top;
    if (width <= 0 || height <= 0 || y < box.top || y >= box.bottom) return {0, 0};
    const double v = (2.0 * double(y - box.top) + 1 - double(height)) / double(height);
    double half = double(width) / 2 * std::sqrt(std::max(0.0, 1 - v * v));
    // In the middle, and in columns of the middle, rounding must not cut a pixel off.
    const int64_t fromTop = y - box.top, fromBottom = box.bottom - 1 - y;
    if (std::abs(fromTop - fromBottom) <= 1) half = double(width) / 2;
    int64_t inset = int64_t(std::ceil(double(width) / 2 - half - 0.5));
    inset = std::clamp<int64_t>(inset, 0, (width - 1) / 2);
    return {box.left + inset, box.right - inset};
}

// Pixel centres at whole coordinates; an even pen covers one pixel more towards smaller ones.
ThickLine::ThickLine(CPoint from, CPoint to, int width) : m_radius(width / 2.0) {
    const double shift = width % 2 ? 0 : 0.5;
    const Place a = m_ends[0] = {from.x - shift, from.y - shift}, b = m_ends[1] = {to.x - shift, to.y - shift};
    const double dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
    if (length == 0) return;
    const double nx = -dy / length * m_radius, ny = dx / length * m_radius;
    m_corners = std::to_array<Place>({{a.x + nx, a.y + ny}, {b.x + nx, b.y + ny}, {b.x - nx, b.y - ny}, {a.x - nx, a.y - ny}});
}

Span ThickLine::Row(int64_t y) const {
    const double r = m_radius, at = double(y);
    double left = HUGE_VAL, right = -HUGE_VAL;
    const auto take = [&](double a, double b) { left = std::min(left, a), right = std::max(right, b); };
    for (const Place& end : m_ends) {
        const double d = at - end.y;
        if (std::abs(d) < r) take(end.x - std::sqrt(r * r - d * d), end.x + std::sqrt(r * r - d * d));
    }
    for (size_t i = 0; m_corners && i < m_corners->size(); ++i) {
        const Place &a = (*m_corners)[i], &b = (*m_corners)[(i + 1) % m_corners->size()];
        if (a.y == b.y) {
            if (std::abs(a.y - at) < 1e-9) take(std::min(a.x, b.x), std::max(a.x, b.x));
        } else if (at >= std::min(a.y, b.y) && at <= std::max(a.y, b.y)) {
            const double x = a.x + (at - a.y) / (b.y - a.y) * (b.x - a.x);
            take(x, x);
        }
    }
    if (left > right) return {0, 0};
    return {int64_t(std::ceil(left - 1e-9)), int64_t(std::floor(right + 1e-9)) + 1};
}

void PolygonRows(std::span<const CPoint> points, int top, int bottom, const std::function<void(int, Span)>& row) {
    if (points.size() < 3) return;
    int32_t low = INT32_MAX, high = INT32_MIN;
    for (CPoint p : points) low = std::min(low, p.y), high = std::max(high, p.y);
    std::vector<int64_t> crossings;
    for (int64_t y = std::max(top, low); y < std::min(bottom, high); ++y) {
        crossings.clear();
        for (size_t i = 0; i < points.size(); ++i) {
            CPoint a = points[i], b = points[(i + 1) % points.size()];
            if (a.y == b.y) continue;
            if (a.y > b.y) std::swap(a, b);
            if (y < a.y || y >= b.y) continue;
            const __int128 run = int64_t(b.y) - a.y, x = __int128(int64_t(b.x) - a.x) * (y - a.y);
            __int128 whole = x / run; // rounded up: a pixel counts when its centre is not left of the edge
            if (x % run > 0) ++whole;
            crossings.push_back(a.x + int64_t(whole));
        }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            if (crossings[i] < crossings[i + 1]) row(int(y), {crossings[i], crossings[i + 1]});
    }
}

std::vector<CPoint> ArcPoints(const CRect& box, CPoint start, CPoint end) {
    const double rx = (double(box.right) - box.left - 1) / 2, ry = (double(box.bottom) - box.top - 1) / 2;
    const double cx = box.left + rx, cy = box.top + ry;
    if (rx < 0 || ry < 0) return {};
    const auto angle = [&](CPoint p) { return std::atan2((cy - p.y) * std::max(rx, 0.5), (p.x - cx) * std::max(ry, 0.5)); };
    double from = angle(start), to = start == end ? from + 2 * M_PI : angle(end);
    if (to <= from) to += 2 * M_PI;
    const int steps = std::clamp(int((to - from) * std::sqrt(std::max(rx, ry)) * 2) + 2, 8, 4096);
    std::vector<CPoint> points;
    for (int i = 0; i <= steps; ++i) {
        const double a = from + (to - from) * i / steps;
        const CPoint p{ToCoord(std::floor(cx + rx * std::cos(a) + 0.5)), ToCoord(std::floor(cy - ry * std::sin(a) + 0.5))};
        if (points.empty() || points.back() != p) points.push_back(p);
    }
    return points;
}
