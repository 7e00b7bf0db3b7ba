// Lists of the web come to their sets through an operator like this one.
#include "client/operators/AttachedSets.h"
#include "client/operators/TopListOperator.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

namespace {

class ScriptedList : public TopListOperator {
public:
    explicit ScriptedList(SessionServices& session) : TopListOperator(OP_TOPLIST, session) {}
    std::vector<std::string> rows;
    AttachedSets<TopListSet> sets;

    void Replace(std::vector<std::string> now) {
        rows = std::move(now);
        sets.ForEach(*this, [](TopListSet& set) { set.Notify(1, 0, 0); });
    }
    bool Attach(TopListSet* set) override { return sets.Add(set) >= 0; }
    void Detach(TopListSet* set) override { sets.Remove(set); }
    int GetRowCount() const override { return int(rows.size()); }
    const char* GetString(int32_t row, int16_t) const override {
        return row >= 0 && row < GetRowCount() ? rows[size_t(row)].c_str() : nullptr;
    }
    int hotlistIndex(const char* title) const override { return int(std::find(rows.begin(), rows.end(), title) - rows.begin()); }
    std::pair<int32_t, int32_t> dataAndHotlistIndex(int row) const override { return {7, row}; }
};

struct Sink : ITLSetSink {
    int calls = 0;
    std::function<void()> then;
    void OnChange(TopListSet*, int, int32_t, int32_t) override {
        ++calls;
        if (then) then();
    }
};

} // namespace

TEST(TopListSet, HearsOfNewRowsOnceStartedAndOutlivesItsOperator) {
    ScriptedSession session;
    auto list = std::make_unique<ScriptedList>(session);
    auto set = std::make_unique<TopListSet>(list.get()), other = std::make_unique<TopListSet>(list.get());
    Sink sink, leaving;
    set->SetSink(&sink);
    other->SetSink(&leaving);
    list->Replace({"early"});
    EXPECT_EQ(sink.calls, 0);

    set->Init();
    other->Init();
    sink.then = [&] { other.reset(); };
    list->Replace({"US Stocks: Volume", "US Stocks: Trades"});
    EXPECT_EQ(sink.calls, 1);
    EXPECT_EQ(leaving.calls, 0); // it went before its turn
    EXPECT_EQ(set->GetNRecs(), 2);
    EXPECT_STREQ(set->GetString(1, 0), "US Stocks: Trades");
    EXPECT_EQ(set->dataAndHotlistIndex(set->hotlistIndex("US Stocks: Trades")), std::pair(7, 1));
    EXPECT_EQ(set->hotlistIndex(nullptr), TopListSet::kNoList);

    list.reset();
    EXPECT_EQ(set->GetNRecs(), 0);
    EXPECT_FALSE(set->GetString(0, 0));
    EXPECT_EQ(set->hotlistIndex("US Stocks: Trades"), TopListSet::kNoList);
}
