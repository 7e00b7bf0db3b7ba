// A chart asks for these when it opens: a day of minute bars should take well under 20 ms, 250 daily bars under 100 ms.
#include "market/rules/History.h"

#include <benchmark/benchmark.h>

static const Listings s_listings(1);
constexpr int64_t kNow = 1331154000; // 7 March 2012, 16:00 in New York
constexpr int kToday = 15406;

static void MinuteBarsOfADay(benchmark::State& state) {
    const Listing xyz = *s_listings.Find("XYZ", kNow);
    for (auto _ : state) benchmark::DoNotOptimize(History(xyz, kNow).Bars(1, kNow - 23400, kNow, {}));
}
BENCHMARK(MinuteBarsOfADay)->Unit(benchmark::kMillisecond);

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

BENCHMARK_MAIN();
