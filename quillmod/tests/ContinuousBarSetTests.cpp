// A continuous series over scripted feeds, where live trades meet its history.
#include "quillmod/base/SubscriptionOptions.h"
#include "quillmod/tests/BarLog.h"
#include "quillmod/tests/PastFeedTest.h"
#include "tests/support/TestHome.h"

namespace {

class ContinuousBarSetTest : public PastFeedTest {
protected:
    ContinuousBarSetTest() {
        manager.SetIntSetting(kSettingContinuousContracts, 1);
        manager.SetStringSetting(kTextRollPreferences, (TestHome::Folder() + "none").c_str()); // so ES rolls on the first of its months
        Start();
        SendAbilities(17);
    }
    void AnswerProbe() { SendImage(FakeRecords().Char(1, 'H').Text(13, "ES M2").Text(397, "ES 1!").End()); }
    void LoadOneBar(int32_t start = kNoon) { // of 100
        BarSubscriptionOptions options;
        options.SetBarCount(1);
        set = manager.SubscribeBars("ES 1!", IBar::EINTERVAL(5), &listener, &options);
        AnswerProbe();
        const auto asked = LastCall("RequestBars");
        EXPECT_EQ(asked.text, "ES M2");
        SendBars(asked.id, {{start, 10, 10, 10, 10, 100}}, {});
        AnswerProbe(); // of its quote
    }
    ~ContinuousBarSetTest() override { manager.UnsubscribeBars(set, &listener); }

    BarLog listener{log};
    IBarSet* set = nullptr;
};

TEST_F(ContinuousBarSetTest, AQuoteThatLagsAddsNothingToTheFilledGap) {
    LoadOneBar();
    SendTrade(kNoon + 20, 12, 7, "ES M2");
    PassTime(30);
    SendTrades(LastCall("RequestTicks").id, {{kNoon + 20, 12, 7}, {kNoon + 20, 13, 50}}, {});
    SendTrade(kNoon + 20, 13, 50, "ES M2");
    SendTrade(kNoon + 21, 14, 1, "ES M2");
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 58u);
}

TEST_F(ContinuousBarSetTest, ATradeOfAQuoteThatOthersHaveCountsOnce) {
    struct : IQuoteListener {
        void OnQuoteUpdate(IQuote*) override {}
        void OnQuoteError(IQuote*, int) override {}
    } other;
    IQuote* const quote = manager.SubscribeQuote("ES M2", &other, 0);
    SendImage(FakeRecords().Char(1, 'H').Text(13, "ES M2").End());
    ASSERT_TRUE(quote->GetBool(IQuote::FIELD_FULL_SET));
    LoadOneBar();
    SendTrade(kNoon + 20, 12, 7, "ES M2");
    RunTimers(); // a new listener may be told of the latest update once more
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 107u);
    manager.UnsubscribeQuote(quote, &other);
}

TEST_F(ContinuousBarSetTest, ARollInTheSessionLeavesNoTradeOfTheOldContractBehindIt) {
    constexpr int32_t kRoll = 1338508800; // 1 June 2012
    SetTestClock(kRoll - 100, 0);
    LoadOneBar(kRoll - 300);
    SendTrade(kRoll, 12, 7, "ES M2");
    EXPECT_EQ(set->GetLastBarTime(), kRoll);
    PassTime(102); // the quote moves on
    SendImage(FakeRecords().Char(1, 'H').Text(13, "ES U2").Time(15, kRoll + 2).Time(16, kRoll + 2).End());
    PassTime(3);
    SendTrades(LastCall("RequestTicks").id, {}, {});
    SendTrade(kRoll + 10, 20, 5, "ES U2");
    EXPECT_EQ(set->GetCount(), 2);
    EXPECT_EQ(set->GetLastBar()->GetLow(), 20);
    EXPECT_EQ(set->GetLastBar()->GetVolume(), 5u);
}

} // namespace
