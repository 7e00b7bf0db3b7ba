// A live update must cost the same in a long series as in a short one.
#include "client/include/TRecordSet.h"
#include "client/refdata/MarketTime.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedSession.h"

#include <benchmark/benchmark.h>

static void UpdateNewestBar(benchmark::State& state) {
    ScriptedQuillmod manager;
    ScriptedSession session;
    session.serverTime = 3234230100u; // a Friday, 10:30
    session.globals.m_bMaintainZentrikConnection = 1;
    session.globals.m_pQuillmod = &manager;
    session.AddSymbol("NYSE:XYZ");
    const std::unique_ptr<TRecordSet> set(session.GetOperatorMgr().CreateTRecordSet("XYZ,1", TRecordSet::Slides));
    set->Init(int(state.range(0)), 0);

    std::vector<ScriptedBar> bars;
    int32_t time = MarketToUtc(session.serverTime);
    for (int64_t i = 0; i < state.range(0) * 4; ++i) bars.emplace_back(time -= 60, 10, 11, 9, 10, 100); // by day and night
    manager.LastSet().BackFill({bars.rbegin(), bars.rend()});
    double last = 10;
    for (auto _ : state) manager.LastSet().Update({manager.LastSet().GetLastBarTime(), 10, 11, 9, last += 0.01, 100});
}
BENCHMARK(UpdateNewestBar)->Arg(500)->Arg(50000)->ArgName("bars");
