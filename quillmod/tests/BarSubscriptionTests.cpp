// Bar series as hosts get them from the manager, over scripted feeds.
#include "quillmod/bars/BarSubscription.h"

#include "formats/records/FieldIds.h"
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/include/Errors.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/tables/SymbolDefaults.h"
#include "quillmod/tests/BarLog.h"
#include "quillmod/tests/FakeQuote.h"
#include "quillmod/tests/PastFeedTest.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/SampleSuite.h"

#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr IBar::EINTERVAL kFiveMinutes = IBar::EINTERVAL(5);

class BarSubscriptionTest : public PastFeedTest {
protected:
    void Subscribe(IBar::EINTERVAL interval = kFiveMinutes, IBarSubscriptionOptions* options = nullptr) {
        if (!manager.GetTimerHeap()) Start();
        set = manager.SubscribeBars("XYZ", interval, &listener, options);
        ASSERT_TRUE(set);
    }
    int32_t Asked() { return LastCall("RequestBars").id; }
    static PastBar At(int32_t start, double price = 10) { return {start, price, price, price, price, 100}; }
    // The whole history, as far as one request brings it.
    void Fill(std::vector<PastBar> bars = {At(kNoon - 600), At(kNoon - 300), At(kNoon)}) {
        if (!manager.GetTimerHeap()) Start();
        SendAbilities(17);
        Subscribe();
        SendBars(Asked(), bars, {});
    }
    // The list of 300 that are wanted isn't reached: the next answer says that there is no more.
    void FillAndEnd(const std::vector<PastBar>& bars = {At(kNoon - 600), At(kNoon - 300), At(kNoon)}) {
        Fill(bars);
        SendBars(Asked(), {}, {});
    }
    std::vector<int32_t> Starts() const {
        std::vector<int32_t> starts;
        for (int i = 0; i < set->GetCount(); ++i) starts.push_back(set->GetBar(i)->GetStartTime() - kNoon);
        return starts;
    }
    ~BarSubscriptionTest() override {
        if (set) manager.UnsubscribeBars(set, &listener);
    }
    BarLog listener{log};
    IBarSet* set = nullptr;
};

TEST_F(BarSubscriptionTest, TellsItsHistoryInOrder) {
    Start();
    SendAbilities(17);
    Subscribe();
    const auto first = LastCall("RequestBars");
    EXPECT_EQ(first.end, kNoon);
    EXPECT_NE(first.options.find(" NBARS=300"), first.options.npos);
    EXPECT_FALSE(set->IsComplete());
    EXPECT_EQ(set->RequestMoreBars(10), 0);
    SendBars(first.id, {At(kNoon - 600), At(kNoon - 300)}, {.flags = 0});
    SendBars(first.id, {At(kNoon)}, {});
    const auto second = LastCall("RequestBars"); // two hundred and ninety-seven more
    EXPECT_NE(second.id, first.id);
    EXPECT_EQ(second.end, kNoon - 601);
    EXPECT_FALSE(set->IsComplete());
    SendBars(second.id, {At(kNoon - 900)}, {});
    SendBars(Asked(), {}, {});
    EXPECT_TRUE(set->IsComplete());
    EXPECT_THAT(Starts(), ElementsAre(-900, -600, -300, 0));
    EXPECT_THAT(log, ElementsAre("fill 1", "fill 3", "fill 4", "fill 4", "complete"));

    BarLog late(log, "late ");
    set->AddListener(&late);
    RunTimers();
    EXPECT_EQ(log.back(), "late complete");
    set->RemoveListener(&late);
}

// A long one is freed in parts, and by then its listeners are gone.
TEST_F(BarSubscriptionTest, TellsNobodyOnceItHasEnded) {
    FillAndEnd();
    log.clear();
    dynamic_cast<ILiveSet&>(*set).Close();
    set->ShrinkToCount(1, 0);
    EXPECT_EQ(set->GetCount(), 1);
    EXPECT_THAT(log, IsEmpty());
}

TEST_F(BarSubscriptionTest, WhatIsNoSeriesEndsWithAnError) {
    const struct {
        const char* symbol;
        int interval, error;
    } kCases[] = {{nullptr, 5, kErrorUnknownSymbol}, {"XYZ", 0, kErrorNoData}, {"XYZ", -7, kErrorNoData}, {"XYZ", 1441, kErrorNoData}};
    Start();
    for (const auto& c : kCases) {
        log.clear();
        IBarSet* const none = manager.SubscribeBars(c.symbol, IBar::EINTERVAL(c.interval), &listener, nullptr);
        ASSERT_TRUE(none);
        RunTimers();
        EXPECT_THAT(log, ElementsAre("error " + std::to_string(c.error)));
        manager.UnsubscribeBars(none, &listener);
    }
}

TEST_F(BarSubscriptionTest, GrowsWithEveryTrade) {
    FillAndEnd();
    SendTrade(kNoon + 10, 12, 7);
    EXPECT_EQ(set->GetLastBar()->GetHigh(), 12);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 107u);
    SendTrade(kNoon + 301, 9, 3);
    EXPECT_EQ(set->GetCount(), 4);
    EXPECT_EQ(set->GetLastBar()->GetStartTime(), kNoon + 300);
    EXPECT_EQ(set->GetLastBar()->GetEndTime(), kNoon + 600);
    SendTrade(kNoon + 302, 8, 3);
    EXPECT_EQ(set->GetLastBar()->GetLast(), 8);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 6u);
}

TEST_F(BarSubscriptionTest, ReplacesTheBarsInWhichHistoryAndLiveTradesMeet) {
    FillAndEnd(); // the answer didn't have the trades since kNoon + 10
    SendTrade(kNoon + 20, 12, 7);
    SendTrade(kNoon + 25, 13, 7);
    tolbrin.ForgetCalls();
    PassTime(30);
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.start, kNoon);
    EXPECT_EQ(asked.end, kNoon + 20);
    SendTrade(kNoon + 27, 11, 7);
    log.clear();
    SendTrades(asked.id, {{kNoon + 5, 10, 100}, {kNoon + 15, 20, 50}, {kNoon + 20, 12, 7}}, {});
    EXPECT_THAT(log, ElementsAre("fill 3", "update " + std::to_string(kNoon)));
    const IBar& bar = *set->GetLastBar();
    EXPECT_EQ(bar.GetOpen(), 10);
    EXPECT_EQ(bar.GetHigh(), 20);
    EXPECT_EQ(bar.GetLast(), 11);
    EXPECT_EQ(bar.GetVolume(), 171u);
    SendTrade(kNoon + 28, 9, 1);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 172u);
    EXPECT_EQ(set->GetCount(), 3);
}

TEST_F(BarSubscriptionTest, AQuoteThatLagsAddsNothingToTheFilledGap) {
    FillAndEnd();
    SendTrade(kNoon + 20, 12, 7);
    PassTime(30);
    SendTrades(LastCall("RequestTicks").id, {{kNoon + 20, 12, 7}, {kNoon + 20, 13, 50}}, {});
    SendTrade(kNoon + 20, 13, 50);
    SendTrade(kNoon + 21, 14, 1);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 58u);
}

TEST_F(BarSubscriptionTest, AQuoteThatLagsAddsNothingToTheHistorysWholeBars) {
    FillAndEnd();
    const IBar& whole = *set->GetBar(set->GetCount() - 2);
    const uint32_t volume = whole.GetVolume();
    SendTrade(whole.GetStartTime() + 10, 12, 7);
    EXPECT_EQ(whole.GetVolume(), volume);
}

TEST_F(BarSubscriptionTest, ATradeOfBothHistoryAndFeedCountsOnceAfterAnEmptyGap) {
    FillAndEnd();
    const uint32_t volume = set->GetLastBar()->GetVolume();
    SendTrade(kNoon - 10, 12, 7); // from here on trades are heard
    SendTrade(kNoon + 5, 12, int(volume));
    PassTime(30);
    SendTrades(LastCall("RequestTicks").id, {}, {});
    EXPECT_EQ(set->GetLastBar()->GetVolume(), volume);
}

TEST_F(BarSubscriptionTest, TradesOfTheHistoryMayComeAfterAnEmptyGapWasAnswered) {
    Start();
    PassTime(60);
    FillAndEnd(); // with all trades of the first minute
    SendTrade(kNoon - 10, 12, 7);
    SendTrade(kNoon + 5, 12, 40);
    PassTime(30);
    SendTrades(LastCall("RequestTicks").id, {}, {});
    SendTrade(kNoon + 50, 12, 60);
    SendTrade(kNoon + 100, 12, 1);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 101u);
}

TEST_F(BarSubscriptionTest, ASpanWithoutTradesStaysEmpty) {
    BarSubscriptionOptions options;
    options.SetStartTime(kNoon - 3600);
    Start();
    Subscribe(kFiveMinutes, &options);
    SendBars(Asked(), {}, {});
    SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Time(15, kNoon - 9 * 86400).End()); // its latest trade
    RunTimers();
    ASSERT_TRUE(set->IsComplete());
    SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Time(15, kNoon - 9 * 86400).End());
    PassTime(3);
    EXPECT_GT(LastCall("RequestTicks").start, kNoon - 3600);
}

TEST_F(BarSubscriptionTest, ATradeThatIsReportedLateMayBeginABar) {
    FillAndEnd();
    for (const auto& [time, price] : {std::pair(kNoon + 610, 12), {kNoon + 310, 13}, {kNoon + 320, 14}}) SendTrade(time, price, 1);
    EXPECT_EQ(set->GetBar(set->GetCount() - 2)->GetLast(), 14);
}

TEST_F(BarSubscriptionTest, ATradeOfAnOlderBarIsToldAsACorrection) {
    FillAndEnd();
    for (const int32_t time : {kNoon + 310, kNoon + 610}) SendTrade(time, 12, 1);
    log.clear();
    SendTrade(kNoon + 320, 14, 5);
    EXPECT_THAT(log, ElementsAre("update " + std::to_string(kNoon + 600), "corrected"));
    log.clear();
    SendTrade(kNoon + 620, 14, 5);
    EXPECT_THAT(log, ElementsAre("update " + std::to_string(kNoon + 600)));
}

TEST_F(BarSubscriptionTest, AnOutageWhileOlderBarsLoadLeavesNoHole) {
    FillAndEnd();
    SendTrade(kNoon + 310, 12, 7);
    PassTime(3);
    SendTrades(LastCall("RequestTicks").id, {{kNoon + 5, 10, 100}, {kNoon + 310, 12, 7}}, {});
    ASSERT_TRUE(set->RequestMoreBars(20));
    tolbrin.Send(tolbrin::kQuotes, tolbrin::kLost);
    tolbrin.Connect(tolbrin::kQuotes);
    Pump();
    SendTrade(kNoon + 910, 12, 7);
    SendBars(Asked(), {}, {});
    EXPECT_EQ(LastCall("RequestBars").start, kNoon); // with the trades that may have been corrected meanwhile
}

TEST_F(BarSubscriptionTest, AClockThatIsLateHidesNothingOfAnOutage) {
    FillAndEnd();
    SendTrade(kNoon + 310, 12, 7);
    SetTestClock(kNoon - 600, 0);
    tolbrin.Send(tolbrin::kQuotes, tolbrin::kLost);
    tolbrin.Connect(tolbrin::kQuotes);
    Pump();
    SendTrade(kNoon + 910, 12, 7);
    EXPECT_GE(LastCall("RequestBars").end, kNoon + 300);
}

TEST_F(BarSubscriptionTest, OlderBarsThatAJoinChangedAreToldWhenARequestHasEnded) {
    FillAndEnd();
    SendTrade(kNoon + 310, 12, 7);
    PassTime(3);
    const int32_t gap = LastCall("RequestTicks").id;
    ASSERT_TRUE(set->RequestMoreBars(20));
    SendTrades(gap, {{kNoon + 5, 10, 100}, {kNoon + 299, 20, 50}, {kNoon + 310, 12, 7}}, {});
    log.clear();
    SendBars(Asked(), {}, {});
    EXPECT_THAT(log, ElementsAre("fill 4", "complete", "corrected"));
}

TEST_F(BarSubscriptionTest, AnEmptyWeekendIsNotTheBeginningOfTheHistory) {
    Subscribe();
    const auto weekend = LastCall("RequestBars");
    SendBars(weekend.id, {}, {.start = weekend.start, .end = weekend.end});
    const auto before = LastCall("RequestBars");
    EXPECT_EQ(before.end, weekend.start - 1);
    SendBars(before.id, {At(before.end - 299)}, {});
    for (int answers = 0; answers < 4; ++answers) { // each about more days
        EXPECT_FALSE(set->IsComplete());
        SendBars(Asked(), {}, {});
    }
    EXPECT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetCount(), 1);
}

TEST_F(BarSubscriptionTest, KeepsToItsSession) {
    BarSubscriptionOptions options;
    options.SetSessionStart(11, 55).SetSessionEnd(12, 5);
    Start();
    SendAbilities(17);
    Subscribe(kFiveMinutes, &options);
    SendBars(Asked(), {At(kNoon - 600), At(kNoon - 300), At(kNoon)}, {});
    SendBars(Asked(), {At(kNoon - 900)}, {}); // nothing of it counts, but the session before may
    EXPECT_FALSE(set->IsComplete());
    SendBars(Asked(), {}, {});
    EXPECT_TRUE(set->IsComplete());
    SendTrade(kNoon + 299, 1, 1);
    SendTrade(kNoon + 300, 1, 1);
    EXPECT_THAT(Starts(), ElementsAre(-300, 0));
}

TEST_F(BarSubscriptionTest, BarsBeyondAChangeOfSummerTimeAreAskedForWithTheirOwnOpen) {
    if (RunsInOwnProcess()) return; // the tables stay loaded
    InstallSampleSuite();
    ASSERT_TRUE(SymbolDefaults().Load(false, 0, false));
    constexpr int32_t kDay = 86400, kWinterOpen = kNoon + 9000 - kDay, kSummerOpen = kWinterOpen - 130 * kDay - 3600;
    BarSubscriptionOptions options;
    options.SetSessionStart(14, 30).SetSessionEnd(21, 0).SetStartTime(kSummerOpen).SetEndTime(kNoon);
    Start();
    SendAbilities(17);
    Subscribe(IBar::EINTERVAL(120), &options);
    const auto askedOpen = [&] {
        const std::string text = LastCall("RequestBars").options;
        return std::stoi(text.substr(text.find("OPENTIME=") + 9)) % kDay;
    };
    EXPECT_EQ(askedOpen(), kWinterOpen % kDay);
    SendBars(Asked(), {At(kSummerOpen + 3600), At(kWinterOpen)}, {.interval = 120});
    EXPECT_EQ(askedOpen(), kSummerOpen % kDay);
    SendBars(Asked(), {At(kSummerOpen)}, {.interval = 120});
    EXPECT_TRUE(set->IsComplete());
    EXPECT_THAT(Starts(), ElementsAre(kSummerOpen - kNoon, kWinterOpen - kNoon));
}

TEST_F(BarSubscriptionTest, OldOptionsStillReachTheLiveTrades) {
    BarSubscriptionOptions options;
    Start();
    options.SetEndTime(kNoon - 7 * 86400);
    Subscribe(kFiveMinutes, &options);
    EXPECT_EQ(LastCall("RequestBars").end, kNoon);
}

TEST_F(BarSubscriptionTest, ADamagedEndBefore1970LooksNoFurtherBack) {
    BarSubscriptionOptions options;
    options.SetEndTime(-5 * 86400).SetRealTime(0);
    Start();
    Subscribe(kFiveMinutes, &options);
    EXPECT_EQ(LastCall("RequestBars").start, 0);
}

TEST_F(BarSubscriptionTest, TheWholeDayHasItsLastMinute) {
    Start();
    SendAbilities(17);
    Subscribe(IBar::EINTERVAL(1));
    SendBars(Asked(), {At(kNoon - 43260)}, {}); // 23:59
    EXPECT_EQ(set->GetCount(), 1);
}

TEST_F(BarSubscriptionTest, GetsMoreAndShrinks) {
    FillAndEnd();
    log.clear();
    set->ShrinkToCount(2, 1);
    EXPECT_THAT(log, ElementsAre("before 3", "after 2"));
    EXPECT_EQ(set->RequestMoreBars(20), 1);
    EXPECT_EQ(set->RequestMoreBars(20), 0);
    EXPECT_FALSE(set->IsComplete());
    EXPECT_EQ(LastCall("RequestBars").end, kNoon - 301);
    SendBars(Asked(), {At(kNoon - 600)}, {});
    SendBars(Asked(), {}, {});
    EXPECT_THAT(Starts(), ElementsAre(-600, -300, 0));
    EXPECT_EQ(log.back(), "complete");
}

TEST_F(BarSubscriptionTest, AnEmptyPastSetGetsNothingBeyondItsEnd) {
    BarSubscriptionOptions options;
    options.SetRealTime(0).SetStartTime(kNoon - 90000).SetEndTime(kNoon - 86400);
    Start();
    SendAbilities(17);
    Subscribe(kFiveMinutes, &options);
    SendBars(Asked(), {}, {});
    SendImage(FakeRecords().Char(1, 'B').Text(13, "XYZ").Text(17, "C@@@@@").Time(15, kNoon).End()); // the symbol exists
    RunTimers();
    ASSERT_TRUE(set->RequestMoreBars(10));
    EXPECT_EQ(LastCall("RequestBars").end, kNoon - 86400);
}

TEST_F(BarSubscriptionTest, RefreshBeginsAnew) {
    FillAndEnd();
    SetTestClock(kNoon + 400, 0);
    log.clear();
    set->Refresh();
    EXPECT_EQ(set->GetCount(), 0);
    const auto asked = LastCall("RequestBars");
    EXPECT_EQ(asked.start, kNoon - 600);
    EXPECT_EQ(asked.end, kNoon + 400 + 299);
    SendBars(asked.id, {At(kNoon - 600), At(kNoon - 300), At(kNoon), At(kNoon + 300)}, {});
    EXPECT_THAT(log, ElementsAre("fill 4", "complete"));
    SendTrade(kNoon + 410, 12, 7);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 107u);
}

TEST_F(BarSubscriptionTest, UnknownSymbolsAreAnError) {
    Subscribe();
    SendBars(Asked(), {}, {.status = -14});
    EXPECT_THAT(log, IsEmpty());
    ByteWriter status;
    status.Text("XYZ", 312);
    for (const int value : {2, 0, 0}) status.I32(value); // no such symbol
    EXPECT_FALSE(set->IsComplete());                     // the symbol's quote is asked
    tolbrin.Send(tolbrin::kQuotes, 78, 0, "XYZ", {reinterpret_cast<const char*>(status.Data()), status.Size()});
    Pump();
    EXPECT_THAT(log, ElementsAre("error 4097"));
    EXPECT_EQ(set->GetErrorCode(), kErrorUnknownSymbol);
    EXPECT_EQ(set->RequestMoreBars(3), 0);
    BarLog late(log, "late ");
    set->AddListener(&late);
    RunTimers();
    EXPECT_EQ(log.back(), "late error 4097");
    set->RemoveListener(&late);
}

TEST_F(BarSubscriptionTest, ARefusedRequestEndsSoon) {
    Start();
    tolbrin.SetResult("RequestBars", tolbrin::kRefused);
    Subscribe();
    EXPECT_THAT(log, IsEmpty());
    RunTimers();
    EXPECT_THAT(log, ElementsAre("fill 0", "complete"));
}

TEST_F(BarSubscriptionTest, AskedTooEarlyOrCutOffItStillFills) {
    Start();
    SendAbilities(17);
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost);
    Pump();
    Subscribe();
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    SendBars(Asked(), {At(kNoon)}, {.flags = 0});
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost); // in the middle of the answer
    Pump();
    EXPECT_FALSE(set->IsComplete());
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    SendBars(Asked(), {At(kNoon - 300), At(kNoon)}, {});
    SendBars(Asked(), {}, {});
    EXPECT_TRUE(set->IsComplete());
    EXPECT_THAT(Starts(), ElementsAre(-300, 0));
}

TEST_F(BarSubscriptionTest, AskedWhileTheLossIsStillUnreadItWaits) {
    Start();
    tolbrin.SetResult("RequestBars", tolbrin::kNotConnected);
    Subscribe();
    RunTimers();
    EXPECT_FALSE(set->IsComplete());
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost);
    Pump();
    tolbrin.SetResult("RequestBars", tolbrin::kOk);
    tolbrin.ForgetCalls();
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    EXPECT_EQ(tolbrin.Calls("RequestBars").size(), 1u);
}

TEST_F(BarSubscriptionTest, AskedAtTheNewsOfTheConnectionItAsksOnce) {
    Start();
    tolbrin.Send(tolbrin::kSecondTicks, tolbrin::kLost);
    Pump();
    struct Host : IStatusListener {
        void OnFeedRetry(IFeed*, int) override {}
        void OnFeedConnected(IFeed*, int) override { subscribe(); }
        void OnFeedDisconnected(IFeed*, int) override {}
        std::function<void()> subscribe;
    } host;
    host.subscribe = [&] { Subscribe(); };
    manager.AddStatusListener(&host, false);
    tolbrin.ForgetCalls();
    tolbrin.Connect(tolbrin::kSecondTicks);
    Pump();
    EXPECT_EQ(tolbrin.Calls("RequestBars").size(), 1u);
    manager.RemoveStatusListener(&host);
}

// --- Days, weeks and months ---

class LongBars : public BarSubscriptionTest {
protected:
    // All that there is, and nothing to the question for older ones.
    void Answer(const std::vector<PastDay>& bars, int period) {
        SendDays(LastCall("RequestHistoryCount").id, bars, 0, period);
        RunTimers();
        SendDays(LastCall("RequestHistoryCount").id, {}, 0, period);
        RunTimers();
    }
    // Of Wednesday, 7 March.
    void SendToday(double last, double volume, const char* status = "C@@@@@", int date = 20120307) {
        SendImage(FakeRecords()
                      .Char(1, 'B')
                      .Text(13, "XYZ")
                      .Text(17, status)
                      .Double(19, last)
                      .Double(22, 20)
                      .Double(23, 5)
                      .Double(24, 11)
                      .Double(29, volume)
                      .Int(28, 10)
                      .Time(15, kNoon)
                      .Time(16, kNoon)
                      .Time(215, kNoon)
                      .Int(406, date)
                      .End());
    }
};

TEST_F(LongBars, EndWithTodaysQuote) {
    Subscribe(IBar::kDaily);
    SendToday(12, 5000);
    const auto asked = LastCall("RequestHistoryCount");
    EXPECT_EQ(asked.count, 300);
    EXPECT_EQ(asked.end, 20120307);
    SendDays(asked.id, {{20120305, 1, 4, 0.5, 2, 100}, {20120306, 1, 4, 0.5, 2, 100}});
    RunTimers(); // the bar service asks the quote first, which answers soon
    const auto more = LastCall("RequestHistoryCount");
    EXPECT_EQ(more.end, 20120304);
    SendDays(more.id, {});
    EXPECT_THAT(log, ElementsAre("fill 2", "fill 3", "complete"));
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5000u);
    EXPECT_EQ(set->GetLastBar()->GetHigh(), 20);
    SendToday(21, 5010, "B@@@@H");
    EXPECT_EQ(set->GetCount(), 3);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5010u);
    EXPECT_EQ(set->GetLastBar()->GetHigh(), 21);
}

TEST_F(LongBars, AWeekCountsItsDaysOnce) {
    Subscribe(IBar::kWeekly);
    EXPECT_THAT(tolbrin.Calls("RequestHistoryCount"), IsEmpty());
    SendToday(12, 5000);
    RunTimers(); // what the quote holds by now is told to the bar service too
    const auto asked = LastCall("RequestHistoryCount");
    EXPECT_EQ(asked.end, 20120306); // without the day that the quote has
    SendDays(asked.id, {{20120227, 1, 4, 0.5, 2, 100}, {20120305, 1, 4, 0.5, 2, 100}}, 0, 1);
    RunTimers();
    SendDays(LastCall("RequestHistoryCount").id, {}, 0, 1);
    EXPECT_EQ(set->GetCount(), 2);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5100u);
    EXPECT_EQ(set->GetLastBar()->GetOpen(), 1);
    SendToday(12, 5010, "B@@@@H");
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5110u);
}

TEST_F(LongBars, AFundsWeekHasTheRangeOfToday) {
    Subscribe(IBar::kWeekly);
    SendImage(FakeRecords().Char(1, 'K').Text(13, "XYZ").Text(17, "C@@@@@").Time(16, kNoon).Double(fields::NetAssetValue, 3).End());
    RunTimers();
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120307); // the quote has only the latest value
    Answer({{20120305, 1, 4, 0.5, 2, 0}}, 1);
    ASSERT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetLastBar()->GetHigh(), 4);
    EXPECT_EQ(set->GetLastBar()->GetLast(), 3);
}

TEST_F(LongBars, AQuoteThatIsToldInsideTheCallBeginsOneHistory) {
    struct Plugin : IQuotePlugin {
        int CanHandleSymbol(const char*) override { return 1; }
        IQuote* SubscribeQuote(const char*, IQuoteListener* listener, int) override {
            listener->OnQuoteUpdate(&quote);
            return &quote;
        }
        IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) override {
            return SubscribeQuote(symbol, listener, flags);
        }
        int UnsubscribeQuote(const char*, IQuoteListener*) override { return 1; }
        int UnsubscribeQuote(IQuote*, IQuoteListener*) override { return 1; }
        FakeQuote quote{"XYZ"};
    } plugin;
    plugin.quote.numbers = {{IQuote::FIELD_HAS_LAST, 1}, {IQuote::FIELD_LAST, 12},
                            {IQuote::FIELD_OPEN, 11},    {IQuote::FIELD_HIGH, 20},
                            {IQuote::FIELD_LOW, 5},      {IQuote::FIELD_TOTAL_VOLUME, 5000},
                            {IQuote::FIELD_FULL_SET, 1}, {IQuote::FIELD_TRADING_DAY, 20120307}};
    Start();
    manager.AddQuotePlugin(&plugin);
    Subscribe(IBar::kWeekly);
    PassTime(16); // the bar service's own question
    ASSERT_FALSE(set->IsComplete());
    for (const std::vector<PastDay>& weeks : {std::vector<PastDay>{{20120305, 1, 4, 0.5, 2, 100}}, {}}) {
        SendDays(LastCall("RequestHistoryCount").id, weeks, 0, 1);
        PassTime(16);
    }
    EXPECT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5100u);
    manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
    manager.RemoveQuotePlugin(&plugin);
}

TEST_F(LongBars, DontWaitForEverForTheQuote) {
    Subscribe(IBar::kMonthly);
    PassTime(16);
    tolbrin.SetServed("XYZ", true);
    SendToday(12, 5000); // too late to say where the history ends
    RunTimers();
    SendDays(LastCall("RequestHistoryCount").id, {{20120301, 1, 4, 0.5, 2, 9000}}, 0, 2);
    RunTimers();
    SendDays(LastCall("RequestHistoryCount").id, {}, 0, 2);
    RunTimers();
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120306);
    Answer({{20120301, 1, 4, 0.5, 2, 4000}}, 2);
    ASSERT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 9000u);
    EXPECT_EQ(set->GetLastBar()->GetHigh(), 20);
}

TEST_F(LongBars, AQuoteThatComesAfterTheHistoryBringsTheWholeDay) {
    Subscribe(IBar::kDaily);
    for (const std::vector<PastDay>& days : {std::vector<PastDay>{{20120305, 1, 4, 0.5, 2, 1000}}, {}}) {
        PassTime(16);
        SendDays(LastCall("RequestHistoryCount").id, days);
    }
    ASSERT_TRUE(set->IsComplete());
    SendToday(12, 5000);
    RunTimers();
    SendDays(LastCall("RequestHistoryDates").id, {{20120305, 1, 4, 0.5, 2, 1000}, {20120306, 1, 4, 0.5, 2, 1000}});
    SendToday(12, 5010, "B@@@@H");
    EXPECT_EQ(set->GetCount(), 3);
    EXPECT_EQ(set->GetLastBar()->GetHigh(), 20);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5010u);
}

TEST_F(LongBars, AWeekThatLoadsAtTheOpenLosesNoDay) {
    Subscribe(IBar::kWeekly);
    SendToday(12, 300, "C@@@@@", 20120306);
    RunTimers();
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120305);
    SendToday(12, 20);
    Answer({{20120305, 1, 4, 0.5, 2, 1000}}, 1);
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120306);
    Answer({{20120305, 1, 4, 0.5, 2, 1300}}, 1);
    ASSERT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 1320u);
}

TEST_F(LongBars, AWeekHasTheLastDayUntilTheNextOneTrades) {
    Subscribe(IBar::kWeekly);
    SendToday(12, 0, "C@@@@@", 20120306); // after the open: the prices are left, the volume begins anew
    RunTimers();
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120307);
    Answer({{20120305, 1, 4, 0.5, 2, 1300}}, 1);
    ASSERT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 1300u);
}

TEST_F(LongBars, AWeekThatLoadsOverAnOutageOfDaysLosesNone) {
    Subscribe(IBar::kWeekly);
    SendToday(12, 300, "C@@@@@", 20120307);
    RunTimers();
    SetTestClock(kNoon + 2 * 86400, 0); // the computer has slept
    SendToday(12, 20, "C@@@@@", 20120309);
    Answer({{20120305, 1, 4, 0.5, 2, 1000}}, 1);
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120308);
}

TEST_F(LongBars, DaysThatLoadWhileTheComputerSleepsLackNone) {
    Subscribe(IBar::kDaily);
    SendToday(12, 300, "C@@@@@", 20120307);
    RunTimers();
    SetTestClock(kNoon + 2 * 86400, 0);
    SendToday(12, 20, "C@@@@@", 20120309);
    Answer({{20120306, 1, 4, 0.5, 2, 1000}}, 0);
    ASSERT_FALSE(set->IsComplete());
    EXPECT_EQ(LastCall("RequestHistoryCount").end, 20120308);
    Answer({{20120306, 1, 4, 0.5, 2, 1000}, {20120307, 1, 4, 0.5, 2, 1000}, {20120308, 1, 4, 0.5, 2, 1000}}, 0);
    EXPECT_TRUE(set->IsComplete());
    EXPECT_EQ(set->GetCount(), 4);
}

// Tuesday, 6 March, ends after so many answers to a series that is complete with the last one. The quote tells nothing of its last trades.
constexpr int kAnswers = 2;
class ADayThatEnds : public LongBars, public testing::WithParamInterface<std::tuple<IBar::EINTERVAL, int>> {
protected:
    void Serve() { // each question once, with what the market knows by then
        for (const char* function : {"RequestHistoryCount", "RequestHistoryDates"})
            for (const FakeTolbrin::Call& asked : tolbrin.Calls(function)) {
                if (!m_served.insert(asked.id).second) continue;
                std::vector<PastDay> days = {{20120305, 11, 20, 5, 13, 1000},
                                             {20120306, 11, 20, 5, m_hasEnded ? 17.0 : 12.0, m_hasEnded ? 500.0 : 300.0}};
                std::erase_if(days, [&](const PastDay& day) { return day.date > asked.end; });
                const bool isWeek = std::get<0>(GetParam()) == IBar::kWeekly;
                if (isWeek && days.size() == 2) days = {{20120305, 11, 20, 5, days[1].last, days[0].volume + days[1].volume}};
                SendDays(asked.id, days, 0, isWeek);
            }
        RunTimers();
    }
    void End() {
        m_hasEnded = true;
        SendToday(15, 20, "F@@@@H", 20120307);
    }

private:
    std::set<int32_t> m_served;
    bool m_hasEnded = false;
};

TEST_P(ADayThatEnds, IsWholeWhereverTheLoadWas) {
    const auto [interval, endsAfter] = GetParam();
    Subscribe(interval);
    SendToday(12, 300, "G@@@@@", 20120306);
    RunTimers();
    for (int answers = 0; answers < kAnswers + 3; ++answers) {
        if (answers == endsAfter) End();
        Serve();
    }
    ASSERT_TRUE(set->IsComplete());
    const IBar& newest = *set->GetLastBar();
    EXPECT_EQ(newest.GetLast(), 15);
    if (interval == IBar::kWeekly) {
        EXPECT_EQ(newest.GetVolume(), 1520u);
        return;
    }
    ASSERT_EQ(set->GetCount(), 3);
    EXPECT_EQ(newest.GetVolume(), 20u);
    EXPECT_EQ(set->GetBar(1)->GetLast(), 17);
    EXPECT_EQ(set->GetBar(1)->GetVolume(), 500u);
}
INSTANTIATE_TEST_SUITE_P(, ADayThatEnds, testing::Combine(testing::Values(IBar::kDaily, IBar::kWeekly), testing::Range(0, kAnswers + 1)));

TEST_F(LongBars, AnImageBringsWhatTheOneBeforeLacked) {
    Subscribe(IBar::kDaily);
    SendToday(12, 300, "G@@@@@");
    RunTimers();
    Answer({{20120306, 1, 4, 0.5, 2, 1000}}, 0);
    ASSERT_TRUE(set->IsComplete());
    SendToday(14, 500); // of the close, behind which no trade follows
    EXPECT_EQ(set->GetLastBar()->GetLast(), 14);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 500u);
    const size_t asked = tolbrin.Calls("RequestHistoryDates").size();
    SendToday(15, 20, "F@@@@H", 20120308);
    RunTimers();
    EXPECT_EQ(tolbrin.Calls("RequestHistoryDates").size(), asked) << "nothing is missing";
    EXPECT_EQ(set->GetCount(), 3);
}

TEST_F(LongBars, TodayAloneIsNoWeek) {
    Subscribe(IBar::kWeekly);
    SendToday(12, 5000);
    for (int i = 0; i < 200 && !set->IsComplete(); ++i) PassTime(10);
    EXPECT_EQ(tolbrin.Calls("RequestHistoryCount").size(), 2u);
    EXPECT_EQ(set->GetErrorCode(), kErrorNoAnswer);
    EXPECT_EQ(set->GetCount(), 0);
}

TEST_F(LongBars, OfASpanBeginWithAWholeOne) {
    BarSubscriptionOptions options;
    options.SetRealTime(0).SetStartTime(kNoon - 40 * 86400).SetEndTime(kNoon - 10 * 86400); // from Friday, 27 January
    for (const auto& [interval, begin] : {std::pair(IBar::kDaily, 20120127), {IBar::kWeekly, 20120123}, {IBar::kMonthly, 20120101}}) {
        Subscribe(interval, &options);
        PassTime(16);
        EXPECT_EQ(LastCall("RequestHistoryDates").start, begin);
        manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
    }
}

TEST_F(LongBars, OfThePastHaveNothingOfToday) {
    BarSubscriptionOptions options;
    options.SetRealTime(0).SetStartTime(kNoon - 400 * 86400).SetEndTime(kNoon - 300 * 86400);
    Subscribe(IBar::kDaily, &options);
    SendToday(12, 5000);
    SendDays(LastCall("RequestHistoryDates").id, {{20110401, 1, 4, 0.5, 2, 100}});
    EXPECT_THAT(log, ElementsAre("fill 1", "complete"));
}

// --- Corrections ---

class Corrections : public BarSubscriptionTest {
protected:
    void SendCorrection(int kind = 2, int32_t time = kNoon + 12) {
        ByteWriter id;
        id.U32(time);
        id.Zeros(3);
        id.U8(1);
        id.I32(time);
        id.I32(time);
        id.Zeros(4);
        const std::string_view bytes(reinterpret_cast<const char*>(id.Data()), id.Size());
        SendImage(FakeRecords()
                      .Char(1, 'B')
                      .Text(13, "XYZ")
                      .Text(345, "XYZ")
                      .Int(339, kind)
                      .Double(331, 3)
                      .Bytes(337, bytes, 67)
                      .Bytes(338, bytes, 67)
                      .End());
    }
    void Correct() {
        SendCorrection();
        PassTime(180);
    }
};

TEST_F(Corrections, AreLeftToTheHost) {
    FillAndEnd();
    log.clear();
    Correct();
    EXPECT_THAT(log, ElementsAre("pending"));
    EXPECT_TRUE(set->IsCIDPending());
    set->Refresh();
    EXPECT_FALSE(set->IsCIDPending());
}

TEST_F(Corrections, OrBringTheirBarsAnew) {
    FillAndEnd();
    manager.SetIntSetting(kSettingAutoApplyCIDs, 1);
    SendTrade(kNoon + 310, 9, 3);
    log.clear();
    Correct();
    const auto asked = LastCall("RequestBars");
    EXPECT_EQ(asked.start, kNoon - 600);
    EXPECT_EQ(asked.end, kNoon + 900);
    SendBars(asked.id, {At(kNoon - 600, 50)}, {.flags = 0});
    EXPECT_THAT(log, IsEmpty()); // never half of them
    SendBars(asked.id, {At(kNoon - 300, 50), At(kNoon, 50), At(kNoon + 300, 50)}, {});
    EXPECT_THAT(log, ElementsAre("fill 4", "corrected"));
    EXPECT_EQ(set->GetBar(0)->GetLast(), 50);
    SendTrade(kNoon + 311, 60, 3); // the newest bar goes on
    EXPECT_EQ(set->GetLastBar()->GetLast(), 60);

    Correct();
    SendBars(LastCall("RequestBars").id, {At(kNoon - 600, 70)}, {.flags = 0});
    SendBars(LastCall("RequestBars").id, {}, {.status = -7});
    EXPECT_EQ(set->GetCount(), 4); // a failed one costs nothing
    EXPECT_EQ(set->GetBar(0)->GetLast(), 50);
    EXPECT_TRUE(set->IsComplete());
}

TEST_F(Corrections, WaitForTheEndOfOtherRequests) {
    FillAndEnd();
    manager.SetIntSetting(kSettingAutoApplyCIDs, 1);
    for (const bool anew : {true, false}) {
        SendCorrection();
        anew ? set->Refresh() : void(set->RequestMoreBars(20));
        const int32_t loading = Asked();
        PassTime(180);
        EXPECT_EQ(Asked(), loading);
        EXPECT_FALSE(set->IsComplete());
        SendBars(loading, {At(kNoon - 900), At(kNoon - 600), At(kNoon - 300), At(kNoon)}, {});
        if (!anew) SendBars(Asked(), {}, {});
        EXPECT_EQ(log.back(), "complete");
        log.clear();
        const auto corrected = LastCall("RequestBars");
        EXPECT_EQ(corrected.start, kNoon - 600);
        SendBars(corrected.id, {At(kNoon - 600, 50), At(kNoon - 300), At(kNoon)}, {});
        EXPECT_THAT(log, ElementsAre("fill 4", "corrected"));
        EXPECT_THAT(Starts(), ElementsAre(-900, -600, -300, 0));
    }
}

TEST_F(Corrections, MayComeWithoutTheNewestBar) {
    FillAndEnd();
    manager.SetIntSetting(kSettingAutoApplyCIDs, 1);
    SendTrade(kNoon + 310, 9, 3);
    Correct();
    SendBars(LastCall("RequestBars").id, {At(kNoon - 600), At(kNoon - 300), At(kNoon)}, {}); // it had just begun
    SendTrade(kNoon + 312, 8, 4);
    tolbrin.ForgetCalls();
    PassTime(3);
    const auto asked = LastCall("RequestTicks");
    EXPECT_EQ(asked.start, kNoon);
    SendTrades(asked.id, {{kNoon + 5, 10, 100}, {kNoon + 310, 9, 3}, {kNoon + 312, 8, 4}}, {});
    EXPECT_THAT(Starts(), ElementsAre(-600, -300, 0, 300));
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 7u);
}

// --- What the manager does with sets ---

TEST_F(BarSubscriptionTest, AListenerMayGiveItBackOrRefreshOrStop) {
    Start();
    SendAbilities(17);
    const std::function<void()> deeds[] = {
        [&] { manager.UnsubscribeBars(std::exchange(set, nullptr), &listener); },
        [&] { set->Refresh(); },
        [&] {
            manager.Stop();
            manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
        },
    };
    for (const int wrapped : {0, 1}) {
        manager.SetIntSetting(kSettingEditableBars, wrapped);
        for (const auto& deed : deeds) {
            Subscribe();
            log.clear();
            listener.then = [&] {
                listener.then = nullptr;
                deed();
            };
            {
                const CInternalManager::CallScope calls(manager); // as the feeds' own reading has
                SendBars(Asked(), {At(kNoon - 300), At(kNoon)}, {});
            }
            EXPECT_THAT(log, ElementsAre("fill 2"));
            if (set) manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
            if (manager.GetTimerHeap()) RunTimers();
        }
        Start();
        SendAbilities(17);
    }
}

TEST_F(BarSubscriptionTest, EqualSubscriptionsShareASet) {
    Start();
    manager.SetIntSetting(kSettingShareBarSets, 1);
    BarSubscriptionOptions options, later;
    later.SetEndTime(kNoon + 60);
    BarLog second(log, "second ");
    Subscribe(kFiveMinutes, &options);
    EXPECT_EQ(manager.SubscribeBars("XYZ", kFiveMinutes, &second, &later), set); // both go on: the end is now
    later.SetRealTime(0);
    IBarSet* const other = manager.SubscribeBars("XYZ", kFiveMinutes, &second, &later);
    EXPECT_NE(other, set);
    manager.UnsubscribeBars(other, &second);

    manager.SetIntSetting(kSettingShareBarSets, 0); // what is shared stays so
    manager.UnsubscribeBars(set, &second);
    SendBars(Asked(), {}, {});
    EXPECT_EQ(set->GetCount(), 0);
}

TEST_F(BarSubscriptionTest, ReleasedSetsWaitForTheNextSubscription) {
    Start();
    manager.SetIntSetting(kSettingShareBarSets, 1);
    manager.SetIntSetting(kSettingBarSetCache, 0);
    manager.SetIntSetting(kSettingBarSetSeconds, 30);
    Subscribe();
    IBarSet* const first = set;
    manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
    RunTimers();
    Subscribe();
    EXPECT_EQ(set, first);
    manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
    const auto asked = tolbrin.Calls("RequestBars").size();
    PassTime(31);
    PassTime(1); // now it is gone
    Subscribe();
    EXPECT_EQ(tolbrin.Calls("RequestBars").size(), asked + 1);

    manager.Stop(); // a set from before gives nothing any more
    manager.UnsubscribeBars(std::exchange(set, nullptr), &listener);
    Start();
    Subscribe();
    EXPECT_EQ(tolbrin.Calls("RequestBars").size(), asked + 2);
}

TEST_F(BarSubscriptionTest, NeedsItsFeed) {
    Start(kFeedQuotes | kFeedHistory);
    EXPECT_EQ(manager.SubscribeBars("XYZ", kFiveMinutes, &listener, nullptr), nullptr);
    Subscribe(IBar::kDaily);
}

TEST_F(BarSubscriptionTest, TheUsersBarsLieOverTheFeeds) {
    struct Edits : IBarEditContainer, IBarEditMap {
        IBarEditMap* GetEditMap(const char* symbol, IBar::EINTERVAL interval, int) override {
            return std::string_view(symbol) == "XYZ" && interval == kFiveMinutes ? this : nullptr;
        }
        IBar* FindBar(int32_t time) override { return time == kNoon ? &bar : nullptr; }
        int IsEmpty() override { return 0; }
        CGenericBar bar;
    } edits;
    edits.bar.SetLast(77);
    manager.SetBarEditContainer(&edits);
    FillAndEnd();
    EXPECT_EQ(set->GetLastBar()->GetLast(), 77);
    EXPECT_EQ(set->GetBar(0)->GetLast(), 10);
}

} // namespace
