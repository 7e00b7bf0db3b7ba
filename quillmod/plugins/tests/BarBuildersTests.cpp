#include "quillmod/plugins/ticks/BarBuilders.h"

#include "platform/core/include/Text.h"
#include "quillmod/plugins/ticks/TickBasedSymbol.h"
#include "quillmod/plugins/ticks/TickReader.h"

#include <gtest/gtest.h>

#include <ranges>

namespace {

std::string Describe(const TickBasedBars& bars) {
    std::string text;
    for (const TickBasedBar& bar : bars)
        text += Format("%d-%d %g %g %g %g x%d; ", bar.startTime, bar.endTime, bar.open, bar.high, bar.low, bar.last, bar.volume);
    return text;
}

TEST(BarBuilders, CutTheSameTicksInBothDirections) {
    const BarTick ticks[] = {{61, 80, 10}, {62, 250, 10}, {119, 10, 10.5}, {120, 10, 11}, {300, 1, 11.2}};
    const struct {
        IBar::EINTERVAL interval;
        double value;
        const char *forward, *backward;
    } kinds[] = {
        {IBar::kTicks, 2, "61-62 10 10 10 10 x330; 119-120 10.5 11 10.5 11 x20; 300-300 11.2 11.2 11.2 11.2 x1; ",
         "61-61 10 10 10 10 x80; 62-119 10 10.5 10 10.5 x260; 120-300 11 11.2 11 11.2 x11; "},
        {IBar::kSeconds, 60, "60-119 10 10.5 10 10.5 x340; 120-179 11 11 11 11 x10; 300-359 11.2 11.2 11.2 11.2 x1; ", nullptr},
        {IBar::kVolume, 150, "61-62 10 10 10 10 x150; 62-62 10 10 10 10 x150; 62-300 10 11.2 10 11.2 x51; ",
         "61-61 10 10 10 10 x51; 61-62 10 10 10 10 x150; 62-300 10 11.2 10 11.2 x150; "},
        {IBar::kPriceChange, 3, "61-120 10 11 10 11 x350; 300-300 11.2 11.2 11.2 11.2 x1; ",
         "61-62 10 10 10 10 x330; 119-300 10.5 11.2 10.5 11.2 x21; "},
        {IBar::kRange, 1.1, "61-120 10 11.1 10 11.1 x350; 300-300 11.2 11.2 11.2 11.2 x1; ", ""},
    };
    for (const auto& kind : kinds) {
        const auto builder = CreateTickBasedBarBuilder(kind.interval, kind.value, {0, 0});
        TickBasedBars forward, backward;
        for (const BarTick& tick : ticks) builder->AddTick(tick, Direction::Forward, 100, forward);
        EXPECT_EQ(Describe(forward), kind.forward);
        if (builder->IsForwardOnly()) continue;
        for (const BarTick& tick : std::views::reverse(ticks)) builder->AddTick(tick, Direction::Backward, 100, backward);
        EXPECT_EQ(Describe(backward), kind.backward ? kind.backward : kind.forward);
    }
}

TEST(BarBuilders, TheFirstLiveTickGoesOnWithTheNewestSlot) {
    const auto builder = CreateTickBasedBarBuilder(IBar::kSeconds, 7, {1, 1}); // slots are counted from 00:01
    TickBasedBars bars;
    builder->AddTick({68, 1, 10}, Direction::Backward, 100, bars);
    builder->AddTick({73, 1, 11}, Direction::Forward, 100, bars);
    EXPECT_EQ(Describe(bars), "67-73 10 11 10 11 x2; ");
}

TEST(BarBuilders, AHugeTickMakesNoMoreBarsThanAllowedAlsoOfSizeZero) {
    TickBasedBars bars;
    CreateTickBasedBarBuilder(IBar::kVolume, 0.5, {0, 0})->AddTick({1, INT32_MAX, 10}, Direction::Forward, 3, bars);
    EXPECT_EQ(bars.size(), 3u);
}

TEST(TickFilter, InQuoteModeBidsCountAndTradesKeepTheirSize) {
    const std::deque<LiteTick> ticks = {{1, 1.5, 7}, {2, 0, 9, 0}, {3, 1.25, 0, 0}, {4, 1, 5, LiteTick::kTrade | LiteTick::kTypeBits}};
    const auto bars = [&](const TickFilter& filter) {
        return Describe(TickReader(ticks, filter).BuildDay(*CreateTickBasedBarBuilder(IBar::kTicks, 9, filter.session), 0, 4, 9));
    };
    EXPECT_EQ(bars({.usesQuotes = true, .withoutTyped = true}), "1-3 1.5 1.5 1.25 1.25 x8; ");
    EXPECT_EQ(bars({}), "1-4 1.5 1.5 1 1 x12; ");
}

TEST(TickBasedSymbol, IsReadFromTheRightEnd) {
    const std::pair<const char*, const char*> symbols[] = {{"XYZ,100,T,false", "XYZ 100 -100 0"},
                                                           {"XYZ-FX,5,S,true", "XYZ-FX 5 -101 1"},
                                                           {"XYZ,2.5,R,false", "XYZ 2.5 -104 0"},
                                                           {"A,1,7,P,true", "A,1 7 -103 1"},
                                                           {"XYZ,5,V,trueness,", "XYZ 5 -102 1"},
                                                           {"XYZ,1e3,T,false", "XYZ 1000 -100 0"},
                                                           {"XYZ,10x5,T,false", "XYZ 10 -100 0"},
                                                           {"XYZ,0.0,V,true", ""},
                                                           {"XYZ,100,t,false", ""},
                                                           {"XYZ,100,T,TRUE", ""},
                                                           {"XYZ,,T,false", ""},
                                                           {",1,T,false", ""},
                                                           {",T,true", ""}};
    for (const auto& [text, meaning] : symbols) {
        const auto read = ParseTickBasedSymbol(text);
        EXPECT_EQ(read ? Format("%s %g %d %d", read->underlying, read->value, read->interval, read->filtered) : "", meaning) << text;
    }
}

} // namespace
