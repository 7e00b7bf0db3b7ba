// A chart of 2,000 visible bars on a surface of 1920 x 1080: a whole paint stays under 8 ms, one changed bar under 1 ms, and scrolling
// through 100,000 loaded bars costs no more than through 2,000.
#include "platform/ui/include/WinApp.h"
#include "ravolt/bench/BusyChart.h"
#include "ravolt/bench/SharedMarket.h"
#include "tests/support/TestHome.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

namespace {

void PaintWhole(benchmark::State& state, BusyChart& chart) {
    for (auto _ : state) {
        chart.m_pHScale->SetDirty(ChartChange::kLabels);
        chart.RefreshPanes(true);
        chart.PaintAll();
    }
}

void WholePaint(benchmark::State& state) {
    BusyChart chart(int(state.range(0)));
    PaintWhole(state, chart);
}

void PaintWithoutGrid(benchmark::State& state) {
    BusyChart chart;
    chart.m_bGrid = 0;
    PaintWhole(state, chart);
}

// From the record set's notice to the finished picture. Charts look at their scale three times a second at most, so each round waits.
void ChangedBar(benchmark::State& state) {
    BusyChart chart;
    ScriptedRecords::Record bar = chart.records.Last();
    for (auto _ : state) {
        std::this_thread::sleep_for(std::chrono::milliseconds(340));
        bar[3] = bar[3] == bar[1] ? bar[2] : bar[1];
        const auto begin = std::chrono::steady_clock::now();
        chart.records.ChangeLast(bar);
        chart.PaintInvalid();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        if (!chart.TakePaints()) state.SkipWithError("nothing was painted");
    }
}

void Scroll(benchmark::State& state) {
    BusyChart chart(kStyleBar, int(state.range(0)));
    int step = -7;
    for (auto _ : state) {
        chart.ScrollAndRefresh(step);
        chart.PaintInvalid();
        if (chart.m_pHScale->GetBarOffset() < 3000 - state.range(0)) step = 7;
        if (chart.m_pHScale->GetBarOffset() >= 0) step = -7;
    }
}

void MouseMove(benchmark::State& state) {
    BusyChart chart;
    chart.m_bCursorTracking = chart.m_bShowCursorPriceLabel = true;
    int x = 100;
    for (auto _ : state) {
        x = x < 1800 ? x + 3 : 100;
        chart.Price().HandleMouseMove(0, {x, 300 + x / 10});
        chart.PaintInvalid();
    }
}

} // namespace

BENCHMARK(WholePaint)->Arg(kStyleBar)->Arg(kStyleCandle)->Arg(kStyleLine)->Arg(kStyleHistogram)->Unit(benchmark::kMillisecond);
BENCHMARK(PaintWithoutGrid)->Unit(benchmark::kMillisecond);
BENCHMARK(ChangedBar)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(Scroll)->Arg(2000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(MouseMove)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    TestHome home;
    CWindowApplication application(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    SharedMarket::Close();
}
