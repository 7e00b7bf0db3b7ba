// Whatever happens to the bars, every indicator's values are those of its plain formula over the bars that are there now.
#include "client/indicators/tests/PlainFormulas.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedRecords.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using namespace plain;
using B = const Bars&;

constexpr int kRecords = 260, kFloatField = 60015;
constexpr double kFloat = 200'000;

// Half-hour bars of which only a stretch is shown, so that it can grow and shrink at both ends.
class Tape : public ScriptedRecords {
public:
    Tape(ScriptedSession& session, uint32_t interval, double shift) : ScriptedRecords(session, interval), m_shift(shift) {
        fields.push_back("AvgHLC");
        Add(Bars(kRecords));
        m_origin = m_dataFirst;
        for (int i = 0; i < kRecords; ++i) Draw(i);
        for (int i = 120; i < 150; ++i) At(i) = {1.1, 1.1, 1.1, 1.1, i < 140 ? 0.0 : 100.0, 1.1}; // flat, far from the rest
        for (int i = 170; i < 188; ++i) At(i) = Record(6, kNone);
        m_count = 0;
        Tell(100, 200);
    }

    void ChangeAtRandom(int step) {
        const int first = m_dataFirst - m_origin, last = m_dataLast - m_origin, some = first + int(m_random() % (last - first));
        switch (step % 8) {
        case 0: return Draw(last), Tell(last, last);
        case 1: return Tell(last + 1, last + 1);
        case 2: return Draw(some), Tell(some, some);
        case 3: return Tell(std::max(first - 30, 0), first);
        case 4: return Draw(last), Tell(last, last + 9);
        case 5: return At(last) = Record(6, kNone), Tell(last, last);
        case 6: return Draw(last - 1), Tell(last - 1, last);
        default:
            Draw(some);
            m_count = 0; // a reset that takes records from one end or both
            Tell(first + step / 8 % 2 * 7, last - 3);
            NotifyReset();
        }
    }

    plain::Bars Shown() {
        plain::Bars bars;
        for (int32_t record = m_dataFirst; record <= m_dataLast; ++record) {
            int field = 0;
            for (Series* series : {&bars.open, &bars.high, &bars.low, &bars.close, &bars.volume, &bars.typical})
                series->push_back(At(record - m_origin)[field++]);
            uint32_t time = 0;
            GetETime(record, TRecordSet::OpenTime, &time);
            bars.times.push_back(time);
        }
        return bars;
    }

private:
    void Tell(int first, int last) { OnDataChanged(m_origin + first, m_origin + last, 0); }
    void Draw(int i) {
        Record bar = Bars(1, 50 + std::sin(i / 7.0), 0.01, m_random())[0]; // in tenths, so that moves are often equal
        for (int field = 0; field < 4; ++field) bar[field] = std::round((bar[field] + m_shift) * 10) / 10;
        bar.push_back((bar[1] + bar[2] + bar[3]) / 3);
        if (m_random() % 8 == 0) bar[m_random() % 6] = kNone;
        At(i) = m_random() % 12 == 0 ? Record(6, kNone) : bar;
    }

    const double m_shift;
    int32_t m_origin = 0;
    std::mt19937 m_random{7};
};

struct TapeSession : ScriptedSession {
    Tape* tape = nullptr;
    TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode) override {
        const bool isTape = request.GetType() == OP_BAR || request.GetType() == OP_DAILYBAR;
        return isTape ? tape->MakeSet(mode).release() : ScriptedSession::CreateTRecordSetFromExpr(request, mode);
    }
};

Fields One(const char* name, Series values) { return {{name, std::move(values)}}; }
Fields StochasticOf(const Series& values) { return Stochastic(values, values, values, 6, 3, 2, "Srsi"); }

struct Case {
    const char* call;
    Fields (*expected)(B);
    int offset = 0;
};
const Case kCases[] = {
    {"MA(XYZ,Close,10,0)", [](B b) { return One("MA", Average(b.close, 10)); }},
    {"MA(XYZ,Open,1,3)", [](B b) { return One("MA", b.open); }, 3},
    {"DDO(XYZ,High,7,-4)", [](B b) { return One("DDO", Average(b.high, 7)); }, -4},
    {"WLAB(XYZ,Volume,2)", [](B b) { return One("Wlab", Average(b.volume, 2)); }},
    {"EMA(XYZ,Close,9,-2)", [](B b) { return One("EMA", Exponential(b.close, 9)); }, -2},
    {"AMA(XYZ,Close,10,2,30)", [](B b) { return One("AMA", Adaptive(b.close, 10, 2, 30)); }},
    {"AMA(XYZ,Close,1,2,30)", [](B b) { return One("AMA", Adaptive(b.close, 2, 2, 30)); }},
    {"BB(XYZ,Close,12,2.5)", [](B b) { return Bollinger(b.close, 12, 2.5); }},
    {"BB(XYZ,Close,1,2)", [](B b) { return Bollinger(b.close, 1, 2); }},
    {"KE(XYZ,Open,8,0,1.5,0)", [](B b) { return Keltner(b, Average(b.open, 8), 8, 1.5); }},
    {"KE(XYZ,Close,8,0,2,1)", [](B b) { return Keltner(b, Exponential(b.close, 8), 8, 2); }},
    {"PRC(XYZ,9,1)", [](B b) { return PriceRange(b, 9); }, 1},
    {"FTC(XYZ,60,2,3)", [](B b) { return FloatChannel(b, kFloat * 0.6, kFloat * 0.03); }, 2},
    {"ATR(XYZ,14,2)", [](B b) { return One("ATR", AverageTrueRange(b, 14)); }, 2},
    {"ADX(XYZ,7,5)", [](B b) { return Directional(b, 7, 5); }},
    {"ADX(XYZ,1,1)", [](B b) { return Directional(b, 1, 1); }},
    {"CHOP(XYZ,8)", [](B b) { return Choppiness(b, 8); }},
    {"VOLAEVM(XYZ,3)", [](B b) { return One("VOLAEVM", Volatility(b)); }},
    {"CCI(XYZ,AvgHLC,11)", [](B b) { return ChannelIndex(b.typical, 11, "CCI"); }},
    {"CYC(XYZ,Close,5,1,0)", [](B b) { return ChannelIndex(b.close, 5, "CyclesOverlay"); }},
    {"MACD(XYZ,Close,5,12,4)", [](B b) { return Convergence(b.close, 5, 12, 4, false, "MACD"); }},
    {"MACD(XYZ,Close,12,5,4,1)", [](B b) { return Convergence(b.close, 12, 5, 4, true, "MACD"); }},
    {"PPO(XYZ,Close,5,12,4,0)", [](B b) { return Convergence(b.close, 5, 12, 4, false, "PPO"); }},
    {"PPO(XYZ,Volume,5,12,4,1)", [](B b) { return Convergence(b.volume, 5, 12, 4, true, "PPO"); }},
    {"MOM(XYZ,Close,6)", [](B b) { return One("Momentum", Momentum(b.close, 6, 0)); }},
    {"MOM(XYZ,Volume,6,1)", [](B b) { return One("Momentum", Momentum(b.volume, 6, 1)); }},
    {"MOM(XYZ,Close,5,1)", [](B b) { return One("Momentum", Momentum(b.close, 5, 1)); }},
    {"MOM(XYZ,Close,1,3)", [](B b) { return One("Momentum", Momentum(b.close, 1, 3)); }},
    {"RSI(XYZ,14)", [](B b) { return Rsi(b.close, 14); }},
    {"RSI(XYZ,1)", [](B b) { return Rsi(b.close, 1); }},
    {"STOC(XYZ,9,3,4)", [](B b) { return Stochastic(b.high, b.low, b.close, 9, 3, 4, "Stoc"); }},
    {"STOC(XYZ,1,0,0)", [](B b) { return Stochastic(b.high, b.low, b.close, 1, 1, 1, "Stoc"); }},
    {"SRSI(XYZ,8,6,3,2)", [](B b) { return StochasticOf(Rsi(b.close, 8)["RSI"]); }},
    {"TSV(XYZ,8,6,3,2)", [](B b) { return StochasticOf(OnBalance(b)); }},
    {"WMSR(XYZ,9,3)", [](B b) { return Williams(b, 9, 3); }},
    {"OBV(XYZ)", [](B b) { return One("OBV", OnBalance(b)); }},
    {"ADI(XYZ)", [](B b) { return One("ADI", Accumulation(b)); }},
    {"MFLOI(XYZ,6)", [](B b) { return MoneyFlow(b, 6); }},
    {"IDAY(XYZ)", [](B b) { return One("IDayVolume", DayVolume(b)); }},
    {"VWAP(XYZ)", [](B b) { return One("Close", DayAverage(b)); }},
    {"JMA(XYZ,Close,7,30,-1)", [](B b) { return One("MA", Jma(b.close, 7, 30)); }, -1},
    {"VEL(XYZ,Close,7)", [](B b) { return One("VEL", Velocity(b.close, 7)); }},
    {"DMX(XYZ,5)", [](B b) { return Dmx(b, 5); }},
    {"ZIG(XYZ,High,Low,4)", [](B b) { return ZigZag(b.high, b.low, 4, false); }},
    {"ZIG(XYZ,High,Low,3,1)", [](B b) { return ZigZag(b.high, b.low, 3, true); }},
    {"PSAR(XYZ,Close,0.02,0.02,0.2,6,0,0,0.01)", [](B b) { return Sar(b, 0.02, 0.02, 0.2, 6, false, false, 0.01); }},
    {"PSAR(XYZ,Close,0.3,0.05,0.2,0,1,1,0)", [](B b) { return Sar(b, 0.3, 0.05, 0.2, 0, true, true, 0); }},
    {"PVT(XYZ,D,7,0,0,0,0,0,0,0,0.2,1,0.618,0,0,0,0,0,0,0,0,)", [](B b) { return Pivots(b, false, 0, 0, 1440, 0.618); }},
    {"PVT(XYZ,d,3,1,10,15,1,14,0,0,0,1,0.618,0,0,0,0,0,0,0,0)", [](B b) { return Pivots(b, false, 3, 615, 840, 0.618); }},
    {"PVT(XYZ,W,1,1,11,0,0,0,0,0,0,1,0.618,0,0,0,0,0,0,0,0)", [](B b) { return Pivots(b, true, 1, 660, 1440, 0.618); }},
    {"MA(RSI(XYZ,14),RSI,5,0)", [](B b) { return One("MA", Average(Rsi(b.close, 14)["RSI"], 5)); }},
    {"MA(RSI(XYZ,14),Close,5,0)", [](B b) { return One("MA", Average(Rsi(b.close, 14)["RSI"], 5)); }},
    {"RSI(MA(XYZ,Close,3,2),4)", [](B b) { return Rsi(Average(b.close, 3), 4); }, 2},
    {"EMA(ZIG(XYZ,High,Low,4),close,3,0)", [](B b) { return One("EMA", Exponential(ZigZag(b.high, b.low, 4, false)["Max"], 3)); }},
};

// A host's copy of the values, which it reads only where it is told that they have changed.
struct Mirror : ITRecSetSink {
    std::map<std::pair<int32_t, int16_t>, double> values;
    int32_t reached = kNoRecord;
    void OnChange(TRecordSet* set, int code, int32_t first, int32_t last) override {
        if (code == 2 && set->GetOperator()->IsResetTold()) return;
        if (code == 2) values.clear(), set->GetRecRange(&first, &last);
        reached = last;
        for (int16_t field = 0; field < set->GetOperator()->GetNFields(); ++field)
            for (int32_t record = first; record <= last; ++record)
                if (!set->GetRecDouble(record, field, &values[{record, field}])) values.erase({record, field});
    }
    double At(int32_t record, int16_t field) const { return values.contains({record, field}) ? values.at({record, field}) : NAN; }
};

void Follow(const Case& test, double shift) {
    ScriptedQuillmod manager;
    TapeSession session;
    session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
    session.globals.m_pQuillmod = &manager;
    const bool daily = std::string_view(test.call).starts_with("FTC");
    Tape tape(session, daily ? ETime::kDaily : 30 * ETime::kMinute, shift);
    session.tape = &tape;
    const std::string request = test.call + std::string(daily ? ",D" : ",30");
    const std::unique_ptr<TRecordSet> set(session.GetOperatorMgr().CreateTRecordSet(request.c_str(), TRecordSet::WholeSeries));
    ASSERT_TRUE(set);
    Mirror mirror;
    set->SetSink(&mirror);
    set->OnSize(-50, 0);
    if (daily) { // the float comes after the bars
        ScriptedQuillmod::Quote& source = manager.quotes.begin()->second;
        source.quote->numbers = {{IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_BASE_CODE, 'N'}, {kFloatField, kFloat}};
        source.Update();
        session.GetOperatorMgr().PumpSnapshotOperators();
    }

    int compared = 0;
    for (int step = 0; step < 32; tape.ChangeAtRandom(step++)) {
        ASSERT_GE(mirror.reached, tape.GetDataLast() + std::max(test.offset, 0)) << "step " << step;
        for (const auto& [name, expected] : test.expected(tape.Shown())) {
            const int16_t field = set->GetFieldIx(name.c_str());
            ASSERT_GE(field, 0) << name;
            for (int i = -8; i < std::ssize(expected) + 8; ++i) {
                const double want = i >= 0 && i < std::ssize(expected) ? expected[i] : NAN,
                             got = mirror.At(tape.GetDataFirst() + i + test.offset, field);
                if (std::isfinite(want) ? std::abs(got - want) <= 1e-9 * std::max(std::abs(want), 1.0) && ++compared : std::isnan(got))
                    continue;
                FAIL() << name << " of record " << i << " in step " << step << " is " << got << ", not " << want;
            }
        }
    }
    EXPECT_GT(compared, 30);
}

struct Values : testing::TestWithParam<int> {};

TEST_P(Values, EqualThePlainFormulaAfterEveryChange) {
    for (const double shift : {0.0, -50.2}) { // prices, and a spread about zero
        SCOPED_TRACE(std::string(kCases[GetParam()].call) + (shift < 0 ? " of a spread" : ""));
        Follow(kCases[GetParam()], shift);
    }
}
INSTANTIATE_TEST_SUITE_P(Indicators, Values, testing::Range(0, int(std::size(kCases))));

} // namespace
