// What the crash monitor and the usage statistics add to the program's start and end.
#include "platform/core/include/Bus.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "ravolt/statistics/RavoltStatistics.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/Shell.h"

#include <benchmark/benchmark.h>

static double MsOf(const std::function<void()>& step) {
    const auto begun = std::chrono::steady_clock::now();
    step();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begun).count();
}

// The least of all runs, since other work on the machine only ever adds.
static void Note(benchmark::State& state, const char* name, double ms) {
    double& least = state.counters[name].value;
    least = least > 0 ? std::min(least, ms) : ms;
}

static void StartAndEnd(benchmark::State& state) {
    constexpr DWORD kPatience = 30000;
    Shell(Quoted(ProgramFolder() + "suite") + " setup");
    const std::string script = "exec " + Quoted(ProgramFolder() + "ravolt") + " /silent-logon WKFHJKL <<END\nTRUMVEXA\nEND\n";
    const MarketProcess market;
    // Without the data manager, about whose end the program would ask.
    if (!WritePrivateProfileString("DASKEL", "QuoteServer", market.DataServer(), "daskel.ini"))
        return state.SkipWithError("cannot write the settings");
    bool first = false;
    for (auto _ : state) {
        first = !first; // in turns, as each run inherits something from the one before
        for (const bool monitored : {first, !first}) {
            if (!WriteWholeFile(TempFolder() + "start", script)
                || !WritePrivateProfileString("global settings", "working folder", monitored ? "logs" : "",
                                              ProgramFolder() + "ravolt.frostel.ini"))
                return state.SkipWithError("cannot write the settings");
            CProcess program;
            const auto start = [&] {
                if (program.Start({.commandLine = "/bin/sh \"" + TempFolder() + "start\""})) program.WaitForInputIdle(kPatience);
            };
            const auto end = [&] {
                PostMessage(FindWindow("RavoltMain"), WM_CLOSE);
                if (!program.Wait(kPatience)) program.Terminate();
            };
            Note(state, monitored ? "start, monitor on" : "start, monitor off", MsOf(start));
            PumpFor(500); // until the chart stands
            Note(state, monitored ? "end, monitor on" : "end, monitor off", MsOf(end));
        }
    }
}
BENCHMARK(StartAndEnd)->Iterations(14)->Unit(benchmark::kMillisecond);

// These can't be switched off, so their share of both is measured here.
static void StatisticsAlone(benchmark::State& state) {
    for (auto _ : state) {
        Note(state, "start", MsOf(RavoltStatistics::Start));
        PumpFor(20);
        Note(state, "end", MsOf(RavoltStatistics::Stop));
    }
}
BENCHMARK(StatisticsAlone)->Iterations(10)->Unit(benchmark::kMillisecond);
