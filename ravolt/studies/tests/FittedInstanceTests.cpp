#include "ravolt/studies/FittedInstance.h"

#include <gtest/gtest.h>

TEST(FitSeries, EachMethodAndItsFlatCases) {
    using enum Fit;
    const VisibleSeries prices{{90, 110}, 50};
    const struct {
        Fit fit;
        VisibleSeries series;
        double scale, offset;
    } cases[] = {
        {kAlignLeftmost, {{1, 30}, 25}, 2, 0},
        {kAlignLeftmost, {{0, 3}, 0}, 1, 0},
        {kShiftToMiddle, {{1, 3}, 1}, 1, 98},
        {kUnchanged, {{1, 3}, 1}, 1, 0},
        {kMatchRanges, {{1, 3}, 1}, 10, 80},
        {kMatchRanges, {{3, 3}, 3}, 0, 100},
        {kAroundMiddle, {{-2, 5}, 1}, 2, 100},
        // Spreads below zero: a rise rises
        {kAlignLeftmost, {{-30, -1}, -25}, 2, 100},
        {kMatchRanges, {{-3, -1}, -1}, 10, 120},
        {kAroundMiddle, {{-5, -2}, -2}, 2, 100},
        {kAroundMiddle, {{2, 5}, 2}, 2, 100},
    };
    for (const auto& row : cases) {
        const LinearTransform map = FitSeries(row.fit, row.series, prices);
        EXPECT_EQ(std::pair(map.m_dScale, map.m_dOffset), std::pair(row.scale, row.offset)) << &row - cases;
    }
}
