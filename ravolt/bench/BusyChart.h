// The chart of the benchmarks: 2,000 visible bars on a surface of 1920 x 1080.
#pragma once
#include "tests/support/TestChart.h"

struct BusyChart : TestChart {
    explicit BusyChart(int style = kStyleBar, int bars = 2000) : TestChart({2100, 1080}) { // the surface, and what the price scale takes
        m_nChartStyle = style;
        while (m_pHScale->DecreaseSpacing()) {}
        Show(ScriptedRecords::Bars(bars));
        PaintInvalid();
    }
};
