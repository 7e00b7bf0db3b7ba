// Where a drawing can show at all, in bars and heights. It outlasts scrolling and zooming, so that those out of view cost a few comparisons
// and no layout. It may claim too much, never too little.
#pragma once
#include "ravolt/panes/ChartLine.h"
#include "ravolt/panes/Region.h"

class LineReach {
public:
    explicit LineReach(bool log = false) : m_log(log) {}
    void AddRegion(const Region& region);
    void AddPiece(const CChartLine& piece, double bar1, double bar2); // whose prices the scale can show

    bool IsLog() const { return m_log; }
    bool Misses(const Region& view) const { return m_ends.Misses(view) && (m_run.Misses(view.bars) || RunsPast(view)); }

private:
    using Span = Region::Span;
    void AddRun(Span bars, double bar, double height, double slope);
    bool RunsPast(const Region& view) const;

    bool m_log;
    Region m_ends; // holds all that ends
    // Rays and levels run over these bars, within a fan that opens at the origin's bar.
    Span m_run, m_heightsAtOrigin, m_slopes;
    double m_origin = 0;
};
