// Four live charts, each with two averages, Bollinger bands, the volume with its average, MACD and RSI, take under 5 % of a core. The twin
// is the same four without studies.
#include "platform/core/include/Process.h"
#include "ravolt/base/messages.h"
#include "ravolt/bench/SharedMarket.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/ListStudy.h"
#include "ravolt/studies/StudyDefaults.h"

#include <benchmark/benchmark.h>

namespace {

constexpr DWORD kPatienceMs = 60'000, kSettlingMs = 3000, kWatchedMs = 20'000;
constexpr CSize kQuarterScreen{960, 540};

class LiveChart {
public:
    LiveChart() {
        m_host.Create("", "", WS_POPUP | WS_VISIBLE, {{0, 0}, kQuarterScreen}, nullptr);
        m_view->Create("", "", WS_CHILD | WS_VISIBLE, {{0, 0}, kQuarterScreen}, &m_host);
        m_view->SendMessage(WM_INITIALIZE_VIEW, 1, 1);
    }
    ~LiveChart() { m_host.DestroyWindow(); }

    bool Show(const char* expression) {
        m_view->SetExpression(expression, true, false);
        return PumpFor(kPatienceMs, [&] { return m_view->m_expression.Notice().empty() && m_view->GetMainRecordSet(); });
    }

    void AddStudies() {
        for (const int type : {kVolumeStudy, kMacdStudy, kRsiStudy}) m_view->AddPane(0, true, type);
        PaneStudies &prices = m_view->GetPane(0)->Studies(), &volume = m_view->GetPane(1)->Studies();
        for (const int type : {kMovingAverageStudy, kBollingerStudy}) prices.ToggleStudy(type);
        volume.ToggleStudy(kMovingAverageStudy);
        auto& averages = static_cast<ListStudy&>(*prices.FindStudy(kMovingAverageStudy));
        averages.Append(UserDefaults(averages.Kind()));
        prices.RequestStudyData(averages);
        m_view->RefreshPanes(true);
    }

    bool HasLastValues() const {
        double value;
        uint8_t priceType;
        LinearTransform map;
        for (const auto& pane : m_view->m_arrPanes)
            for (const auto& study : pane->Studies().List())
                if (!study->GetLastDouble(0, value, priceType, map)) return false;
        return true;
    }

private:
    CWnd m_host;
    EChartView* m_view = new EChartView; // belongs to its window
};

void FourLiveCharts(benchmark::State& state) {
    SharedMarket::Open();
    LiveChart charts[4];
    for (LiveChart* chart = charts; const char* expression : {"XYZ,5", "IBM,5", "MSFT,5", "INTC,5"}) {
        if (!chart->Show(expression)) return state.SkipWithError("a chart stays empty");
        if (state.range(0)) chart->AddStudies();
        if (!PumpFor(kPatienceMs, [&] { return chart->HasLastValues(); })) return state.SkipWithError("a study stays empty");
        ++chart;
    }
    PumpFor(kSettlingMs);
    const uint64_t beginMs = ProcessorTime();
    for (auto _ : state) PumpFor(kWatchedMs);
    state.counters["percent of a core"] = 100.0 * double(ProcessorTime() - beginMs) / kWatchedMs;
}

} // namespace

BENCHMARK(FourLiveCharts)->ArgName("studies")->Arg(0)->Arg(1)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
