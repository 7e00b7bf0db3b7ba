// Sets that are made, changed and deleted inside the notices of others, while bars arrive.
#include "client/tests/BarHost.h"

#include <random>

namespace {

struct Churn : BarHost, ITRecSetSink {
    static constexpr size_t kMostSets = 15;
    std::mt19937 random{7};
    std::vector<std::unique_ptr<TRecordSet>> sets;
    int depth = 0;
    int notices = 0;

    int Pick(int count) { return int(random() % unsigned(count)); }
    void Make() {
        constexpr const char* kRequests[] = {"XYZ,D", "XYZ,5", "XYZ,60", "XYZ,Q", "XYZ - ABC,D", "(XYZ | ABC) * 2,5", "2 / (XYZ + XYZ),D"};
        if (sets.size() >= kMostSets) return;
        TRecordSet* made = session.GetOperatorMgr().CreateTRecordSet(kRequests[Pick(int(std::size(kRequests)))], Pick(3));
        sets.emplace_back(made);
        made->SetSink(this);
        made->Init(Pick(100), 0);
    }
    void Step() {
        if (Pick(3) == 0 || sets.empty()) return Make();
        const size_t i = size_t(Pick(int(sets.size())));
        switch (Pick(5)) {
        case 0: {
            const std::unique_ptr<TRecordSet> gone = std::move(sets[i]);
            sets.erase(sets.begin() + ptrdiff_t(i));
            break;
        }
        case 1: sets[i]->Scroll(Pick(200) - 100, true); break;
        case 2: sets[i]->Init(Pick(300), 0); break;
        case 3: sets[i]->SetNRecs(Pick(300), Pick(2)); break;
        default: sets[i]->scrollToData(Pick(2));
        }
    }
    void OnChange(TRecordSet* set, int, int32_t, int32_t) override {
        ++notices;
        EXPECT_TRUE(std::any_of(sets.begin(), sets.end(), [&](const auto& live) { return live.get() == set; }));
        if (++depth < 3) Step();
        --depth;
    }
    void Bring() { // to a subscription that somebody listens to
        ScriptedBarSet& bars = *manager.bars[size_t(Pick(int(manager.bars.size())))].set;
        const int length = bars.GetInterval() > 0 ? bars.GetInterval() * 60 : 86400;
        const int32_t newest = bars.bars.empty() ? Utc(2016, 2, 2) + 36000 : bars.bars.back().start;
        if (Pick(3)) return bars.Update({newest + Pick(2) * length, 1, 2, 1, 2, 10});
        std::vector<ScriptedBar> older;
        for (int32_t i = Pick(50); i > 0; --i)
            older.emplace_back((bars.bars.empty() ? newest : bars.GetFirstBarTime()) - i * length, 1, 2, 1, 2, 10);
        bars.BackFill(older, Pick(2));
    }
};

TEST_F(Churn, LeavesNothingBehind) {
    session.AddSymbol("NYSE:ABC");
    for (int i = 0; i < 3000; ++i) {
        Step();
        if (!manager.bars.empty()) Bring();
        if (Pick(10) == 0) session.Step();
    }
    EXPECT_GT(notices, 10000);
    while (!sets.empty()) sets.pop_back();
    for (int i = 0; i < 10; ++i) session.Step(); // each step frees one level of inputs
    EXPECT_EQ(session.GetOperatorMgr().Count(), 0u);
    for (int count : session.globals.m_arrOperatorCounts) EXPECT_EQ(count, 0);
    for (const auto& bars : manager.bars) EXPECT_TRUE(bars.set->listeners.empty());
}

} // namespace
