// Live trades on their way from the wire into a store.
#include "client/include/TRecordSet.h"
#include "client/transport/Messages.h"
#include "client/transport/RTOpTrade.h"
#include "tests/support/ScriptedSession.h"
#include "tests/support/TradeSender.h"

#include <benchmark/benchmark.h>

#include <random>

static std::vector<ETrade> SomeTrades(size_t count) {
    std::mt19937 random(1);
    std::vector<ETrade> trades;
    ETrade trade{116000000, 0, 12, 0x8100, 0, 1, 10000, 100};
    for (size_t i = 0; i < count; ++i) {
        if (random() % 3 == 0) trade.SetETime(trade.GetETime() + ETime(1));
        trade.lPrice += int32_t(random() % 7) - 3;
        trade.dwSize = 100 * (1 + random() % 20);
        trades.push_back(trade);
    }
    return trades;
}

static void DecodeLiveTrades(benchmark::State& state) {
    const std::vector<ETrade> trades = SomeTrades(10000);
    TradeSender sender(1, 1, trades[0]);
    const std::vector<uint8_t> begin = sender.Begin();
    std::vector<std::vector<uint8_t>> updates;
    for (const ETrade& trade : trades) updates.push_back(sender.Next(trade));
    for (auto _ : state) {
        ETradeMsgCompress stream;
        BitReader first(begin);
        stream.LoadState(first);
        for (const std::vector<uint8_t>& update : updates) {
            BitReader in(update);
            in.VarBits();
            stream.DecodeTrade(in);
        }
        benchmark::DoNotOptimize(stream);
    }
    state.SetItemsProcessed(int64_t(state.iterations() * trades.size()));
}
BENCHMARK(DecodeLiveTrades)->Unit(benchmark::kMillisecond);

static void StoreTrades(benchmark::State& state) {
    const std::vector<ETrade> trades = SomeTrades(size_t(state.range(0)));
    for (auto _ : state) {
        RTOpTradeC store;
        for (const ETrade& trade : trades) store.AddRecord(trade);
        benchmark::DoNotOptimize(store);
    }
    state.SetItemsProcessed(int64_t(state.iterations() * trades.size()));
}
BENCHMARK(StoreTrades)->Arg(5000)->Arg(200000)->Unit(benchmark::kMillisecond);

// From the message to the chart's series; a long day must not make a trade dearer.
static void DeliverToATickSeries(benchmark::State& state) {
    const std::vector<ETrade> trades = SomeTrades(size_t(state.range(0)));
    ScriptedSession session;
    session.globals.m_bEnableAllSessionTics = 1;
    session.AddSymbol("NYSE:XYZ");
    const std::unique_ptr<TRecordSet> set(session.GetOperatorMgr().CreateTRecordSet("XYZ,0", TRecordSet::Slides));
    set->Init(100, 0);
    Operator* op = session.GetOperatorMgr().FindOperator(session.requests.back().op);
    for (const ETrade& trade : trades) op->OnMsgDataRcv(KWOMSG_BASALE, &trade, sizeof trade);
    for (auto _ : state) op->OnMsgDataRcv(KWOMSG_BASALE, &trades.back(), sizeof trades.back());
    state.SetItemsProcessed(int64_t(state.iterations()));
}
BENCHMARK(DeliverToATickSeries)->Arg(500)->Arg(200000)->ArgName("ticks");
