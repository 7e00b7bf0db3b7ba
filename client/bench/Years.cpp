// Five years of minutes, from the request to the last bar, with and without the studies of a busy chart.
#include "client/include/TRecordSet.h"
#include "platform/core/include/Process.h"
#include "tests/support/LiveHost.h"
#include "tests/support/bench/ThreadTime.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

static void FiveYearsOfMinutes(benchmark::State& state) {
    constexpr int kBars = 5 * 252 * 390, kPatienceMs = 120'000;
    LiveHost host;
    if (!host.Connect()) return state.SkipWithError("no connection: a process connects once, so choose this benchmark by a filter");
    pArkwellClient->SetParam(Param::CacheBars, 0); // else they are kept for five minutes
    const uint64_t before = WorkingSet();
    std::vector<TRecordSet*> sets;
    for (auto _ : state) {
        sets.push_back(host.CreateRecordSet("XYZ,1"));
        for (const char* study : {"MA(XYZ,Close,20),1", "MA(XYZ,Close,50),1", "EMA(XYZ,Close,20),1", "BB(XYZ,Close,20,2),1",
                                  "MACD(XYZ,Close,12,26,9),1", "RSI(XYZ,14),1"})
            if (state.range(0)) sets.push_back(host.CreateRecordSet(study));
        for (TRecordSet* set : sets) {
            if (!set) return state.SkipWithError("a request was refused");
            set->Init(kBars, 0);
        }
        LongestTurn longest;
        const bool complete = PumpFor(kPatienceMs, [&] {
            longest.End();
            return std::ranges::all_of(sets, [](const TRecordSet* set) {
                int32_t first = 0, last = 0;
                return set->GetRecRange(&first, &last) && !set->IsRequestPending();
            });
        });
        if (!complete) return state.SkipWithError("the bars didn't come");
        state.counters["longest turn ms"] = longest.Ms();
    }
    const uint64_t most = WorkingSet();
    for (TRecordSet* set : sets) pArkwellClient->DeleteTRecordSet(set);
    PumpFor(9000); // their operators end one after the other, and the memory goes back some seconds later
    constexpr double kMegabyte = 1 << 20;
    state.counters["MB"] = double(most - before) / kMegabyte;
    state.counters["MB that stay"] = double(WorkingSet()) / kMegabyte - double(before) / kMegabyte;
}
BENCHMARK(FiveYearsOfMinutes)->ArgName("studies")->Arg(0)->Arg(6)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
