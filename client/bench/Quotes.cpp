// Quote sheets: what an update costs among many quotes, and what a quiet quote weighs.
#include "client/include/SnapshotSet.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedSession.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

namespace {

struct Sheet {
    ScriptedQuillmod manager;
    ScriptedSession session;
    std::vector<std::unique_ptr<SnapshotSet>> sets;

    explicit Sheet(int count) {
        session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
        session.globals.m_pQuillmod = &manager;
        for (int i = 0; i < count; ++i) {
            sets.emplace_back(session.CreateSnapshotSet(("SYM" + std::to_string(i)).c_str()));
            sets.back()->Init();
        }
    }
    void FillQuotes() {
        for (auto& [symbol, quote] : manager.quotes) {
            quote.quote->numbers = {{IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_BASE_CODE, 'M'}, {IQuote::FIELD_TRADING_DAY, 20160203},
                                    {IQuote::FIELD_LAST, 10},    {IQuote::FIELD_BID, 9.99},      {IQuote::FIELD_ASK, 10.01}};
            quote.Update();
        }
    }
};

void TakeTrade(benchmark::State& state) {
    Sheet sheet(int(state.range(0)));
    sheet.FillQuotes();
    std::vector<ScriptedQuillmod::Quote*> quotes;
    for (auto& [symbol, quote] : sheet.manager.quotes) quotes.push_back(&quote);
    size_t i = 0;
    int price = 1000;
    for (auto _ : state) {
        ScriptedQuillmod::Quote& quote = *quotes[i = (i + 7) % quotes.size()];
        price = 1000 + (price + 3) % 10;
        quote.quote->Change({{IQuote::FIELD_TRADE_CHANGED, 1}, {IQuote::FIELD_TRADE, price * 0.01}, {IQuote::FIELD_LAST, price * 0.01}});
        quote.Update();
    }
    state.SetItemsProcessed(int64_t(state.iterations()));
}

void QuietQuotes(benchmark::State& state) { // the scripted quotes themselves don't count
    const int count = int(state.range(0));
    size_t bytes = 0;
    for (auto _ : state) {
        Sheet sheet(count);
        const size_t before = mallinfo2().uordblks;
        sheet.sets.clear();
        sheet.session.Step();
        sheet.session.Step();
        bytes = before - mallinfo2().uordblks;
    }
    state.counters["KB"] = double(bytes) / 1024;
}

} // namespace
BENCHMARK(TakeTrade)->Arg(10)->Arg(2000)->ArgName("quotes");
BENCHMARK(QuietQuotes)->Arg(2000)->ArgName("quotes")->Iterations(1)->Unit(benchmark::kMillisecond);
