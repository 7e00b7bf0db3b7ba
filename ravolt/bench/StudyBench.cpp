// A whole paint of 2,000 bars with two averages, Bollinger bands, the volume with its average, MACD and RSI costs at most three and a half
// times that of the bare chart.
#include "ravolt/studies/overlays/WaveSettings.h"
#include "ravolt/tests/StudyChart.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

namespace {

double PaintSeconds(StudyChart& chart) {
    const auto begin = std::chrono::steady_clock::now();
    chart.m_pHScale->SetDirty(ChartChange::kLabels);
    chart.RefreshPanes(true);
    chart.PaintAll();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

void AddStudies(StudyChart& chart) {
    constexpr int kPaneHeight = 170;
    constexpr UINT kLength = 1108;
    auto& averages = static_cast<ListStudy&>(chart.Add(kMovingAverageStudy));
    SetDefault(kMovingAverageStudy, kLength, int64_t(50));
    averages.Append(UserDefaults(averages.Kind()));
    chart.Price().Studies().RequestStudyData(averages);
    chart.Add(kBollingerStudy);
    chart.Add(kMovingAverageStudy, &chart.Add(kVolumeStudy, nullptr, kPaneHeight).GetPane());
    chart.Add(kMacdStudy, nullptr, kPaneHeight);
    chart.Add(kRsiStudy, nullptr, kPaneHeight);
}

double LeastPaint(StudyChart& chart) {
    double least = HUGE_VAL;
    for (int i = 0; i < 50; ++i) least = std::min(least, PaintSeconds(chart));
    return least;
}

void PaintWithStudies(benchmark::State& state) {
    StudyChart chart({2100, 1080}, 2500, true);
    const double bare = LeastPaint(chart);
    AddStudies(chart);
    for (auto _ : state) PaintSeconds(chart);
    state.counters["bare_ms"] = bare * 1000;
    state.counters["ratio"] = LeastPaint(chart) / bare;
}

// From the last trade to the finished picture. Charts look at their scale three times a second at most, so each round waits.
void ChangedBarWithStudies(benchmark::State& state) {
    StudyChart chart({2100, 1080}, 2500, true);
    AddStudies(chart);
    chart.PaintAll();
    double change = 0.01;
    for (auto _ : state) {
        std::this_thread::sleep_for(std::chrono::milliseconds(340));
        const auto begin = std::chrono::steady_clock::now();
        chart.Trade(change = -change);
        chart.PaintInvalid();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        if (!chart.TakePaints()) state.SkipWithError("nothing was painted");
    }
}

// No setting of the wave count makes a paint take more than 100 ms. The arguments are the width of its pens, whether a table that
// matches nothing filters the patterns, and the size of the waves: small ones give the most figures, large ones the longest lines.
void PaintWaves(benchmark::State& state) {
    LoadStudyDefaults();
    WaveSettings& s = UserDefaults(*FindStudyKind(kWaveStudy)).As<WaveSettings>();
    s.waveSize = int(state.range(2));
    s.screensLeft = s.screensRight = 10;
    s.drawProjections = true;
    s.levelsPerSwing = 20;
    s.filter = state.range(1);
    if (s.filter) s.ratios.fill({true, -1000});
    for (WaveSettings::Pen* pen : {&s.laterals, &s.legs, &s.zigZag, &s.topping, &s.bottoming, &s.projectedLegs})
        pen->width = int(state.range(0));
    StudyChart chart({2100, 1080}, 22000, true);
    chart.Add(kWaveStudy);
    for (auto _ : state) {
        chart.NewBar();
        chart.PaintAll();
    }
}

} // namespace

BENCHMARK(PaintWithStudies)->Unit(benchmark::kMillisecond);
BENCHMARK(ChangedBarWithStudies)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(PaintWaves)->ArgsProduct({{1, 2, 50}, {0, 1}, {1, 20}})->Iterations(10)->Unit(benchmark::kMillisecond);
