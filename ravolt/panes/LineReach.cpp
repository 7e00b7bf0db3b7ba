#include "ravolt/panes/LineReach.h"

void LineReach::AddRegion(const Region& region) {
    m_ends.bars.Add(region.bars);
    m_ends.heights.Add(region.heights);
}

void LineReach::AddRun(Span bars, double bar, double height, double slope) {
    if (m_run.IsEmpty()) m_origin = bar;
    m_run.Add(bars);
    m_slopes.Add(Span::At(slope));
    m_heightsAtOrigin.Add(Span::At(height + slope * (m_origin - bar)));
}

void LineReach::AddPiece(const CChartLine& piece, double bar1, double bar2) {
    const double height1 = HeightOf(piece.anchor1.pr, m_log), height2 = HeightOf(piece.anchor2.pr, m_log);
    const bool endless = piece.kind == CChartLine::kRay || piece.kind == CChartLine::kExtended;
    const bool upright = (endless && bar1 == bar2) || (piece.kind == CChartLine::kTimeLine && !piece.Has(CChartLine::kShort));
    AddRegion({Span::Between(bar1, bar2), upright ? Span::All() : Span::Between(height1, height2)});
    if (piece.IsLevel()) {
        for (const double height : {height1, height2}) AddRun(bar2 < bar1 ? Span::All() : Span::From(bar1), bar1, height, 0);
    } else if (endless) {
        const Span bars = piece.kind == CChartLine::kExtended ? Span::All() : bar2 < bar1 ? Span::UpTo(bar1) : Span::From(bar1);
        AddRun(bars, bar1, height1, bar1 == bar2 ? 0 : (height2 - height1) / (bar2 - bar1));
    }
}

bool LineReach::RunsPast(const Region& view) const {
    const double left = view.bars.low - m_origin, right = view.bars.high - m_origin;
    Span rise = Span::Between(left * m_slopes.low, right * m_slopes.low);
    rise.Add(Span::Between(left * m_slopes.high, right * m_slopes.high));
    return view.heights.Misses({m_heightsAtOrigin.low + rise.low, m_heightsAtOrigin.high + rise.high});
}
