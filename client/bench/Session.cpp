// The session's own share: live trades from their message to the quote that shows them, and the time until a chart has its bars.
#include "client/include/DNS.h"
#include "client/include/SnapshotSet.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/Symbology.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Clock.h"
#include "tests/support/LiveHost.h"
#include "tests/support/TradeSender.h"

#include <benchmark/benchmark.h>

namespace {

std::vector<uint8_t> Packet(uint8_t type, std::vector<uint8_t> body) {
    body.insert(body.begin(), type);
    return body;
}

// Ten busy symbols among many quiet ones.
void DeliverTrades(benchmark::State& state) {
    constexpr int kBusy = 10, kTrades = 10000;
    const int count = int(state.range(0));
    CGlobals globals;
    globals.m_LogonSettings.UseZentrik = 0;
    KwoMain session;
    session.SetGlobals(&globals);
    session.CommonInitialisation();

    std::vector<std::unique_ptr<SnapshotSet>> sets;
    std::vector<TradeSender> senders;
    std::vector<std::vector<uint8_t>> begins, updates;
    ETrade trade;
    trade.SetETime(session.GetServerETime());
    trade.wFlags = kTradeLast | kTradeVolume;
    trade.yPriceType = 12;
    trade.lPrice = 5000;
    trade.dwSize = 100;
    OpId newest = 0;
    for (int i = 0; i < count; ++i) {
        const std::string symbol = "NYSE:S" + std::to_string(i);
        std::string internal;
        Symbology::UserSymbolToInternalSymbol(symbol.c_str(), internal);
        SymbolInfoAnswer answer;
        answer.found = 1;
        answer.key = ServerKey(i + 1);
        answer.requested = symbol;
        answer.official = "=" + internal;
        session.Symbols().OnSymbolInfo(answer);
        sets.emplace_back(session.CreateSnapshotSet(symbol.c_str()));
        sets.back()->Init();
        while (!session.GetOperatorMgr().IsOperator(++newest)) {}
        session.SubscribeRTMsgs(answer.key, *session.GetOperatorMgr().FindOperator(newest), kRealTimeList);
        if (i % (count / kBusy) == 0) begins.push_back(Packet(KWOMSG_BASALEC_RT_INIT, senders.emplace_back(i, answer.key, trade).Begin()));
    }
    for (int i = 0; i < kTrades; ++i) {
        trade.lPrice = 5000 + i * 7 % 50;
        trade.dwSize = uint32_t(100 * (1 + i % 20));
        updates.push_back(Packet(KWOMSG_BASALEC_RT_UPDATE, senders[size_t(i % kBusy)].Next(trade)));
    }
    for (auto _ : state) {
        for (const std::vector<uint8_t>& packet : begins) session.ProcessMsg(packet);
        for (const std::vector<uint8_t>& packet : updates) session.ProcessMsg(packet);
    }
    if (sets.front()->RetDouble(Snap::Last) <= 0) state.SkipWithError("the trades didn't arrive");
    state.SetItemsProcessed(int64_t(state.iterations()) * kTrades);
    sets.clear();
    session.Shutdown();
}

// From the request to 300 bars in the window, with a market that runs and symbols that nobody has asked for yet.
void FirstBars(benchmark::State& state) {
    constexpr int kCount = 300;
    LiveHost host;
    if (!host.Connect()) return state.SkipWithError("no connection: a process connects once, so choose this benchmark by a filter");
    constexpr const char* kRequests[] = {"XYZ,1", "IBM,D", "MSFT,5", "ABC,D", "SPL,60", "AAA,D", "BBB,1", "CCC,D"};
    double slowest = 0;
    size_t i = 0;
    for (auto _ : state) {
        const char* request = kRequests[i++ % std::size(kRequests)];
        const uint64_t began = TickCount64();
        TRecordSet* set = host.CreateRecordSet(request);
        if (!set) return state.SkipWithError(request);
        set->Init(kCount, 0);
        const bool complete = PumpFor(20000, [&] {
            int32_t first = 0, last = 0;
            double open = 0;
            return set->GetRecRange(&first, &last) && set->GetRecDouble(first, 0, &open);
        });
        const double passed = double(TickCount64() - began);
        if (!complete) return state.SkipWithError(request);
        slowest = std::max(slowest, passed);
        state.SetIterationTime(passed / 1000);
        pArkwellClient->DeleteTRecordSet(set);
    }
    state.counters["slowest ms"] = slowest;
}

// Many symbols at once: the time to subscribe their daily bars, and then the timer's step. Ten times as many may cost ten times as much.
void ManySymbols(benchmark::State& state) {
    LiveHost host;
    if (!host.Connect()) return state.SkipWithError("no connection: a process connects once, so choose this benchmark by a filter");
    std::vector<std::string> requests;
    for (int i = 0; i < state.range(0); ++i)
        requests.push_back(std::string{'Q', char('A' + i / 676), char('A' + i / 26 % 26), char('A' + i % 26)} + ",D");
    for (const std::string& request : requests) pArkwellClient->DeleteTRecordSet(pArkwellClient->CreateTRecordSet(request.c_str()));
    if (TRecordSet* known = host.CreateRecordSet(requests.back().c_str(), 100000)) pArkwellClient->DeleteTRecordSet(known);

    std::vector<std::unique_ptr<TRecordSet>> sets;
    for (auto _ : state)
        for (const std::string& request : requests) {
            if (!sets.emplace_back(host.CreateRecordSet(request.c_str()))) return state.SkipWithError(request.c_str());
            sets.back()->Init(10, 0);
        }
    const std::clock_t began = std::clock();
    pArkwellClient->Invoke(kInvokeTimer);
    state.counters["timer step ms"] = double(std::clock() - began) * 1000 / CLOCKS_PER_SEC;
}

} // namespace
BENCHMARK(DeliverTrades)->Arg(10)->Arg(10000)->ArgName("operators")->Unit(benchmark::kMillisecond);
BENCHMARK(FirstBars)->Iterations(8)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ManySymbols)->Arg(500)->Arg(5000)->Iterations(1)->Unit(benchmark::kMillisecond);
