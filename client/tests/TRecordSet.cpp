#include "client/include/TRecordSet.h"

#include "client/operators/TimedOperator.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// One record a day; what the sets ask for is written down, the test brings the data.
class DayOperator : public TimedOperator {
public:
    using TimedOperator::TimedOperator;
    std::vector<std::vector<int32_t>> asked;
    std::map<int32_t, double> values;
    int answer = Partly;

    int OnSize(int mode, int32_t first, int32_t last) override {
        asked.push_back({mode, first, last});
        return answer;
    }
    int32_t GetIndex(ETime time, bool*) override { return int32_t(time.GetValue() / ETime::kDay) - 74000; }
    bool GetETime(int32_t record, int16_t, uint32_t* out) override {
        *out = uint32_t(record + 74000) * ETime::kDay;
        return true;
    }
    bool GetRecDWord(int32_t record, int16_t field, uint32_t* out) const override {
        double value;
        if (!GetRecDouble(record, field, &value)) return false;
        *out = uint32_t(int32_t(value * 100));
        return true;
    }
    bool GetRecDouble(int32_t record, int16_t, double* out) const override {
        const auto it = values.find(record);
        if (it != values.end()) *out = it->second;
        return it != values.end();
    }
    uint8_t GetPriceType(int16_t) const override { return 12; }
    int16_t GetNFields() const override { return 1; }
    int16_t GetFieldIx(const char*) const override { return 0; }
    void OnTimer(uint32_t clock) override { ExpireOnTimer(*this, m_deleteTimer, clock); }
    void Bring(int32_t first, int32_t last) {
        for (int32_t i = first; i <= last; ++i) values[i] = i;
        OnDataChanged(first, last, 0);
    }
};
OperatorMakerFor<DayOperator> maker(OP_RSX); // a type without a class of its own

struct Sink : ITRecSetSink {
    std::vector<std::vector<int32_t>> calls;
    std::function<void(TRecordSet*, int)> onCall;
    void OnChange(TRecordSet* set, int code, int32_t a, int32_t b) override {
        calls.push_back({code, a, b});
        if (onCall) onCall(set, code);
    }
    std::vector<std::vector<int32_t>> Take() { return std::exchange(calls, {}); }
};

struct RecordSets : testing::Test {
    ScriptedSession session;
    Sink sink;
    std::unique_ptr<TRecordSet> set = Make(TRecordSet::Slides);
    DayOperator* op = static_cast<DayOperator*>(set->GetOperator());
    const int32_t base = op->GetIndex(session.serverTime, nullptr);

    std::unique_ptr<TRecordSet> Make(int mode) {
        OpRequest request(session.serverTime);
        request.SetSymbol("DAYS");
        request.SetType(OP_RSX);
        std::unique_ptr<TRecordSet> made(session.CreateTRecordSetFromExpr(request, mode));
        made->SetSink(&sink);
        return made;
    }
    std::vector<int32_t> Window() const {
        int32_t first = 0, last = 0;
        const int32_t count = set->GetRecRange(&first, &last);
        return {count, first, last};
    }
};

TEST_F(RecordSets, CountFromTheStartTimeAndSlideWithNewBars) {
    EXPECT_GT(set->Init(50, 0), 0);
    EXPECT_THAT(op->asked, ElementsAre(ElementsAre(1, base - 49, base)));
    EXPECT_THAT(Window(), ElementsAre(0, 0, 0));
    EXPECT_EQ(set->GetFieldIx(nullptr), -1);
    op->Bring(base - 49, base);
    EXPECT_THAT(Window(), ElementsAre(50, -49, 0));
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(1, -49, 0)));

    op->Bring(base + 1, base + 1);
    EXPECT_THAT(Window(), ElementsAre(50, -48, 1));
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(0, 1, 0), ElementsAre(1, 1, 1)));

    set->Scroll(-20, true);
    op->Bring(base + 2, base + 2);
    EXPECT_THAT(Window(), ElementsAre(50, -67, -18)); // the distance to the newest one stays
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(0, 1, 0)));
    set->Scroll(80, false); // blank bars only
    op->Bring(base + 3, base + 3);
    EXPECT_THAT(Window(), ElementsAre(50, 14, 63));

    set->scrollToData(0);
    EXPECT_THAT(Window(), ElementsAre(50, -46, 3));
    set->scrollToData(1);
    EXPECT_THAT(Window(), ElementsAre(50, -49, 0));
}

TEST_F(RecordSets, AskOnlyForWhatIsNotCalculated) {
    set->Init(51, 0);
    op->Bring(base - 50, base);
    op->asked.clear();
    set->OnSize(-80, 10);
    EXPECT_THAT(op->asked, ElementsAre(ElementsAre(1, base - 80, base - 51), ElementsAre(1, base + 1, base + 10)));
    op->asked.clear();
    sink.Take();
    set->OnSize(-20, -10);
    EXPECT_TRUE(op->asked.empty());
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(2, 0, 0)));
}

TEST_F(RecordSets, OtherModes) {
    for (const auto& [mode, window] : {std::pair(TRecordSet::Fixed, std::vector{50, -49, 0}), {TRecordSet::Extends, {51, -49, 1}}}) {
        set->SetAutoUpdate(mode);
        set->Init(50, 0);
        op->Bring(base - 49, base + 1);
        EXPECT_EQ(Window(), window);
    }
    const auto whole = Make(TRecordSet::WholeSeries);
    auto* other = static_cast<DayOperator*>(whole->GetOperator());
    ASSERT_NE(op, other); // such requests are not shared
    whole->Init(0, 0);
    sink.Take();
    other->OnDataChanged(-5, 7, 1);
    int32_t first, last;
    EXPECT_EQ(whole->GetRecRange(&first, &last), 13);
    EXPECT_EQ(first, -5);
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(1, -5, 7)));
    set->SetAutoUpdate(TRecordSet::Slides);
    op->OnDataChanged(base, base, 1); // not for windows
    EXPECT_TRUE(sink.Take().empty());
}

TEST_F(RecordSets, ReadBesideTheWindow) {
    set->Init(5, 0);
    double value = 7;
    EXPECT_FALSE(set->GetRecDouble(0, 0, &value));
    op->Bring(base - 9, base);
    EXPECT_TRUE(set->GetRecDouble(-9, 0, &value));
    EXPECT_EQ(value, base - 9);
    EXPECT_FALSE(set->GetRecDouble(-10, 0, &value));
    EXPECT_FALSE(set->GetRecDouble(0, -1, &value));
    EXPECT_FALSE(set->GetRecDouble(INT32_MAX, 0, &value));
    char text[20];
    EXPECT_TRUE(set->GetRecString(0, 0, text, sizeof text));
    EXPECT_EQ(text, std::to_string(base) + ".00");
    EXPECT_EQ(set->GetMaxDoubleInField(0), base);
    EXPECT_EQ(set->GetMinDoubleInField(0), base - 4);
    EXPECT_EQ(set->GetMinDoubleInField(-9, 0, 0), base - 9);
    EXPECT_EQ(set->GetMaxDoubleInField(-90, -80, 0), 0);
    EXPECT_EQ(op->GetMaxLongInField(-90, -80, 0), INT32_MIN);
    uint32_t time;
    EXPECT_TRUE(set->GetETime(30, TRecordSet::OpenTime, &time));
    EXPECT_EQ(set->GetIndex(time, nullptr), 30);
}

TEST_F(RecordSets, ExtremesFollowTheNewestRecordAndCorrectionsOfOlderOnes) {
    set->Init(5, 0);
    op->Bring(base - 4, base);
    const auto change = [&](int32_t record, double value) {
        op->values[record] = value;
        op->OnDataChanged(record, record, 0);
    };
    const auto range = [&] { return std::vector{set->GetMinDoubleInField(0), set->GetMaxDoubleInField(0)}; };
    EXPECT_THAT(range(), ElementsAre(base - 4, base));
    change(base, 2 * base);
    EXPECT_THAT(range(), ElementsAre(base - 4, 2 * base));
    change(base, 1);
    EXPECT_THAT(range(), ElementsAre(1, base - 1));
    change(base - 2, 3 * base);
    EXPECT_THAT(range(), ElementsAre(1, 3 * base));
    change(base - 2, base);
    EXPECT_THAT(range(), ElementsAre(1, base));
    op->values.erase(base - 2);
    op->NotifyReset();
    EXPECT_THAT(range(), ElementsAre(1, base - 1));
}

TEST_F(RecordSets, MayBeDeletedAndAskedInsideTheirOwnNotices) {
    set->Init(5, 0);
    op->Bring(base - 4, base);
    // A host that asks for records whenever it is told that all is new.
    op->answer = TimedOperator::Complete;
    sink.onCall = [](TRecordSet* changed, int code) {
        if (code == 2) changed->Init(10, 0);
    };
    sink.Take();
    set->SetNRecs(6, true);
    EXPECT_EQ(sink.Take().size(), 1u);

    sink.onCall = [&](TRecordSet*, int) { set.reset(); };
    op->Bring(base + 1, base + 1);
    EXPECT_EQ(sink.Take().size(), 1u); // nothing after its end
    EXPECT_TRUE(op->IsQueuedForDeletion());
    EXPECT_EQ(session.GetOperatorMgr().Count(), 0u);
    session.Step();
    EXPECT_EQ(session.globals.m_arrOperatorCounts[OP_RSX], 0);
}

TEST(RecordSet, OutlivesTheSession) {
    std::unique_ptr<TRecordSet> set;
    {
        ScriptedSession session;
        OpRequest request(session.serverTime);
        request.SetType(OP_RSX);
        set.reset(session.CreateTRecordSetFromExpr(request, TRecordSet::Slides));
        static_cast<DayOperator*>(set->GetOperator())->Bring(0, 9);
    }
    int32_t first = 3, last = 4;
    EXPECT_EQ(set->GetRecRange(&first, &last), 0);
    EXPECT_EQ(first, 3);
    EXPECT_EQ(set->GetIndex(5, nullptr), kNoRecord);
    EXPECT_EQ(set->GetPriceType(0), 255);
    EXPECT_EQ(set->Init(4, 0), 0);
}

} // namespace
