// Thousands of quote rows without a window. Each figure is to be read beside the other lines of the same name.
// The client library starts once in a process: run one line at a time, with --benchmark_filter.
#include "platform/core/include/Clock.h"
#include "ravolt/quotes/FieldText.h"
#include "ravolt/quotes/QuoteRecord.h"
#include "ravolt/tests/ScriptedQuotes.h"
#include "tests/support/LiveHost.h"

#include <benchmark/benchmark.h>

namespace {

std::string SymbolOf(int number) {
    std::string symbol = "Q";
    for (int letter = 0; letter < 4; ++letter, number /= 26) symbol += char('A' + number % 26);
    return symbol;
}

struct QuoteRows {
    explicit QuoteRows(int count) {
        for (int i = 0; i < count; ++i) symbols.emplace_back(std::make_unique<QuoteRecord>(rows))->Open(SymbolOf(i));
    }
    LiveRows rows{[] {}};
    std::vector<std::unique_ptr<QuoteRecord>> symbols, sums;
};

// 1,000 changed rows with positions, a subtotal every 50 rows and a total.
void PumpQuoteRows(benchmark::State& state) {
    constexpr int kChanged = 1000;
    const int count = int(state.range(0));
    ScriptedQuotes quotes;
    QuoteRows sheet(count);
    std::vector<QuoteRecord*> order;
    for (int i = 0; i < count; ++i) {
        order.push_back(sheet.symbols[size_t(i)].get());
        order.back()->SetPosition({.shares = 100, .basis = 10});
        if (i % 50 == 49) order.push_back(sheet.sums.emplace_back(std::make_unique<QuoteRecord>(sheet.rows, QuoteRowKind::Subtotal)).get());
    }
    order.push_back(sheet.sums.emplace_back(std::make_unique<QuoteRecord>(sheet.rows, QuoteRowKind::Total)).get());
    QuoteRecord::LinkTotals(order);
    const auto pump = [&] { sheet.rows.Pump(0, [](LiveRow&, const FieldChangeSet&) {}); };
    quotes.Tell();
    pump();
    double price = 10;
    for (auto _ : state) {
        state.PauseTiming();
        price += 0.01;
        for (int i = 0; i < kChanged; ++i) quotes.Send(SymbolOf(i * (count / kChanged)), {{IQuote::FIELD_LAST, price}}, false);
        quotes.Tell();
        state.ResumeTiming();
        pump();
    }
}

// The whole road: how long opening takes, when the first and all rows have a price, the longest turn of the loop meanwhile, and closing.
void OpenLiveQuotes(benchmark::State& state) {
    constexpr size_t kScreen = 50;
    LiveHost host;
    if (!host.Connect()) return state.SkipWithError("no connection");
    for (auto _ : state) {
        const uint64_t start = TickCount64();
        const auto note = [&](const char* name) { state.counters[name] = double(TickCount64() - start); };
        auto sheet = std::make_unique<QuoteRows>(int(state.range(0)));
        note("1 open ms");
        size_t priced = 0;
        uint64_t turnStart = TickCount64(), longestTurn = 0;
        const auto waitFor = [&](size_t count) {
            return PumpFor(120000, [&] {
                longestTurn = std::max(longestTurn, TickCount64() - turnStart);
                while (priced < count && sheet->symbols[priced]->GetSet()->RetDouble(Snap::Last) > 0) ++priced;
                turnStart = TickCount64();
                return priced == count;
            });
        };
        if (waitFor(kScreen)) note("2 screen ms");
        if (waitFor(sheet->symbols.size())) note("3 all ms");
        state.counters["4 turn ms"] = double(longestTurn);
        const uint64_t closing = TickCount64();
        sheet.reset();
        state.counters["5 close ms"] = double(TickCount64() - closing);
    }
}

} // namespace
BENCHMARK(PumpQuoteRows)->Arg(1000)->Arg(20000)->ArgName("rows")->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(OpenLiveQuotes)->Arg(5000)->Arg(20000)->ArgName("symbols")->Iterations(1)->Unit(benchmark::kMillisecond);
