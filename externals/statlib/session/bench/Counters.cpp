#include "externals/statlib/session/SharedCounterSet.h"

#include <benchmark/benchmark.h>

static void AddUnderMutex(benchmark::State& state) {
    CThread().Start([] { return 0; }); // locks cost less in a process that has never had a second thread
    std::mutex lock;
    int64_t value = 0;
    for (auto _ : state) {
        const std::lock_guard guard(lock);
        benchmark::DoNotOptimize(++value);
    }
}
BENCHMARK(AddUnderMutex);

// At most twice the one above.
static void AddToCounter(benchmark::State& state) {
    statlib::SharedCounterSet set;
    const int32_t id = set.DeclareCounter("one");
    set.Start("bench", 1);
    for (auto _ : state) set.AddCounterValue(id, 1);
}
BENCHMARK(AddToCounter);
