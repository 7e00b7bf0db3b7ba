// A row for each indicator, with four ratios:
//   twin        from the request until the last of 100,000 values can be read, against a plain loop
//   length200   the same request with length 200, against length 20
//   trade, bar  a live trade and a new bar on 100,000 bars, against 1,000
#include "client/bench/IndicatorTwins.h"
#include "client/include/SnapshotSet.h"
#include "client/refdata/MarketTime.h"
#include "platform/core/include/Text.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedRecords.h"
#include "tests/support/bench/HeapPages.h"

namespace {

constexpr int kManyBars = 100'000, kFewBars = 1000; // as many as each needs to have values

struct Row {
    const char* call; // with the length
    twins::Twin* twin;
    bool daily = false;
};
constexpr Row kRows[] = {
    {"MA(XYZ,Close,%d,0)", twins::Average},
    {"DDO(XYZ,Close,%d,0)", twins::Average},
    {"WLAB(XYZ,Close,%d,0)", twins::Average},
    {"EMA(XYZ,Close,%d,0)", twins::Exponential},
    {"AMA(XYZ,Close,%d,2,30)", twins::Adaptive},
    {"BB(XYZ,Close,%d,2)", twins::Bollinger},
    {"KE(XYZ,Close,%d,0,2,0)", twins::Keltner},
    {"PRC(XYZ,%d,0)", twins::PriceRange},
    {"FTC(XYZ,%d,0,10)", twins::FloatChannel, true},
    {"ATR(XYZ,%d,0)", twins::TrueRange},
    {"ADX(XYZ,%d,14)", twins::Directional},
    {"CHOP(XYZ,%d)", twins::Choppiness},
    {"VOLAEVM(XYZ,%d)", twins::Volatility},
    {"CCI(XYZ,Close,%d)", twins::ChannelIndex},
    {"CYC(XYZ,Close,%d,0,0)", twins::ChannelIndex},
    {"MACD(XYZ,Close,12,%d,9,0)", twins::Macd},
    {"PPO(XYZ,Close,12,%d,9,0)", twins::Ppo},
    {"MOM(XYZ,Close,%d,0)", twins::Momentum},
    {"RSI(XYZ,%d)", twins::Rsi},
    {"STOC(XYZ,%d,3,3)", twins::Stochastic},
    {"SRSI(XYZ,14,%d,3,3)", twins::StochasticRsi},
    {"TSV(XYZ,14,%d,3,3)", twins::Tsv},
    {"WMSR(XYZ,%d,3)", twins::Williams},
    {"OBV(XYZ)", twins::OnBalance},
    {"ADI(XYZ)", twins::Accumulation},
    {"MFLOI(XYZ,%d)", twins::MoneyFlow},
    {"IDAY(XYZ)", twins::DayVolume},
    {"VWAP(XYZ)", twins::DayAverage},
    {"JMA(XYZ,Close,%d,0)", twins::Jma},
    {"VEL(XYZ,Close,%d,0)", twins::Velocity},
    {"DMX(XYZ,%d)", twins::Dmx},
    {"ZIG(XYZ,High,Low,%d,0)", twins::ZigZag},
    {"PSAR(XYZ,Close,0.02,0.02,0.2,2,0,0,0)", twins::Sar},
    {"PVT(XYZ,D,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0)", twins::Pivots},
};

template <class F> double Seconds(F work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void KeepLeast(double& least, double value) { least = std::min(least, value); }

// A bar operator that holds its bars.
class Chart {
public:
    Chart(const Row& row, int count) : m_row(row) {
        m_session.serverTime = 3234230100u; // a Friday, 10:30
        m_session.globals.m_LogonSettings.UseZentrik = m_session.globals.m_bMaintainZentrikConnection = 1;
        m_session.globals.m_pQuillmod = &m_manager;
        m_session.AddSymbol("NYSE:XYZ");
        m_bars = Create("XYZ");
        m_bars->OnSize(1 - count, 0);
        m_quote.reset(m_session.CreateSnapshotSet("XYZ"));
        m_quote->Init();
        constexpr int kSharesField = 60015;
        ScriptedQuillmod::Quote& source = m_manager.quotes.begin()->second;
        source.quote->numbers = {
            {IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_BASE_CODE, 'N'}, {kSharesField, 100 * twins::kSharesPerPercent}};
        source.Update();

        std::vector<ScriptedBar> history;
        for (int32_t record = 1 - count; record <= 0; ++record) {
            const ScriptedBar& bar = history.emplace_back(BarAt(record));
            arrays.open.push_back(bar.open);
            arrays.high.push_back(bar.high);
            arrays.low.push_back(bar.low);
            arrays.close.push_back(bar.last);
            arrays.volume.push_back(bar.volume);
            arrays.typical.push_back((bar.high + bar.low + bar.last) / 3);
            arrays.day.push_back(bar.start / 86400);
        }
        m_manager.LastSet().BackFill(history);
    }

    double TimeRequest(int length) {
        m_study.reset();
        m_session.Step();
        return Seconds([&] {
            m_study = Create(Format(m_row.call, length));
            m_study->OnSize(-100, 0);
            while (m_session.GetOperatorMgr().TakeTurn()) {}
        });
    }
    bool HasValues() const { return m_study->GetMaxDoubleInField(-100, 0, 0) != 0 || m_study->GetMinDoubleInField(-100, 0, 0) != 0; }
    double TimeUpdates(bool newBars) {
        std::vector<ScriptedBar> updates;
        for (int i = 0; i < 50; ++i) updates.emplace_back(BarAt(m_newest += newBars)).last += 0.01 * (i % 2);
        return Seconds([&] {
            for (const ScriptedBar& bar : updates) m_manager.LastSet().Update(bar);
        });
    }

    twins::Bars arrays;

private:
    std::unique_ptr<TRecordSet> Create(const std::string& body) {
        const std::string request = body + (m_row.daily ? ",D" : ",1");
        return std::unique_ptr<TRecordSet>(m_session.GetOperatorMgr().CreateTRecordSet(request.c_str(), TRecordSet::WholeSeries));
    }
    ScriptedBar BarAt(int32_t record) const { // the same in both charts
        static const auto prices = ScriptedRecords::Bars(kManyBars + 2000);
        const ScriptedRecords::Record& bar = prices[size_t(kManyBars + record)];
        uint32_t time = 0;
        m_bars->GetETime(record, TRecordSet::OpenTime, &time);
        const int64_t start = m_row.daily ? MarketDateToUtc(ETime(time).GetDate()) : MarketToUtc(time);
        return {int32_t(start), bar[0], bar[1], bar[2], bar[3], uint32_t(bar[4] / 10)};
    }

    const Row& m_row;
    ScriptedQuillmod m_manager;
    ScriptedSession m_session;
    std::unique_ptr<TRecordSet> m_bars, m_study;
    std::unique_ptr<SnapshotSet> m_quote;
    int32_t m_newest = 0;
};

struct Times {
    double request = HUGE_VAL, longRequest = HUGE_VAL, twin = HUGE_VAL, trade = HUGE_VAL, bar = HUGE_VAL;
};

Times Measure(benchmark::State& state, const Row& row, int count) {
    constexpr int kTries = 15;
    Chart chart(row, count);
    Times least;
    for (int i = 0; i < kTries; ++i) {
        KeepLeast(least.longRequest, chart.TimeRequest(200));
        KeepLeast(least.request, chart.TimeRequest(20));
    }
    if (!chart.HasValues()) state.SkipWithError("no values");
    for (int i = 0; i < kTries; ++i) {
        twins::Outputs outputs;
        KeepLeast(least.twin, Seconds([&] { outputs = row.twin(chart.arrays, 20); }));
    }
    std::vector<double> bars; // each try takes other ones of the day, whose first may cost less than its last
    for (int i = 0; i < 2 * kTries; ++i) {
        bars.push_back(chart.TimeUpdates(true));
        for (int k = 0; k < 10; ++k) KeepLeast(least.trade, chart.TimeUpdates(false));
    }
    std::ranges::sort(bars);
    least.bar = bars[bars.size() / 4];
    return least;
}

void Indicator(benchmark::State& state, const Row& row) {
    KeepHeapPages();
    constexpr int kManyDays = 9000; // bars have no times before 1970
    for (auto _ : state) {
        const Times many = Measure(state, row, row.daily ? kManyDays : kManyBars), few = Measure(state, row, kFewBars);
        state.SetIterationTime(many.request);
        state.counters = {{"twin", many.request / many.twin},
                          {"length200", many.longRequest / many.request},
                          {"trade", many.trade / few.trade},
                          {"bar", many.bar / few.bar}};
    }
}

const bool s_registered = [] {
    for (const Row& row : kRows)
        benchmark::RegisterBenchmark(("Indicator/" + Split(row.call, '(')[0]).c_str(), Indicator, row)
            ->Iterations(1)
            ->UseManualTime()
            ->Unit(benchmark::kMicrosecond);
    return true;
}();

} // namespace
