// Filling long bar series once their answer is there, and keeping them up to date.
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/history/TickMgr.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int kBars = 100000;
constexpr int32_t kEnd = 1456844400; // 1 March 2016, 15:00
constexpr size_t kHead = 348, kRecord = 56;

struct Listener : IBarListener {
    void OnBackFill(IBarSet*) override {}
    void OnBackFillComplete(IBarSet*) override { ++complete; }
    void OnCIDApplied(IBarSet*) override {}
    void OnCIDPending(IBarSet*) override {}
    void OnBarUpdate(IBarSet*, IBar* bar) override { last = bar->GetLast(); }
    void OnBarError(IBarSet*, int) override {}
    int complete = 0;
    double last = 0;
};

// An answer with minute bars, in parts of that many; each part newest first, the oldest part first.
std::vector<std::string> MakeAnswer(int barsInPart) {
    std::vector<std::string> parts;
    for (int first = 0; first < kBars; first += barsInPart) {
        const int count = std::min(barsInPart, kBars - first);
        std::string part(kHead + size_t(count) * kRecord, '\0');
        Put32le(&part[8], first + count == kBars ? 0x10000000 : 0);
        Put32le(&part[16], INT32_MAX);
        Put32le(&part[20], 1);
        std::copy_n("XYZ", 3, &part[32]);
        Put32le(&part[68], uint32_t(count));
        for (int i = 0; i < count; ++i) {
            char* const record = &part[kHead + size_t(count - 1 - i) * kRecord];
            Put32le(record, uint32_t(kEnd - (kBars - first - i) * 60));
            Put32le(record + 4, 1);
            for (int price = 0; price < 4; ++price) PutDoubleLe(record + 16 + 8 * price, 40 + i % 100 * 0.01);
            Put32le(record + 48, 1000);
        }
        parts.push_back(std::move(part));
    }
    return parts;
}

class Chart {
public:
    Chart() {
        SetTestClock(kEnd, 0);
        manager.Start("user", "secret", 1, 0);
        for (const auto service : {tolbrin::kQuotes, tolbrin::kSecondTicks}) tolbrin.Connect(service);
        manager.GetQuoteMgr()->ReadMessages(0);
        manager.GetSecondTickMgr()->ReadMessages(0);
    }
    ~Chart() {
        manager.Stop();
        ClearTestClock();
    }
    void Subscribe(int sessionEnd = 23) {
        BarSubscriptionOptions options;
        options.SetStartTime(kEnd - (kBars + 1) * 60).SetSessionEnd(sessionEnd, 59);
        tolbrin.ForgetCalls();
        set = manager.SubscribeBars("XYZ", IBar::EINTERVAL(1), &listener, &options);
    }
    void Answer(std::vector<std::string>& parts) {
        const uint32_t id = uint32_t(tolbrin.Calls("RequestBars").back().id);
        for (std::string& part : parts) {
            Put32le(&part[24], id);
            manager.GetSecondTickMgr()->OnMessage(83, 0, "", 0, part.data(), int(part.size()));
        }
    }
    void Unsubscribe() { manager.UnsubscribeBars(set, &listener); }

    FakeTolbrin tolbrin;
    CInternalManager manager;
    Listener listener;
    IBarSet* set = nullptr;
};

void FillBars(benchmark::State& state) {
    Chart chart;
    auto answer = MakeAnswer(int(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        chart.Subscribe(int(state.range(1)));
        state.ResumeTiming();
        chart.Answer(answer);
        state.PauseTiming();
        if (chart.set->GetCount() < kBars / 2) state.SkipWithError("bars are missing");
        chart.Unsubscribe();
        state.ResumeTiming();
    }
}
BENCHMARK(FillBars)->Args({kBars, 23})->Args({1000, 23})->Args({1000, 17})->Unit(benchmark::kMillisecond);

// The same records, read and kept by nothing but a loop.
void PlainTwin(benchmark::State& state) {
    struct Bar {
        int32_t start;
        double prices[4];
        uint32_t volume;
    };
    const auto answer = MakeAnswer(kBars);
    for (auto _ : state) {
        std::vector<Bar> bars;
        for (size_t i = kBars; i-- > 0;) {
            ByteReader in(answer[0].data() + kHead + i * kRecord, kRecord);
            Bar bar{in.I32(), {}, 0};
            in.Skip(12);
            for (double& price : bar.prices) price = in.Double();
            bar.volume = in.U32();
            bars.push_back(bar);
        }
        benchmark::DoNotOptimize(bars.data());
    }
}
BENCHMARK(PlainTwin)->Unit(benchmark::kMillisecond);

// One trade into a series of that many bars.
void LiveUpdate(benchmark::State& state) {
    Chart chart;
    auto answer = MakeAnswer(kBars);
    chart.Subscribe();
    chart.Answer(answer);
    if (state.range(0) < kBars) chart.set->ShrinkToCount(uint32_t(state.range(0)), 1);
    const std::string trade = FakeRecords()
                                  .Char(1, 'B')
                                  .Text(13, "XYZ")
                                  .Text(17, "B@@@@H")
                                  .Double(19, 43)
                                  .Int(28, 100)
                                  .Time(15, kEnd)
                                  .Time(16, kEnd)
                                  .End()
                                  .Data();
    for (auto _ : state) chart.manager.GetQuoteMgr()->OnMessage(28, 0, "", 0, trade.data(), int(trade.size()));
    if (chart.listener.last != 43) state.SkipWithError("no update came");
    chart.Unsubscribe();
}
BENCHMARK(LiveUpdate)->Arg(100)->Arg(kBars);

} // namespace
