// A chart asks for these when it opens: a day of minute bars should take well under 20 ms, 250 daily bars under 100 ms. The market stores
// nothing; beside it stands what a store would do, which is to add up trades that are there already.
#include "market/rules/History.h"
#include "market/rules/Listings.h"

#include <benchmark/benchmark.h>

static const Listings s_listings(1);
constexpr int64_t kNow = 1331154000; // 7 March 2012, 16:00 in New York
constexpr int kToday = 15406;

static void MinuteBarsOfADay(benchmark::State& state) {
    const Listing xyz = *s_listings.Find("XYZ", kNow);
    for (auto _ : state) benchmark::DoNotOptimize(History(xyz, kNow).Bars(1, kNow - 23400, kNow, {}));
}
BENCHMARK(MinuteBarsOfADay)->Unit(benchmark::kMillisecond);

static void SumStoredTrades(benchmark::State& state, int seconds) { // of one day into bars of so many seconds
    const Listing xyz = *s_listings.Find("XYZ", kNow);
    TradingDay day(xyz, kToday);
    std::vector<Trade> trades;
    day.Trades(day.Open(), kNow, false, [&](const Trade& trade) { trades.push_back(trade); });
    for (auto _ : state) {
        std::vector<Bar> bars;
        for (const Trade& trade : trades) {
            const int64_t start = trade.time - (trade.time - day.Open()) % seconds;
            if (bars.empty() || bars.back().start != start) bars.emplace_back().start = start;
            bars.back().Add(trade.price, trade.size);
        }
        benchmark::DoNotOptimize(bars.data());
    }
}
BENCHMARK_CAPTURE(SumStoredTrades, MinuteBars, 60)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SumStoredTrades, OneDay, 86400)->Unit(benchmark::kMillisecond);

static void DailyBars(benchmark::State& state) {
    const Listing xyz = *s_listings.Find("XYZ", kNow);
    for (auto _ : state) {
        const History history(xyz, kNow);
        benchmark::DoNotOptimize(history.Days(Period::Day, history.FirstOf(Period::Day, int(state.range(0)), kToday), kToday, {}));
    }
}
BENCHMARK(DailyBars)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond);

static void LatestTicks(benchmark::State& state) {
    const Listing xyz = *s_listings.Find("XYZ", kNow);
    const HistoryOptions options = HistoryOptions::Parse("NTICS=300");
    for (auto _ : state) benchmark::DoNotOptimize(History(xyz, kNow).Ticks(0, kNow, options));
}
BENCHMARK(LatestTicks)->Unit(benchmark::kMillisecond);
