// Session ticks and tick-based bars, against a plain calculation from the market's ticks.
#include "platform/core/include/Text.h"
#include "quillmod/plugins/tests/MarketHost.h"

namespace {

constexpr int32_t kMonday = kMorning + 6 * kDay;

void Add(Row& bar, const Row& tick, int64_t size) {
    bar = {bar.start, bar.open, std::max(bar.high, tick.last), std::min(bar.low, tick.last), tick.last, bar.volume + size};
}

// Each day from its start.
Rows Cut(const Rows& ticks, char kind, int64_t size) {
    Rows bars;
    int64_t count = 0;
    for (const Row& tick : ticks) {
        bool opens = bars.empty() || bars.back().start / kDay != tick.start / kDay;
        int64_t left = std::max<int64_t>(tick.volume, 1);
        const int64_t start = kind == 'S' ? tick.start / size * size : tick.start;
        if (!opens && kind == 'T') opens = ++count > size;
        if (!opens && kind == 'S') opens = start != bars.back().start;
        if (!opens && kind == 'P') opens = (count += tick.last != bars.back().last) > size;
        if (!opens && kind == 'V') opens = bars.back().volume == size;
        if (!opens && kind == 'R') {
            Row& bar = bars.back();
            opens = tick.last > bar.low + size || tick.last < bar.high - size;
            if (opens && tick.last > bar.high) bar.last = bar.high = bar.low + size;
            if (opens && tick.last < bar.low) bar.last = bar.low = bar.high - size;
        }
        for (; left > 0; opens = true) {
            if (opens) bars.push_back({start, tick.last, tick.last, tick.last, tick.last, 0});
            if (opens) count = 1;
            const int64_t taken = kind == 'V' ? std::min(left, size - bars.back().volume) : left;
            Add(bars.back(), tick, taken);
            left -= taken;
        }
    }
    return bars;
}

class TickSeries : public MarketHost {
protected:
    struct Kind {
        const char *symbol, *underlying;
        char letter;
        int64_t size;
    };
    static constexpr Kind kKinds[] = {{"XYZ,100,T,false", "XYZ", 'T', 100},     {"XYZ,30,S,false", "XYZ", 'S', 30},
                                      {"XYZ,50000,V,false", "XYZ", 'V', 50000}, {"XYZ,3,P,false", "XYZ", 'P', 3},
                                      {"XYZ,0.25,R,false", "XYZ", 'R', 2500},   {"EUR A0-FX,50,T,false", "EUR A0-FX", 'T', 50}};

    // From the start of a day up to the newest tick, of whose second some may still be on their way.
    std::string Fault(const Bars& bars, const Kind& kind, int64_t from) const {
        Rows got = bars.Read();
        std::erase_if(got, [&](const Row& row) { return row.start < from; });
        const char* const options = kind.underlying == std::string("XYZ") ? "FORMT=T TRADESONLY=T" : "FORMT=T";
        int64_t end = bars.set->GetLastBar()->GetEndTime();
        if (kind.letter == 'S') { // the newest slot doesn't tell how far it has come
            end = got.back().start - 1;
            got.pop_back();
        }
        return Difference(got, Cut(MarketTicks(kind.underlying, from, end, options), kind.letter, kind.size));
    }
};

TEST_F(TickSeries, AllKindsSideBySideOverAWeekendAndLive) {
    Start(kMonday + 13, 20);
    const int32_t friday = (kMonday / kDay - 3) * kDay;
    std::deque<Bars> series;
    for (const Kind& kind : kKinds)
        series.emplace_back(Manager(), kind.symbol, IBar::kTicks, [&](IBarSubscriptionOptions& options) { options.SetStartTime(friday); });
    for (int round = 0; round < 2; ++round) {
        for (size_t i = 0; i < series.size(); ++i) {
            SCOPED_TRACE(kKinds[i].symbol);
            ASSERT_TRUE(Loads(series[i]) && Hears(series[i], "update", 2));
            EXPECT_STREQ(series[i].set->GetSymbol(), kKinds[i].underlying);
            ExpectSoonNoFault([&] { return Fault(series[i], kKinds[i], friday); });
        }
        if (round) break;
        m_market->Kill();
        m_market->Start();
    }
}

TEST_F(TickSeries, TheOldestDayIsCutBackwardUntilMoreMakesItWhole) {
    Start(kMonday, 1);
    const int32_t end = kMorning + 3 * kHour, today = end / kDay * kDay;
    Bars bars(Manager(), "XYZ,100,T,false", IBar::kTicks, Until(end, 5));
    ASSERT_TRUE(Loads(bars));
    Rows ticks = MarketTicks("XYZ", today, end - 1, "FORMT=T TRADESONLY=T"), got = bars.Read();
    ASSERT_EQ(got.size(), 5u);
    got.erase(got.begin());
    EXPECT_EQ(Difference(got, Cut({ticks.end() - 400, ticks.end()}, 'T', 100)), "");

    bars.set->ShrinkToCount(2, 0);
    ASSERT_TRUE(bars.set->RequestMoreBars(298));
    ASSERT_TRUE(Hears(bars, "complete"));
    EXPECT_EQ(bars.set->GetCount(), 300);
    EXPECT_EQ(Fault(bars, kKinds[0], bars.set->GetFirstBarTime() / kDay * kDay + kDay), "");
}

TEST_F(TickSeries, AWindowHoldsJustItsTicks) {
    Start(kMonday + kHour - 100, 20); // 15:58 UTC
    const auto wanted = [&](const Ticks& ticks) {
        Rows rows = MarketTicks("XYZ", ticks.set->GetFirstTime(), Now(), "");
        std::erase_if(rows, [](const Row& row) { return row.start % kDay < 14 * kHour + 1800 || row.start % kDay >= 16 * kHour; });
        return rows;
    };
    const Ticks byCount(Manager(), "XYZ{1430-1600}", [](ITicSubscriptionOptions& options) { options.SetTicCount(7000); });
    const Ticks byTime(Manager(), "XYZ{1430-1600}", [](ITicSubscriptionOptions& options) { options.SetStartTime(kMonday - 4 * kDay); });
    ASSERT_TRUE(Loads(byCount) && Loads(byTime));
    EXPECT_GE(byCount.set->GetCount(), 7000);
    EXPECT_LT(byTime.set->GetFirstTime(), kMonday - 4 * kDay + 60);
    EXPECT_STREQ(byTime.set->GetSymbol(), "XYZ");

    byCount.set->ShrinkToCount(1001, false);
    ASSERT_TRUE(byCount.set->RequestTicsBefore(byCount.set->GetFirstTime(), 500) && byTime.set->RequestTicsFrom(kMonday - 6 * kDay));
    ASSERT_TRUE(WaitUntil([&] { return byCount.set->IsComplete() && byTime.set->IsComplete() && Now() > kMonday + kHour + 30; }));
    EXPECT_GE(byCount.set->GetCount(), 1501);
    for (const Ticks* ticks : {&byCount, &byTime}) ExpectSoonNoFault([&] { return Difference(ticks->Read(), wanted(*ticks)); });
}

} // namespace
