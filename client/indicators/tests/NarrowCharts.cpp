// However far back a chart reaches, the same bars have the same values: each indicator asks for so many older records that the one with
// which it began no longer shows.
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedRecords.h"

#include <gmock/gmock.h>

namespace {

constexpr int kLong = 3000, kAll = 4000;

// Has the records that were asked for, and no others.
class Sparing : public ScriptedRecords {
public:
    explicit Sparing(ScriptedSession& session) : ScriptedRecords(session) {
        fields.push_back("AvgHLC");
        std::vector<Record> bars = Bars(kAll);
        for (Record& bar : bars) bar.push_back((bar[1] + bar[2] + bar[3]) / 3);
        Add(std::move(bars));
        m_oldest = m_dataFirst;
        m_newest = m_dataLast;
        m_count = 0;
        OnDataChanged(m_newest, m_newest, 0);
    }
    int OnSize(int, int32_t first, int32_t) override {
        if (first < m_dataFirst) OnDataChanged(std::max(first, m_oldest), m_newest, 0);
        return Complete;
    }

private:
    int32_t m_oldest, m_newest;
};

struct SparingSession : ScriptedSession {
    Sparing* records = nullptr;
    TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode) override {
        return request.GetType() == OP_BAR ? records->MakeSet(mode).release() : ScriptedSession::CreateTRecordSetFromExpr(request, mode);
    }
};

std::vector<double> ValuesInSight(const std::string& call, const char* field, int shown) {
    ScriptedQuillmod manager;
    SparingSession session;
    session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
    session.globals.m_pQuillmod = &manager;
    Sparing records(session);
    session.records = &records;
    const std::unique_ptr<TRecordSet> set(session.GetOperatorMgr().CreateTRecordSet((call + ",5").c_str(), TRecordSet::WholeSeries));
    set->OnSize(1 - shown, 0);
    std::vector<double> values(size_t(shown), 0);
    set->ReadColumn(records.GetDataLast() + 1 - shown, set->GetFieldIx(field), values);
    return values;
}

// Those that add up from their first record, OBV and ADI, are others in each chart, and so are the profits of the parabolic SAR.
TEST(NarrowCharts, ShowTheValuesOfLongOnes) {
    constexpr std::pair<const char*, const char*> kCases[] = {
        {"MA(XYZ,Close,10)", "MA"},
        {"EMA(XYZ,Close,10)", "EMA"},
        {"EMA(XYZ,Close,200)", "EMA"},
        {"AMA(XYZ,Close,10,2,30)", "AMA"},
        {"JMA(XYZ,Close,7,50)", "MA"},
        {"BB(XYZ,Close,20,2)", "Upper"},
        {"KE(XYZ,AvgHLC,10,0,2,1)", "Upper"},
        {"PRC(XYZ,20)", "Mid"},
        {"ATR(XYZ,14)", "ATR"},
        {"ADX(XYZ,14,14)", "ADX"},
        {"ADX(XYZ,14,14)", "+DI"},
        {"ADX(XYZ,5,30)", "ADX"},
        {"CHOP(XYZ,14)", "Chop"},
        {"VOLAEVM(XYZ,14)", "VOLAEVM"},
        {"CCI(XYZ,AvgHLC,20)", "CCI"},
        {"CYC(XYZ,AvgHLC,200,0,0)", "CyclesOverlay"},
        {"MACD(XYZ,Close,12,26,9)", "Signal"},
        {"MACD(XYZ,Close,12,26,9,1)", "Signal"},
        {"PPO(XYZ,Close,12,26,9)", "Diff"},
        {"MOM(XYZ,Close,12)", "Momentum"},
        {"RSI(XYZ,14)", "RSI"},
        {"RSI(XYZ,100)", "RSI"},
        {"STOC(XYZ,14,3)", "StocD"},
        {"SRSI(XYZ,14,14,3,3)", "SrsiD"},
        {"TSV(XYZ,14,14,3,3)", "SrsiD"},
        {"WMSR(XYZ,14,3)", "WmsR"},
        {"MFLOI(XYZ,14)", "MFLOI"},
        {"IDAY(XYZ)", "IDayVolume"},
        {"VWAP(XYZ)", "Close"},
        {"VEL(XYZ,Close,12)", "VEL"},
        {"DMX(XYZ,14)", "DMX"},
        {"PSAR(XYZ,Close,0.02,0.02,0.2,2,0,0,0)", "PSAR"},
        {"PSAR(XYZ,Close,0.02,0.005,0.1,10,1,1,0)", "PSAR"},
        {"ZIG(XYZ,High,Low,5,0)", "Max"},
        {"ZIG(XYZ,High,Low,20,1)", "Max"},
        {"ZIG(XYZ,High,Low,20,1)", "Min"},
        {"EMA(RSI(XYZ,14),RSI,20)", "EMA"},
    };
    constexpr double kTolerance = 0.0002; // of the whole range
    for (const char* symbol : {"XYZ", "XYZ / 2"})
        for (const auto& [pattern, field] : kCases) {
            std::string call = pattern;
            call.replace(call.find("XYZ"), 3, symbol);
            const std::vector<double> wide = ValuesInSight(call, field, kLong);
            double low = HUGE_VAL, high = -HUGE_VAL;
            for (const double value : wide) { // comparisons with a missing value change nothing
                low = std::min(low, value);
                high = std::max(high, value);
            }
            ASSERT_GT(high, low) << call;
            for (int shown = 30; shown < kLong / 2; shown += 197) {
                const std::vector<double> narrow = ValuesInSight(call, field, shown);
                int others = 0;
                for (int i = 0; i < shown; ++i) {
                    const double value = narrow[size_t(i)], same = wide[size_t(kLong - shown + i)];
                    others += std::isnan(value) != std::isnan(same) || std::abs(value - same) > (high - low) * kTolerance;
                }
                EXPECT_EQ(others, 0) << call << ' ' << field << " with " << shown << " bars";
            }
        }
}

} // namespace
