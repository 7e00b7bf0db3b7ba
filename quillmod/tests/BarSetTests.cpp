#include "quillmod/history/BarSet.h"

#include "quillmod/manager/InternalManager.h"
#include "quillmod/tables/SplitTable.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;

namespace {

CGenericBar MakeBar(int32_t start, double price, bool complete = true, bool authoritative = true, double volume = 1) {
    CGenericBar bar;
    bar.SetInterval(IBar::EINTERVAL(1));
    bar.SetStartTime(start);
    bar.SetOpen(price);
    bar.SetHigh(price + 1);
    bar.SetLow(price - 1);
    bar.SetLast(price);
    bar.SetVolume(volume);
    bar.setComplete(complete);
    bar.setAuthoritative(authoritative);
    return bar;
}

struct TestSet : BarSet {
    TestSet(CInternalManager& manager, std::initializer_list<int32_t> live, std::initializer_list<int32_t> history = {})
        : BarSet(&manager, "XYZ", IBar::EINTERVAL(1), false, 0, 0) {
        for (int32_t start : live) AddBar(MakeBar(start, 10));
        for (int32_t start : history) AddBar(MakeBar(start, 10)); // older than the live ones, the newest first
    }
};

class BarSetTest : public testing::Test {
protected:
    static std::vector<int32_t> Starts(const BarSet& set) {
        std::vector<int32_t> starts;
        for (int i = 0; i < set.GetCount(); ++i) starts.push_back(set.GetBar(i)->GetStartTime());
        EXPECT_EQ(set.GetFirstBarTime(), starts.empty() ? 0 : starts.front());
        EXPECT_EQ(set.GetLastBarTime(), starts.empty() ? 0 : starts.back());
        return starts;
    }
    CInternalManager manager;
};

TEST_F(BarSetTest, KeepsItsBarsInOrder) {
    TestSet set(manager, {100, 200, 300});
    EXPECT_EQ(set.AddBar(MakeBar(50, 10)), 1);
    EXPECT_EQ(set.AddBar(MakeBar(150, 10)), 0);
    EXPECT_EQ(set.AddBar(MakeBar(200, 12)), 1); // another final bar of that time
    EXPECT_EQ(set.AddBar(MakeBar(200, 12)), 0); // the same once more
    EXPECT_THAT(Starts(set), ElementsAre(50, 100, 150, 200, 300));
    EXPECT_EQ(set.GetBar(3)->GetLast(), 12);
    EXPECT_EQ(set.GetBar(5), nullptr);
    EXPECT_EQ(set.GetBar(-1), nullptr);

    TestSet empty(manager, {});
    EXPECT_EQ(empty.AddBar(MakeBar(0, 10)), 0);
    EXPECT_EQ(empty.GetLastBar(), nullptr);
}

TEST_F(BarSetTest, MergesLiveBarsIntoHistory) {
    TestSet set(manager, {});
    CGenericBar stored = MakeBar(100, 7, false, true, 100);
    stored.SetHigh(10);
    stored.SetLow(5);
    CGenericBar update = MakeBar(100, 9, false, false, 3);
    update.SetHigh(11);
    EXPECT_EQ(set.MergeBar(stored, update), 1);
    EXPECT_EQ(stored.GetOpen(), 7);
    EXPECT_EQ(stored.GetHigh(), 11);
    EXPECT_EQ(stored.GetLow(), 5);
    EXPECT_EQ(stored.GetLast(), 9);
    EXPECT_EQ(stored.GetVolume(), 103u);
    EXPECT_TRUE(stored.isAuthoritative());

    stored.SetInterval(IBar::kDaily); // its updates bring the day's total
    set.MergeBar(stored, update);
    EXPECT_EQ(stored.GetVolume(), 3u);
    update.SetVolume(0); // it tells none
    set.MergeBar(stored, update);
    EXPECT_EQ(stored.GetVolume(), 3u);
    manager.SetIntSetting(kSettingBarVolumeRule, 1);
    set.SetInterval(IBar::kDaily);
    update.SetVolume(50);
    set.MergeBar(stored, update);
    EXPECT_EQ(stored.GetVolume(), 3u);
}

TEST_F(BarSetTest, AFinalBarGivesWayToTheFeedsOwnOnly) {
    TestSet set(manager, {});
    const struct {
        CGenericBar stored, update;
        bool taken;
    } kCases[] = {
        {MakeBar(100, 7), MakeBar(100, 8), true},
        {MakeBar(100, 7), MakeBar(100, 7), false},
        {MakeBar(100, 1.3012), MakeBar(100, 1.3044), true},
        {MakeBar(100, 7), MakeBar(100, 8, true, false), false},
        {MakeBar(100, 7), MakeBar(100, 8, false, false), false},
        {MakeBar(100, 7, false, false), MakeBar(100, 8), true},
    };
    for (const auto& c : kCases) {
        CGenericBar stored = c.stored;
        EXPECT_EQ(set.MergeBar(stored, c.update), c.taken);
        EXPECT_EQ(stored.GetLast(), (c.taken ? c.update : c.stored).GetLast());
    }
}

TEST_F(BarSetTest, MergesAnswersWhereverTheyLie) {
    const struct {
        std::vector<int32_t> held, answer, result;
    } kCases[] = {
        {{}, {1, 2, 3}, {1, 2, 3}},
        {{1, 2}, {}, {1, 2}},
        {{10, 11, 12}, {5, 6, 10}, {5, 6, 10, 11, 12}},
        {{10, 11, 12}, {5, 6, 7}, {5, 6, 7, 10, 11, 12}},
        {{10, 11, 12}, {12, 13, 14}, {10, 11, 12, 13, 14}},
        {{10, 11, 14}, {5, 12, 13}, {5, 10, 11, 12, 13, 14}},
        {{10, 11, 14}, {12, 13, 20}, {10, 11, 12, 13, 14, 20}},
        {{10, 11, 12}, {5, 12, 20}, {5, 10, 11, 12, 20}},
    };
    for (const auto& c : kCases) {
        TestSet set(manager, {}), answer(manager, {});
        for (int32_t start : c.held) set.AddBar(MakeBar(start, 10));
        for (int32_t start : c.answer) answer.AddBar(MakeBar(start, 20));
        set.MergeBarSet(answer);
        EXPECT_THAT(Starts(set), ElementsAreArray(c.result));
        for (int i = 0; i < set.GetCount(); ++i) // the answer's bars win
            EXPECT_EQ(set.GetBar(i)->GetLast(), std::ranges::count(c.answer, set.GetBar(i)->GetStartTime()) ? 20 : 10);
    }
}

TEST_F(BarSetTest, RemovesARange) {
    TestSet live(manager, {100, 200, 300});
    live.RemoveRange(300, 100);
    EXPECT_EQ(live.GetCount(), 3);
    live.RemoveRange(100, 300);
    EXPECT_THAT(Starts(live), ElementsAre(300));
    TestSet history(manager, {400}, {300, 200, 100});
    history.RemoveRange(100, 300); // a bar at the start stays when it is history
    EXPECT_THAT(Starts(history), ElementsAre(100, 300, 400));
    history.RemoveRange(200, 500);
    EXPECT_THAT(Starts(history), ElementsAre(100));
    history.AddBar(MakeBar(600, 1));
    history.RemoveRange(600, 601); // live again
    EXPECT_THAT(Starts(history), ElementsAre(100));
}

TEST_F(BarSetTest, ShrinksFromItsOldEnd) {
    for (int compact : {0, 1}) {
        TestSet set(manager, {300, 400, 500}, {200, 100});
        set.ShrinkToTime(100, compact);
        EXPECT_EQ(set.GetCount(), 5);
        set.ShrinkToTime(200, compact);
        EXPECT_THAT(Starts(set), ElementsAre(200, 300, 400, 500));
        set.ShrinkToCount(uint32_t(-1), compact);
        set.ShrinkToCount(2, compact);
        EXPECT_THAT(Starts(set), ElementsAre(400, 500));
        set.RemoveRange(400, 500); // both are live ones
        EXPECT_THAT(Starts(set), ElementsAre(500));
        set.ShrinkToTime(501, compact);
        EXPECT_THAT(Starts(set), IsEmpty());
    }
}

TEST_F(BarSetTest, IsRescaledBySplits) {
    struct Splits : ISymbolSplitContainer {
        double AdjustValue(double value, int32_t) const override { return value / 2; }
        double UnadjustValue(double value, int32_t) const override { return value * 2.1; }
        void AdjustValues(double* values, int count, int32_t time) const override {
            for (int i = 0; i < count; ++i) values[i] = AdjustValue(values[i], time);
        }
        void UnadjustValues(double* values, int count, int32_t time) const override {
            for (int i = 0; i < count; ++i) values[i] = UnadjustValue(values[i], time);
        }
        int GetSplitCount() const override { return 1; }
        bool GetSplit(int, int32_t&, int32_t&, int32_t&) const override { return false; }
    };
    TestSet set(manager, {});
    set.AddBar(MakeBar(100, 10, true, true, 5));
    set.ApplySplitAdjustment(Splits());
    EXPECT_EQ(set.At(0).GetOpen(), 5);
    EXPECT_EQ(set.At(0).GetHigh(), 5.5);
    EXPECT_EQ(set.At(0).GetFullVolume(), 10); // whole
}

} // namespace
