// Look-ups that must not care how much there is: the second line of each pair should cost about what the first one does.
#include "client/operators/bars/TimeBins.h"
#include "client/refdata/EAtomTable.h"
#include "client/refdata/SessionInfo.h"

#include <benchmark/benchmark.h>

static void FindAtom(benchmark::State& state) {
    EAtomTable atoms;
    std::vector<std::string> texts;
    for (int i = 0; i < state.range(0); ++i) atoms.Add(texts.emplace_back("NYSE:SYM" + std::to_string(i)).c_str());
    size_t i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(atoms.Find(texts[i = (i + 7919) % texts.size()].c_str()));
}
BENCHMARK(FindAtom)->Arg(1000)->Arg(100000)->ArgName("atoms");

static void FindMinute(benchmark::State& state) {
    ETime anchor;
    anchor.SetYMDFromNumber(20120307);
    SessionInfo sessions;
    sessions.createSessions(SessionInfo::kDefaultSessions);
    const auto bins = TimeBins::Make(ETime::kMinute, anchor, sessions);
    const ETime from = anchor - ETime(uint32_t(state.range(0)) * ETime::kDay);
    uint32_t i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(bins->Find(from + ETime(i = (i + 7919) % (5 * ETime::kDay))));
}
BENCHMARK(FindMinute)->Arg(7)->Arg(3650)->ArgName("days back");
