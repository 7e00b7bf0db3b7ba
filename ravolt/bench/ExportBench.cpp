// Writing 100,000 bars should cost at most twice a plain loop of fprintf over arrays.
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "ravolt/export/RecordTable.h"
#include "tests/support/ScriptedRecords.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace {

constexpr int kBars = 100'000;

void ExportBars(benchmark::State& state) {
    ScriptedSession session;
    ScriptedRecords records(session);
    records.Add(ScriptedRecords::Bars(kBars));
    const auto set = records.MakeSet();
    set->Init(kBars, 0);
    const ExportOptions options{.format = 1, .totalBars = kBars};
    if (CountExportedRecords(*set, false, options) != kBars) state.SkipWithError("bars are missing");
    for (auto _ : state)
        if (!WriteRecordTable(*set, false, options).Save(TempFolder() + "bars.csv")) state.SkipWithError("not written");
}

void ExportBarsTwin(benchmark::State& state) {
    const auto bars = ScriptedRecords::Bars(kBars);
    for (auto _ : state) {
        FILE* file = std::fopen(NativePath(TempFolder() + "twin.csv").c_str(), "w");
        for (int i = 0; i < kBars; ++i) {
            const ScriptedRecords::Record& bar = bars[size_t(i)];
            std::fprintf(file, "%02d/%02d/%04d,%02d:%02d,%.10g,%.10g,%.10g,%.10g,%.0f\r\n", i % 12 + 1, i % 28 + 1, 2012, i % 24, i % 60,
                         bar[0], bar[1], bar[2], bar[3], bar[4]);
        }
        std::fclose(file);
    }
}

} // namespace

BENCHMARK(ExportBars)->Unit(benchmark::kMillisecond);
BENCHMARK(ExportBarsTwin)->Unit(benchmark::kMillisecond);
