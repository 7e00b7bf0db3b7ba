// Which pixels belong to a figure, row by row. The figures are drawn from these rows, and tested for hits by them.
#pragma once
#include "platform/core/include/Geometry.h"

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <vector>

struct Span {
    int64_t left, right; // the right one lies outside
};

// Rows of the ellipse that fills a box: the pixels whose centres lie inside, the middle rows and columns at full width.
Span EllipseRow(const CRect& box, int64_t y);

// A thick line with round ends; without length a disc of that width.
class ThickLine {
public:
    ThickLine(CPoint from, CPoint to, int width);
    Span Row(int64_t y) const;

private:
    struct Place {
        double x, y;
    };
    double m_radius;
    Place m_ends[2];
    std::optional<std::array<Place, 4>> m_corners; // of the straight part; a dot has none
};

// Rows of a polygon, every second crossing inside, between two rows.
void PolygonRows(std::span<const CPoint> points, int top, int bottom, const std::function<void(int y, Span span)>& row);
// Points along the ellipse in a box, counter-clockwise from the radial through `start` to that through `end`; equal points: all around.
std::vector<CPoint> ArcPoints(const CRect& box, CPoint start, CPoint end);
