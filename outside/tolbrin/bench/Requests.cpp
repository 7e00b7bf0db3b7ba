// What a program waits for, from its request to the whole answer of a running market.
#include "outside/tolbrin/tests/Client.h"
#include "tests/support/MarketProcess.h"

#include <benchmark/benchmark.h>

static constexpr int32_t kOpen = 1331130600; // 7 March 2012, 9:30 in New York

static void DayOfMinuteBars(benchmark::State& state) {
    MarketProcess market(kOpen + 12 * 3600);
    Client client(tolbrin::kTicks);
    int32_t day = kOpen;
    for (auto _ : state) {
        tolbrin::RequestBars(client.handle, "XYZ", day, day + 23399, 1, "", 1);
        benchmark::DoNotOptimize(client.NextOf(83));
        day -= 7 * 86400; // never the same one twice
    }
}
BENCHMARK(DayOfMinuteBars)->Iterations(50)->UseRealTime()->Unit(benchmark::kMillisecond);

static void YearOfDays(benchmark::State& state) {
    MarketProcess market(kOpen + 12 * 3600);
    Client client(tolbrin::kHistory);
    int symbol = 0;
    for (auto _ : state) {
        tolbrin::RequestHistoryCount(client.handle, ("Q" + std::to_string(++symbol)).c_str(), 250, 0, 0, 0, 0, "", 1);
        benchmark::DoNotOptimize(client.NextOf(77));
    }
}
BENCHMARK(YearOfDays)->Iterations(20)->UseRealTime()->Unit(benchmark::kMillisecond);
