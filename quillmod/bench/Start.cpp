// From nothing to a manager that can be asked: every program of the suite waits for it. It has 200 ms.
#include "quillmod/include/Quillmod.h"
#include "tests/support/SampleSuite.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <benchmark/benchmark.h>

static void StartsWithItsTables(benchmark::State& state) {
    FakeTolbrin tolbrin;
    InstallSampleSuite();
    for (auto _ : state) {
        if (!Quillmod::Init("bench", 666, "", 20050315, kStartNoDataManager)) return state.SkipWithError("it doesn't start");
        Quillmod* const manager = Quillmod::CreateInstance("");
        manager->Start("user", "secret", 1, 0);
        if (manager->GetMarketInfo()->GetMinimumTick("XYZ") != 0.01) state.SkipWithError("no tables");
        state.PauseTiming();
        Quillmod::DestroyInstance(manager);
        Quillmod::Shutdown();
        state.ResumeTiming();
    }
}
BENCHMARK(StartsWithItsTables)->Unit(benchmark::kMillisecond);
