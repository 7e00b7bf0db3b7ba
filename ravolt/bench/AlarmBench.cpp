// Ten alerts on each of many symbols. The client library starts once in a process: run one line at a time, with --benchmark_filter.
#include "platform/core/include/File.h"
#include "ravolt/alerts/AlarmList.h"
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/tests/ScriptedQuotes.h"

#include <benchmark/benchmark.h>

namespace {

template <class Work> double Seconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void EndTurn() {
    bool ended = false;
    PostFunction([&] { ended = true; });
    PumpFor(INFINITE, [&] { return ended; });
}

std::vector<std::string> AlarmSymbols(char initial, int64_t count) {
    std::vector<std::string> symbols;
    for (int i = 0; i < count; ++i) symbols.push_back({initial, char('A' + i % 26), char('A' + i / 26 % 26), char('A' + i / 676)});
    return symbols;
}

struct ManyAlarms {
    explicit ManyAlarms(int64_t count) : symbols(AlarmSymbols('A', count)) {
        constexpr int16_t kFields[] = {Snap::Last, Snap::Last, Snap::Last, Snap::Bid, Snap::Net};
        for (const std::string& symbol : symbols)
            for (uint32_t i = 0; i < 10; ++i)
                manager.AddAlarm(symbol, {.m_nField = kFields[i % 5],
                                          .m_nCondition = kAtOrAbove,
                                          .m_nPriceType = kPriceDecimal2,
                                          .m_dwTarget = 900000 + i,
                                          .m_strSound = ProgramFolder() + "Sounds/Horn.wav",
                                          .m_strWorkspace = ProgramFolder() + "Workspaces/Morning.rws"});
        EndTurn();
    }
    ScriptedQuotes quotes;
    CAlarmManager manager{TempFolder() + "Alerts.dat"};
    const std::vector<std::string> symbols;
};

// Trades go round the symbols. The sinks are called after every ten, so once for each trade, however many symbols there are.
// The twin has as many sets with an empty sink.
void QuoteUnderAlarms(benchmark::State& state) {
    constexpr size_t kTrades = 1000, kTradesOfATurn = 10;
    ManyAlarms alarms(state.range(0));
    const std::vector<std::string> plain = AlarmSymbols('B', state.range(0));
    std::deque<AlarmQuote> sets;
    for (const std::string& symbol : plain) sets.emplace_back(symbol, [] {});
    double price = 10;
    const auto trade = [&](const std::vector<std::string>& symbols) {
        std::vector<ScriptedQuillmod::Quote*> quotes;
        for (const std::string& symbol : symbols) {
            ScriptedQuillmod::Quote& quote = *quotes.emplace_back(&alarms.quotes.manager.quotes.at(symbol));
            if (quote.quote->numbers.empty()) alarms.quotes.Send(symbol, {{IQuote::FIELD_PREVIOUS_CLOSE, 10}}, false);
            quote.quote->Change({{IQuote::FIELD_TRADE_CHANGED, 1}, {IQuote::FIELD_TRADE, price}, {IQuote::FIELD_LAST, price}});
        }
        return Seconds([&] {
            for (size_t i = 0; i < kTrades; ++i) {
                quotes[i % quotes.size()]->Update();
                if (i % kTradesOfATurn == kTradesOfATurn - 1) alarms.quotes.Tell();
            }
        });
    };
    std::vector<double> watched, twin;
    for (auto _ : state) {
        price += 0.01;
        watched.push_back(trade(alarms.symbols));
        twin.push_back(trade(plain));
    }
    const auto median = [](std::vector<double>& times) { return std::ranges::sort(times), times[times.size() / 2]; };
    state.counters["ns a quote"] = median(watched) * 1e9 / kTrades;
    state.counters["to the twin"] = median(watched) / median(twin);
}

// The twin writes and commits the file's bytes.
void SaveAlarms(benchmark::State& state) {
    ManyAlarms alarms(1000);
    std::string bytes;
    if (!ReadWholeFile(alarms.manager.Path(), bytes)) return state.SkipWithError("not saved");
    double saving = 0, twin = 0;
    for (auto _ : state) {
        saving += Seconds([&] { alarms.manager.Save(); });
        twin += Seconds([&] { benchmark::DoNotOptimize(WriteWholeFile(TempFolder() + "twin", bytes)); });
    }
    state.counters["ms"] = saving * 1000 / double(state.iterations());
    state.counters["to the twin"] = saving / twin;
}

void AlarmList(benchmark::State& state) {
    ManyAlarms alarms(1000);
    CDlgAlarmManager list(alarms.manager);
    const auto note = [&](const char* name, auto work) { state.counters[name] = 1000 * Seconds(work); };
    for (auto _ : state) {
        note("1 open ms", [&] { list.Open(false), EndTurn(), list.UpdateWindow(); });
        note("2 one change ms", [&] { alarms.manager.AddAlarm(alarms.symbols[0], {}); });
        note("3 its save and showing ms", EndTurn);
        note("4 many changes ms", [&] {
            for (const std::string& symbol : alarms.symbols) alarms.manager.AddAlarm(symbol, {});
            EndTurn();
        });
        note("5 delete all ms", [&] { alarms.manager.DeleteAllPending(), EndTurn(); });
    }
}

} // namespace
BENCHMARK(QuoteUnderAlarms)->Arg(10)->Arg(1000)->ArgName("symbols")->Iterations(300);
BENCHMARK(SaveAlarms)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(AlarmList)->Iterations(1)->Unit(benchmark::kMillisecond);
