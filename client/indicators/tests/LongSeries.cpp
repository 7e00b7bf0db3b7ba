// Years of minutes take several turns of the loop. Whatever happens between them, the values are those of one pass in the end, and those
// that were there before stay until then.
#include "platform/core/include/Text.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedRecords.h"

#include <gmock/gmock.h>

namespace {

constexpr int kRecords = 120'000, kNewest = 300;

// Minutes of which only a stretch is shown.
class Years : public ScriptedRecords {
public:
    explicit Years(ScriptedSession& session) : ScriptedRecords(session, ETime::kMinute) {
        Add(Bars(kRecords + 10));
        m_origin = m_dataFirst;
        m_count = 0;
        Show(kRecords - kNewest, kRecords - 1);
    }
    void Show(int first, int last) { OnDataChanged(m_origin + first, m_origin + last, 0); }
    void Lose(int count) { // from both ends
        const int first = m_dataFirst - m_origin + count, last = m_dataLast - m_origin - count;
        m_count = 0;
        Show(first, last);
        NotifyReset();
    }
    void Redraw(int i, double close) {
        At(size_t(i))[3] = close;
        Show(i, i);
    }

private:
    int32_t m_origin = 0;
};

struct YearsSession : ScriptedSession {
    Years* years = nullptr;
    TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode) override {
        return request.GetType() == OP_BAR ? years->MakeSet(mode).release() : ScriptedSession::CreateTRecordSetFromExpr(request, mode);
    }
};

struct LongSeries : testing::Test, ITRecSetSink {
    ScriptedQuillmod manager;
    YearsSession session;
    std::unique_ptr<Years> years;
    std::unique_ptr<TRecordSet> set;
    int resets = 0;

    LongSeries() {
        session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
        session.globals.m_pQuillmod = &manager;
        Begin();
    }
    void OnChange(TRecordSet*, int code, int32_t, int32_t) override { resets += code == 2; }

    void Begin() {
        set.reset();
        session.Step();
        years = std::make_unique<Years>(session);
        session.years = years.get();
    }
    void Open(const char* request) {
        set.reset(session.GetOperatorMgr().CreateTRecordSet(request, TRecordSet::WholeSeries));
        ASSERT_TRUE(set);
        set->SetSink(this);
        set->OnSize(-kNewest, 0);
    }
    bool TakeTurn() { return session.GetOperatorMgr().TakeTurn(); }
    void Finish() {
        while (TakeTurn()) {}
    }
    std::vector<std::vector<double>> Values() const { // a value that is missing is 0
        int32_t first = 0, last = 0;
        std::vector<std::vector<double>> columns(size_t(set->GetOperator()->GetNFields()),
                                                 std::vector<double>(set->GetRecRange(&first, &last)));
        for (size_t field = 0; field < columns.size(); ++field) {
            set->ReadColumn(first, int16_t(field), columns[field]);
            std::ranges::replace_if(
                columns[field], [](double value) { return std::isnan(value); }, 0);
        }
        return columns;
    }
    void LoadHistory(int first) {
        years->pending = true;
        for (int part = kRecords - 50'000; part > first; part -= 50'000) years->Show(part, part + 50'000 - 1);
        years->Show(first, first + 50'000);
        years->pending = false;
        years->NotifyReset(true);
    }
};

TEST_F(LongSeries, EqualsOnePassWhateverComesMeanwhile) {
    const struct {
        const char* what;
        std::function<void(LongSeries&)> happens;
    } kCases[] = {
        {"nothing", [](LongSeries&) {}},
        {"trades", [](LongSeries& test) { test.years->Redraw(kRecords - 1, 77); }},
        {"a minute", [](LongSeries& test) { test.years->Show(kRecords, kRecords); }},
        {"a correction of what was read", [](LongSeries& test) { test.years->Redraw(5000, 1); }},
        {"a correction behind it", [](LongSeries& test) { test.years->Redraw(kRecords - 5000, 99); }},
        {"a reset", [](LongSeries& test) { test.years->NotifyReset(); }},
        {"older bars", [](LongSeries& test) { test.LoadHistory(0); }},
        {"lost bars", [](LongSeries& test) { test.years->Lose(1000); }},
        {"hardly a bar left", [](LongSeries& test) { test.years->Lose(59'000); }},
    };
    for (const char* request : {"BB(XYZ,Close,20,2),1", "MA(RSI(XYZ,14),RSI,50),1", "JMA(XYZ,Close,7,0),1", "VWAP(XYZ),1"})
        for (const auto& [what, happens] : kCases) {
            SCOPED_TRACE(Format("%s and %s", request, what));
            Begin();
            Open(request);
            const auto before = Values();
            LoadHistory(1000);
            EXPECT_EQ(Values(), before);
            EXPECT_TRUE(set->IsRequestPending());
            resets = 0;
            ASSERT_TRUE(TakeTurn());
            EXPECT_EQ(Values(), before);
            happens(*this);
            Finish();
            EXPECT_FALSE(set->IsRequestPending());
            EXPECT_GE(resets, 1);
            const auto values = Values();

            set.reset();
            session.Step();
            Open(request);
            Finish();
            EXPECT_TRUE(Values() == values);
        }
}

TEST_F(LongSeries, FollowsTheMarketWhileItIsMade) {
    Open("MA(XYZ,Close,1),1");
    LoadHistory(0);
    ASSERT_TRUE(TakeTurn());
    years->Redraw(kRecords - 1, 77);
    EXPECT_EQ(Values()[0].back(), 77);
    years->Show(kRecords, kRecords);
    EXPECT_EQ(Values()[0].size(), size_t(kNewest + 1));
    Finish();
    EXPECT_EQ(Values()[0].size(), size_t(kRecords + 1));
}

TEST_F(LongSeries, EndsWithItsLastUser) {
    Open("MA(XYZ,Close,5),1");
    LoadHistory(0);
    ASSERT_TRUE(TakeTurn());
    set.reset();
    EXPECT_FALSE(TakeTurn());
}

} // namespace
