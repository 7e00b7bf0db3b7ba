#include "ravolt/drawing/Sketch.h"

#include <algorithm>
#include <cmath>

BarIndex WholeBars(double bars) {
    constexpr double kBeyondEveryCalendar = 1e12;
    return std::isnan(bars) ? 0 : BarIndex(std::clamp(bars, -kBeyondEveryCalendar, kBeyondEveryCalendar));
}

Sketch::Sketch(CLine& line, const ChartAxes* axes) : m_pieces(line.EditPieces()), m_axes(axes) {
    Spot* const spots[] = {&a, &b, &c};
    for (int i = 0; i < line.Traits().points; ++i) {
        const CCharPoint& point = line.GetPoint(i);
        *spots[i] = {axes ? axes->BarOf(point) : 0, point.pr, point};
    }
    const bool reversed = b.exact && b.exact->IsBefore(*a.exact);
    earlier = reversed ? b : a;
    later = reversed ? a : b;
}

void Sketch::Set(CCharPoint& anchor, const Spot& spot) const {
    if (spot.exact)
        anchor = *spot.exact;
    else if (m_axes && !m_axes->MoveToBar(anchor, spot.bar))
        anchor = {};
    anchor.pr = spot.price;
    if (!std::isfinite(anchor.pr)) anchor = {};
}

void Sketch::Set(int index, const Spot& from, const Spot& to) {
    Set(m_pieces[size_t(index)].anchor1, from);
    Set(m_pieces[size_t(index)].anchor2, to);
}
