#include "ravolt/panes/LineDrag.h"

#include "platform/ui/include/WndTypes.h"

#include <algorithm>
#include <cmath>

// What the mouse holds stays in view, wherever the mouse goes.
static CPoint Within(const CRect& pane, CPoint point) {
    return {std::max(pane.left, std::min(point.x, pane.right - 1)), std::max(pane.top, std::min(point.y, pane.bottom - 1))};
}

// Prices are rounded down, which at the lower edge would take the handle out of reach.
static std::optional<CCharPoint> AnchorInView(const ChartAxes& axes, CPoint point) {
    for (;; --point.y) {
        const std::optional<CCharPoint> anchor = axes.AnchorAt(point);
        if (!anchor || axes.Y(anchor->pr) < axes.Rect().bottom || point.y <= axes.Rect().top) return anchor;
    }
}

// Level, upright or at 45 degrees to the other point, whichever is nearest.
static std::optional<CCharPoint> Straightened(const ChartAxes& axes, CCharPoint moving, const CCharPoint& fixed) {
    constexpr double kSteep = 1.732, kFlat = 0.577; // 60 and 30 degrees
    const Place from = axes.PlaceOf(fixed), to = axes.PlaceOf(moving);
    const double dx = to.x - from.x, dy = std::round(to.y) - std::round(from.y);
    if (std::abs(dy) > kSteep * std::abs(dx)) return CCharPoint{fixed.tm, moving.pr, fixed.rank};
    if (std::abs(dy) <= kFlat * std::abs(dx)) return CCharPoint{moving.tm, fixed.pr, moving.rank};
    if (std::abs(dx) == std::abs(dy)) return moving;
    const double side = std::trunc((std::abs(dx) + std::abs(dy)) / 2);
    return axes.AnchorAt(ToPixel({from.x + std::copysign(side, dx), from.y + std::copysign(side, dy)}));
}

LineDrag::LineDrag(Kind kind, CLine& line, const ChartAxes& axes, CPoint start)
    : m_kind(kind), m_line(line), m_point(kind == kPlacing    ? 1
                                          : kind == kDragging ? line.Layout(axes).PointAt(start)
                                                              : kWhole) {
    Restart(start);
    // A long note may stand to the left of its bar.
    const int aside = line.GetNote() ? ToPixel(axes.PlaceOf(line.GetPoint(0))).x - line.Layout(axes).Area().left : 0;
    if (!axes.MoveToBar(m_grabbed, axes.BarAt(start.x + aside))) m_grabbed = line.GetPoint(0);
}

void LineDrag::Restart(CPoint point) {
    m_before = m_line.Pieces();
    m_tracker.Begin(point);
}

bool LineDrag::MovePoint(const ChartAxes& axes, CPoint point, UINT flags) {
    std::optional<CCharPoint> anchor = AnchorInView(axes, point);
    if (anchor && m_line.Traits().straight && (flags & MK_SHIFT)) anchor = Straightened(axes, *anchor, m_line.GetPoint(1 - m_point));
    if (!anchor) return false;
    m_line.SetPoint(m_point, *anchor);
    if (m_kind == kPlacing && m_point + 1 < m_line.Traits().points) m_line.SetPoint(m_point + 1, *anchor);
    return m_line.Derive(axes);
}

void LineDrag::Drag(const ChartAxes& axes, CPoint point, UINT flags) {
    if (!m_tracker.HasMoved(point)) return;
    point = Within(axes.Rect(), point);
    std::vector<CChartLine> last = std::exchange(m_line.EditPieces(), m_before);
    const int fromY = Within(axes.Rect(), m_tracker.m_ptStart).y;
    const auto movedPrice = [&](double price) { return axes.MovedPrice(price, fromY, point.y); };
    const bool moved =
        m_point == kWhole ? m_line.MoveAll(axes, axes.BarAt(point.x) - axes.BarOf(m_grabbed), movedPrice) : MovePoint(axes, point, flags);
    if (!moved) m_line.EditPieces() = std::move(last);
    if (m_kind == kPlacing && m_line.Traits().points == 3 && m_step == 0 && m_line.HasLength(axes, 0)) m_step = 1;
}

// A double click would leave a dot in which nobody sees a drawing. Rays and extended lines are level then.
static bool IsSeenWithoutLength(const CLine& line) {
    const CChartLine& first = line.Pieces()[0];
    return line.Traits().length != LineTraits::kTimes && (first.anchor1 != first.anchor2 || first.kind != CChartLine::kSegment);
}

// The release of a click leaves the point with the mouse, that of a drag fixes it.
bool LineDrag::FixPoint(const ChartAxes& axes, CPoint point, bool released) {
    const bool hasLength = m_line.HasLength(axes, m_point - 1);
    if (released && !(hasLength && m_tracker.HasMoved(point))) return false;
    if (m_point + 1 == m_line.Traits().points) return hasLength || IsSeenWithoutLength(m_line);
    if (hasLength) {
        m_point = m_step = 2;
    } else { // too short to be meant: the drawing begins here
        m_line.SetPoint(0, CCharPoint(m_line.GetPoint(1)));
        m_line.Derive(axes);
    }
    Restart(point);
    return false;
}

bool LineDrag::OnButton(const ChartAxes& axes, CPoint point, UINT flags, bool released) {
    Drag(axes, point, flags);
    const bool done = m_kind == kPlacing ? FixPoint(axes, point, released) : m_kind == kDragging || released;
    if (done && m_point != kWhole && HasChanged()) m_line.EndDrag();
    return done;
}
