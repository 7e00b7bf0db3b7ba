// This program is a host itself, with settings that it writes before it loads the library.
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/SuiteFolder.h"

#include <benchmark/benchmark.h>
#include <cstdio>

static const FrostelClient::Entries& Monitor() {
    static const bool written = WriteWholeFile(ProgramPath().append(".frostel.ini"), "[global settings]\nworking folder=logs\n");
    if (!written) std::abort();
    return FrostelClient::Instance().entries;
}

static void FormattedWriteAndFlush(benchmark::State& state) {
    FILE* const file = std::fopen((TempFolder() + "plain.csv").c_str(), "w");
    int number = 0;
    for (auto _ : state) {
        std::fprintf(file, "%02d.%02d.%04d %02d:%02d:%02d.%03d;%d;%s;%s;%d;0x%x;%08X;looking up %s at %d\r\n", 17, 12, 2026, 1, 43, 30, 123,
                     ++number, "frostel_bench", __func__, __LINE__, 4711, 0, "XYZ", 42);
        std::fflush(file);
    }
    std::fclose(file);
}
BENCHMARK(FormattedWriteAndFlush)->Iterations(200000);

// At most three times the one above.
static void LogRecord(benchmark::State& state) {
    if (!*Monitor().GetWorkingFolder()) return state.SkipWithError("the monitor is off");
    for (auto _ : state) E_LOG("looking up %s at %d", "XYZ", 42);
}
BENCHMARK(LogRecord)->Iterations(200000);

// Under 300 ms.
static void DumpWithAGigabyteOnTheHeap(benchmark::State& state) {
    const std::vector<char> heap(1 << 30, 'x');
    int32_t line = 0;
    for (auto _ : state) Monitor().GenerateSnapshot(u"bench", u"", ++line, u"", u"");
    benchmark::DoNotOptimize(heap.data());
}
BENCHMARK(DumpWithAGigabyteOnTheHeap)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);
