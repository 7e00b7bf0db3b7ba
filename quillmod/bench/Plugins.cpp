// Derived series, each beside a plain twin or beside itself at another size.
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/history/BarSet.h"
#include "quillmod/history/HistMgr.h"
#include "quillmod/include/TickPlayback.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/plugins/ticks/TickReader.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "tests/support/bench/HeapPages.h"
#include "tests/support/bench/ThreadTime.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <ranges>

namespace {

constexpr int kMillion = 1000000;
constexpr int32_t kNow = 1456844400; // 1 March 2016, 15:00

struct Listener final : IBarListener, IQuoteListener {
    void OnBackFill(IBarSet*) override {}
    void OnBackFillComplete(IBarSet*) override { ++complete; }
    void OnCIDApplied(IBarSet*) override {}
    void OnCIDPending(IBarSet*) override {}
    void OnBarUpdate(IBarSet*, IBar*) override { ++updates; }
    void OnBarError(IBarSet*, int) override {}
    void OnQuoteUpdate(IQuote*) override { ++updates; }
    int complete = 0, updates = 0;
};

struct Host {
    explicit Host(std::initializer_list<int> settings = {}) {
        SetTestClock(kNow, 0);
        for (const int setting : settings) manager.SetIntSetting(setting, 1);
        manager.Start("user", "secret", 1, 0);
        for (const auto service : {tolbrin::kQuotes, tolbrin::kHistory}) tolbrin.Connect(service);
        manager.GetQuoteMgr()->ReadMessages(0);
        manager.GetHistMgr()->ReadMessages(0);
    }
    ~Host() {
        manager.Stop();
        ClearTestClock();
    }
    void Play(const FakeRecords& record) {
        manager.GetQuoteMgr()->OnMessage(28, 0, "", 0, record.Data().data(), int(record.Data().size()));
    }

    FakeTolbrin tolbrin;
    CInternalManager manager;
    Listener listener;
};

// --- Tick-based bars ---

// All within yesterday, which is the hardest case for range bars.
std::deque<LiteTick> MakeTicks(int count) {
    std::deque<LiteTick> ticks;
    const int32_t start = kNow / kSecondsPerDay * kSecondsPerDay - kSecondsPerDay;
    for (int i = 0; i < count; ++i)
        ticks.emplace_back(start + int32_t(int64_t(i) * kSecondsPerDay / count), 50 + std::abs(i / 16 % 200 - 100) * 0.01,
                           100 + i % 7 * 100);
    return ticks;
}

constexpr struct {
    const char* symbol;
    IBar::EINTERVAL interval;
    double value;
} kKinds[] = {{"XYZ,100,T,false", IBar::kTicks, 100},
              {"XYZ,30,S,false", IBar::kSeconds, 30},
              {"XYZ,50000,V,false", IBar::kVolume, 50000},
              {"XYZ,3,P,false", IBar::kPriceChange, 3},
              {"XYZ,0.25,R,false", IBar::kRange, 0.25}};

void TicksToBars(benchmark::State& state) {
    const auto& kind = kKinds[state.range(0)];
    const std::deque<LiteTick> ticks = MakeTicks(kMillion);
    for (auto _ : state) {
        const auto builder = CreateTickBasedBarBuilder(kind.interval, kind.value, {0, 0});
        benchmark::DoNotOptimize(TickReader(ticks, {}).BuildDay(*builder, 0, kMillion, kMillion).size());
    }
}
BENCHMARK(TicksToBars)->DenseRange(0, 4)->Unit(benchmark::kMillisecond);

void TicksToBarsTwin(benchmark::State& state) {
    struct Bar {
        double open, high, low, last;
        int64_t volume;
    };
    const std::deque<LiteTick> ticks = MakeTicks(kMillion);
    for (auto _ : state) {
        std::vector<Bar> bars;
        int count = 0;
        for (const LiteTick& tick : ticks) {
            const double price = tick.GetPrice();
            if (count++ % 100 == 0) bars.push_back({price, price, price, price, 0});
            Bar& bar = bars.back();
            bar = {bar.open, std::max(bar.high, price), std::min(bar.low, price), price, bar.volume + tick.GetTradeSize()};
        }
        benchmark::DoNotOptimize(bars.data());
    }
}
BENCHMARK(TicksToBarsTwin)->Unit(benchmark::kMillisecond);

// A host's tick plug-in and its one set, which shows as many more of its ticks as it is asked for.
struct TickSource final : ITicSetPlugin, ITicSet {
    explicit TickSource(int count) : ITicSet(1), ticks(MakeTicks(count)) {}
    int CanHandleSymbol(const char*) override { return 1; }
    ITicSet* SubscribeTics(const char*, ITicListener* first, ITicSubscriptionOptions*) override {
        listener = first;
        hidden = int(ticks.size());
        RequestTicsBefore(0, 2000);
        return this;
    }
    int UnsubscribeTics(ITicSet*, ITicListener*) override { return 1; }
    void AnswerAll() {
        while (asked) {
            hidden -= std::min(hidden, std::exchange(asked, 0));
            listener->OnTicBackFill(this);
            listener->OnTicBackFillComplete(this);
        }
    }

    const char* GetSymbol() const override { return "XYZ"; }
    int GetCount() const override { return int(ticks.size()) - hidden; }
    ITic* GetTic(int index) const override { return &ticks[size_t(hidden + index)]; }
    int RequestTicsBefore(int32_t, int count) override { return asked = count; }
    int RequestTicsFrom(int32_t) override { return 0; }
    int IsMoreAvailable() const override { return 0; }
    void ShrinkToTime(int32_t, bool) override {}
    void ShrinkToCount(uint32_t, bool) override {}
    int32_t GetLastTime() const override { return ticks.back().GetTime(); }
    int32_t GetFirstTime() const override { return GetTic(0)->GetTime(); }
    int IsComplete() const override { return !asked; }
    int GetLastError() const override { return 0; }

    mutable std::deque<LiteTick> ticks;
    ITicListener* listener = nullptr;
    int hidden = 0, asked = 0;
};

IBarSet* LoadAll(Host& host, TickSource& source, const char* symbol) {
    BarSubscriptionOptions options;
    options.SetStartTime(1);
    IBarSet* const set = host.manager.SubscribeBars(symbol, IBar::kTicks, &host.listener, &options);
    source.AnswerAll();
    return set;
}

// Round by round, backward and then forward.
void LoadTickBasedSet(benchmark::State& state) {
    TickSource source(int(state.range(1)));
    Host host;
    host.manager.AddTicSetPlugin(&source);
    for (auto _ : state) host.manager.UnsubscribeBars(LoadAll(host, source, kKinds[state.range(0)].symbol), &host.listener);
    if (host.listener.complete != state.iterations()) state.SkipWithError("a set did not complete");
}
BENCHMARK(LoadTickBasedSet)->ArgsProduct({{0, 4}, {kMillion, 2 * kMillion}})->Unit(benchmark::kMillisecond);

void LiveTickInto(benchmark::State& state) {
    TickSource source(int(state.range(0)));
    Host host;
    host.manager.AddTicSetPlugin(&source);
    IBarSet* const set = LoadAll(host, source, "XYZ,1,T,false");
    LiteTick tick(kNow, 50, 100);
    for (auto _ : state) {
        source.listener->OnTicUpdate(&source, &tick);
        set->ShrinkToCount(uint32_t(state.range(0)), 0);
    }
    host.manager.UnsubscribeBars(set, &host.listener);
}
BENCHMARK(LiveTickInto)->Arg(1000)->Arg(100000);

// --- Compression ---

// With the second argument each update is a new minute.
void CompressedUpdate(benchmark::State& state) {
    struct Source final : IBarSetPlugin {
        int CanHandleSymbol(const char*, IBar::EINTERVAL) override { return 1; }
        IBarSet* SubscribeBars(const char*, IBar::EINTERVAL, IBarListener* first, IBarSubscriptionOptions*) override {
            listener = first;
            return minutes;
        }
        int UnsubscribeBars(IBarSet*, IBarListener*) override { return 1; }
        BarSet* minutes = nullptr;
        IBarListener* listener = nullptr;
    } source;
    Host host;
    BarSet minutes(&host.manager, "XYZ", IBar::EINTERVAL(1), false, 0, 0);
    source.minutes = &minutes;
    CGenericBar bar;
    const auto addMinute = [&] {
        bar.SetStartTime(bar.GetStartTime() + kSecondsPerMinute);
        minutes.AddBar(bar);
    };
    for (int i = 0; i < state.range(0); ++i) addMinute();
    const std::unique_ptr<IBarSetPlugin> plugin(host.manager.CreateCompressionBarSetPlugin(&source, 2));
    plugin->SubscribeBars("XYZ", IBar::EINTERVAL(5), &host.listener, nullptr);
    for (auto _ : state) {
        if (state.range(1)) addMinute();
        source.listener->OnBarUpdate(&minutes, minutes.GetLastBar());
    }
}
BENCHMARK(CompressedUpdate)->ArgsProduct({{1000, 100000}, {0, 1}})->Iterations(1000);

// --- Continuous contracts ---

// The weekdays that a request for history asks for.
ByteWriter DaysFor(const FakeTolbrin::Call& request) {
    constexpr size_t kPeriodAt = 160, kRecordSize = 116;
    std::vector<int32_t> dates;
    const auto wantsMore = [&](int32_t day) {
        return request.count ? int(dates.size()) < request.count : day >= YyyymmddToEpochSeconds(request.start);
    };
    for (int32_t day = YyyymmddToEpochSeconds(request.end); wantsMore(day); day -= kSecondsPerDay)
        if (PreviousWeekday(day) == day) dates.push_back(EpochSecondsToYyyymmdd(day));
    ByteWriter out;
    out.I32(0);
    out.I32(int(dates.size()));
    out.Zeros(kPeriodAt - out.Size());
    for (const int value : {0, 1, 0, int(request.id)}) out.I32(value);
    for (const int32_t date : std::views::reverse(dates)) {
        const size_t begin = out.Size();
        out.I32(date);
        out.Zeros(4);
        for (int value = 0; value < 5; ++value) out.Double(100);
        out.Zeros(begin + kRecordSize - out.Size());
    }
    return out;
}

// Only the time inside the library counts. By the delivered rules ES rolls four times a year and is adjusted.
void TenYearsOfDays(benchmark::State& state, const char* symbol) {
    constexpr int kDays = 2600;
    KeepHeapPages(); // what is given back ends at the next pump, which doesn't come here
    Host host({kSettingContinuousContracts});
    host.manager.SetStringSetting(kTextRollPreferences, (InstallFolder() + "sample").c_str());
    for (auto _ : state) {
        double spentMs = 0;
        const auto timed = [&](auto call) {
            const double begin = ThreadMs();
            call();
            spentMs += ThreadMs() - begin;
        };
        BarSubscriptionOptions options;
        options.SetBarCount(kDays).SetRealTime(0).SetEndTime(kNow - 2 * kSecondsPerDay);
        IBarSet* set = nullptr;
        host.tolbrin.ForgetCalls();
        timed([&] { set = host.manager.SubscribeBars(symbol, IBar::kDaily, &host.listener, &options); });
        for (auto calls = host.tolbrin.Calls(); !calls.empty(); calls = host.tolbrin.Calls()) {
            host.tolbrin.ForgetCalls();
            for (const FakeTolbrin::Call& call : calls) {
                if (call.function == "Request") {
                    FakeRecords image;
                    image.Char(1, 'H').Text(13, call.text.ends_with("[FA]") ? "ES H6" : call.text).Text(397, "ES 1!").End();
                    timed([&] { host.Play(image); });
                } else if (call.function.starts_with("RequestHistory")) {
                    const ByteWriter days = DaysFor(call);
                    timed([&] { host.manager.GetHistMgr()->OnMessage(77, 0, "", 0, days.Data(), int(days.Size())); });
                }
            }
        }
        if (set->GetCount() < kDays) state.SkipWithError("days are missing");
        host.manager.UnsubscribeBars(set, &host.listener);
        state.SetIterationTime(spentMs / 1000);
    }
}
BENCHMARK_CAPTURE(TenYearsOfDays, Continuous, "ES 1!")->UseManualTime()->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(TenYearsOfDays, OneContract, "ES H6")->UseManualTime()->Iterations(200)->Unit(benchmark::kMillisecond);

// --- Many symbols ---

// Without an argument straight at the feed, as if there were no plug-ins.
void SubscribeStocks(benchmark::State& state) {
    std::vector<std::string> symbols;
    for (int i = 0; i < 10000; ++i) symbols.push_back(Format("S%d", i));
    for (auto _ : state) {
        state.PauseTiming();
        std::optional<Host> host;
        host.emplace<std::initializer_list<int>>(
            {kSettingContinuousContracts, kSettingHashQuotes, kSettingServerContinuousContracts, kSettingForwards});
        CQuoteMgr& feed = *host->manager.GetQuoteMgr();
        state.ResumeTiming();
        for (const std::string& symbol : symbols)
            benchmark::DoNotOptimize(state.range(0) ? host->manager.SubscribeQuote(symbol.c_str(), &host->listener, 1)
                                                    : feed.SubscribeQuote(symbol.c_str(), &host->listener, 1));
        state.PauseTiming();
        host.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(SubscribeStocks)->Arg(0)->Arg(1)->Iterations(100)->Unit(benchmark::kMillisecond);

// A quote and a bar set of each, subscribed, converted and given back.
void OptionSeries(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        std::optional<Host> host(std::in_place);
        state.ResumeTiming();
        std::vector<std::pair<IQuote*, IBarSet*>> series;
        for (int strike = 1; strike <= state.range(0); ++strike) {
            const std::string name = Format("IBM APR%dC", strike);
            series.emplace_back(host->manager.SubscribeQuote(name.c_str(), &host->listener, 1),
                                host->manager.SubscribeBars(name.c_str(), IBar::EINTERVAL(5), &host->listener, nullptr));
            host->Play(FakeRecords().Char(1, 'Z').Text(13, "VESKCOMMAND_OPT(L2S_" + name + ')').Text(131, Format("R%d DT", strike)).End());
        }
        for (const auto& [quote, bars] : series) {
            host->manager.UnsubscribeQuote(quote, &host->listener);
            host->manager.UnsubscribeBars(bars, &host->listener);
        }
        state.PauseTiming();
        host.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(OptionSeries)->Arg(100)->Arg(1000)->Iterations(30)->Unit(benchmark::kMillisecond);

// --- Playback ---

struct TickFile {
    TickFile() {
        std::string text;
        for (int i = 0; i < kMillion; ++i) {
            const std::string time = Format("160301,%02d%02d%02d", i / 20 / 3600, i / 20 / 60 % 60, i / 20 % 60);
            text +=
                i % 2 ? Format("T,%s,57.%02d,1400,PSE\n", time, i % 100) : Format("Q,%s,57.%02d,58.20,400,400,BOS,NYSE\n", time, i % 100);
        }
        if (!WriteWholeFile(path, text)) throw std::runtime_error("no room for the tick file");
    }
    ~TickFile() { std::remove(path.c_str()); }
    const std::string path = TempFile("ticks");
};

void FastForward(benchmark::State& state) {
    const TickFile file;
    Host host;
    TickPlaybackPlugin player(&host.manager);
    player.addSymbol("XYZ", file.path.c_str());
    static_cast<IQuotePlugin&>(player).SubscribeQuote("XYZ", &host.listener, 0);
    for (auto _ : state) {
        player.Reset("XYZ");
        player.FastForward("XYZ", TickPlaybackFastForward("10000"));
    }
    if (host.listener.updates < kMillion) state.SkipWithError("records are missing");
}
BENCHMARK(FastForward)->Unit(benchmark::kMillisecond);

void FastForwardTwin(benchmark::State& state) {
    const TickFile ticks;
    for (auto _ : state) {
        const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(ticks.path.c_str(), "r"), std::fclose);
        double sum = 0;
        for (char line[1024]; std::fgets(line, sizeof line, file.get());) {
            char* at = line + 1;
            for (int field = 0; field < (line[0] == 'T' ? 4 : 6); ++field) {
                const bool isPrice = field == 2 || (field == 3 && line[0] == 'Q');
                sum += isPrice ? std::strtod(at + 1, &at) : double(std::strtol(at + 1, &at, 10));
            }
        }
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(FastForwardTwin)->Unit(benchmark::kMillisecond);

} // namespace
