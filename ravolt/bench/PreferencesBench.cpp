// From the command to the painted preferences sheet less than 300 ms should pass.
#include "platform/core/include/Services.h"
#include "ravolt/settings/MainPropertySheet.h"
#include "tests/support/ScriptedSession.h"

#include <benchmark/benchmark.h>

static void OpenPreferences(benchmark::State& state) {
    ScriptedSession session;
    Globals().m_LogonSettings.UseZentrik = 1;
    for (auto _ : state) {
        CMainPropertySheet sheet(nullptr);
        PostFunction([&] {
            sheet.RedrawWindow();
            sheet.PressButton(IDCANCEL);
        });
        sheet.DoModal();
    }
}

BENCHMARK(OpenPreferences)->Unit(benchmark::kMillisecond);
