// Every symbol is parsed and looked up before it is asked for, most of them often: parsing has 2 microseconds.
#include "quillmod/include/ParsedSymbol.h"

#include <benchmark/benchmark.h>

static void ParsesEveryForm(benchmark::State& state) {
    static constexpr const char* kSymbols[] = {
        "$SPX",      "IBM",       "IBM.TO-X",     "O:IBM 08A100.5", "IBM AB",         "IBM JAN100C",     "GC *FO-CME=2",
        "GC 5!",     "GC #NAME",  "EUR A0-FX",    "ROOT TEXT-PX",   "GC Z2008-CME=1", "GC Z8:H9:M9-CME", "GC Z8C1200",
        "GC M1-LME", "GC C1-CME", "GC Z123456789"};
    for (size_t i = 0; auto _ : state) benchmark::DoNotOptimize(ParseSymbol(kSymbols[i++ % std::size(kSymbols)]));
}
BENCHMARK(ParsesEveryForm);

static void ParsesAPlainSymbol(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(ParseSymbol("IBM"));
}
BENCHMARK(ParsesAPlainSymbol);
