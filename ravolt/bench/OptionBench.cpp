// The montage of WIDE on a surface of 1920 x 1080, fed by the sample market. What counts is each figure's ratio to its twin.
#include "platform/ui/include/WinApp.h"
#include "ravolt/bench/SharedMarket.h"
#include "ravolt/options/DateCalc.h"
#include "ravolt/options/OptionView.h"
#include "ravolt/tests/TestGrid.h"
#include "tests/support/bench/ThreadTime.h"
#include "vantriq/include/Requests.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
constexpr DWORD kPatienceMs = 120'000;
constexpr uint8_t kNewQuote[] = {Snap::Bid, Snap::Ask, Snap::BestBid, Snap::BestAsk, Snap::Spread};

double SecondsSince(Clock::time_point begin) { return std::chrono::duration<double>(Clock::now() - begin).count(); }

// A month has 100 options, and all have 1,000.
struct Montage {
    Montage() {
        SharedMarket::Open();
        Kvr_VantriqInit(7);
    }
    explicit Montage(int options) : Montage() {
        Load(options);
        view->PumpChanges();
        view->RedrawWindow();
    }
    bool Load(
        int options, const std::function<void()>& eachTurn = [] {}) const {
        MontageSettings settings{.strikes = MontageSettings::kAllStrikes, .detail = MontageSettings::kAdvanced};
        settings.months.SetFromCode(options == 100 ? "0000000000000010" : "1111111111111100");
        view->ChangeSettings(settings);
        view->ChangeUnderlying("WIDE");
        int done = 0;
        return PumpFor(kPatienceMs, [&] {
            eachTurn();
            if (view->LineCount() < options / 2) return false;
            while (done < options && Row(done).OwnNumber(Field::Delta)) ++done;
            return done == options;
        });
    }
    OptionRecord& Row(int index) const { return *view->Chain().At(index); }

    ShownView<EOptionView> view{{1920, 1080}};
};

// ---- Analytics

void MontageAnalytics(benchmark::State& state) {
    const Montage montage(1000);
    for (auto _ : state) {
        montage.view->Chain().MarkAnalyticsDue();
        montage.view->Chain().RunAnalytics({}, 1h);
    }
}

void MontageAnalyticsTwin(benchmark::State& state) {
    const Montage montage(1000);
    const OptionMarket market = montage.view->Chain().ReadMarket();
    std::vector<std::pair<VantriqData, VantriqData>> records;
    for (int index = 0; index < 1000; ++index) {
        const OptionQuote quote = montage.Row(index).ReadQuote(market, DateCalc_Today());
        const auto record = [&](double price, double bid, int days) {
            return VantriqData{price,
                               price,
                               price,
                               bid,
                               quote.bestAsk,
                               market.rate,
                               0.7 * market.rate,
                               quote.strike,
                               *market.volatility,
                               days,
                               quote.call ? 'C' : 'P',
                               1};
        };
        records.emplace_back(record(market.price, quote.bestBid, quote.daysLeft + 1),
                             record(market.previous, quote.previous, quote.daysLeft + 2));
    }
    double answer;
    for (auto _ : state) {
        for (auto& [today, yesterday] : records) {
            if (today.optionBid > 0) Kvr_VantriqRequestAnalytics(kImpliedVolatility, &today, &answer);
            if (yesterday.optionBid > 0) Kvr_VantriqRequestAnalytics(kImpliedVolatility, &yesterday, &answer);
            for (const int request : {kTheoreticalPrice, kDelta, kGamma, kTheta, kVega, kRho, kEdge, kEdge})
                Kvr_VantriqRequestAnalytics(request, &today, &answer);
        }
    }
}

// ---- Changes and painting

// The same 50 options change, in lines that are seen.
void MontagePump(benchmark::State& state) {
    const Montage montage(int(state.range(0)));
    for (auto _ : state) {
        for (int index = 0; index < 50; ++index) montage.Row(index).GetSet()->SkFieldChange(kNewQuote);
        montage.view->PumpChanges();
        montage.view->DrawRefreshed();
    }
}

void MontageFullPaint(benchmark::State& state) {
    const Montage montage(1000);
    for (auto _ : state) montage.view->Repaint(), montage.view->SendMessage(WM_PAINT);
}

void MontageTenCells(benchmark::State& state) {
    const Montage montage(1000);
    COLORREF color = 0;
    for (auto _ : state) {
        ++color; // so that the cells differ, with the same work of formatting as after a quote
        for (int i = 0; i < 10; ++i) {
            montage.view->RowAt(i * 6, OpRecType_Call)->m_colors.text = color & 0xFF;
            montage.view->RefreshCell(i * 6, i % 8);
        }
        montage.view->DrawRefreshed();
    }
}

void MontageSort(benchmark::State& state) {
    const Montage montage(1000);
    constexpr FieldId kFields[] = {Field::Delta, Snap::Net};
    size_t round = 0;
    for (auto _ : state) montage.view->SetOrder({.fIxSort = kFields[++round % 2], .recTypeSort = OpRecType_Put});
}

// ---- With the market

void MontageOpen(benchmark::State& state) {
    for (auto _ : state) {
        const Montage montage;
        const auto begin = Clock::now();
        LongestTurn longest;
        if (!montage.Load(int(state.range(0)), [&] { longest.End(); })) state.SkipWithError("Greeks are missing");
        state.SetIterationTime(SecondsSince(begin));
        state.counters["longest turn ms"] = longest.Ms();
    }
}

// Processor time of twelve seconds, which hold two passes of analytics.
void MontageLive(benchmark::State& state) {
    const Montage montage(1000);
    for (auto _ : state) PumpFor(12'000);
}

void MontageLiveTwin(benchmark::State& state) {
    ISSSetSink sink;
    std::vector<SnapshotSet*> sets;
    {
        const Montage montage(1000);
        for (int index = 0; index < 1000; ++index) {
            sets.push_back(pArkwellClient->CreateSnapshotSet(montage.Row(index).GetOpenedExpr().c_str()));
            sets.back()->SetSink(&sink);
            sets.back()->Init();
        }
    }
    for (auto _ : state) PumpFor(12'000);
    for (SnapshotSet* set : sets) pArkwellClient->DeleteSnapshotSet(set);
}

} // namespace

// Opening comes first, before any quote is at hand. Fixed rounds, since each new try would open the chain again.
BENCHMARK(MontageOpen)->Arg(100)->Arg(1000)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(MontageAnalytics)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(MontageAnalyticsTwin)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(MontagePump)->Arg(100)->Arg(1000)->Iterations(1000)->Unit(benchmark::kMicrosecond);
BENCHMARK(MontageFullPaint)->Iterations(200)->Unit(benchmark::kMicrosecond);
BENCHMARK(MontageTenCells)->Iterations(3000)->Unit(benchmark::kMicrosecond);
BENCHMARK(MontageSort)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(MontageLive)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(MontageLiveTwin)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
