// From the start of a program that is linked with both libraries to its first painted window: under 300 ms, beside the same with the
// toolkit alone.
#include "platform/core/include/Process.h"

#include <benchmark/benchmark.h>

static void Start(benchmark::State& state, const char* command) {
    for (auto _ : state) {
        CProcess program;
        if (!program.Start({.commandLine = command}) || !program.Wait(10000)) return state.SkipWithError("it doesn't start");
    }
}
BENCHMARK_CAPTURE(Start, Ours, "ui_program shown")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Start, Toolkit, "ui_program shown plain")->UseRealTime()->Unit(benchmark::kMillisecond);
