// A continuous series over scripted feeds, where live trades meet its history.
#include "quillmod/manager/SubscriptionOptions.h"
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
    void LoadOneBar() { // of 100
        BarSubscriptionOptions options;
        options.SetBarCount(1);
        set = manager.SubscribeBars("ES 1!", IBar::EINTERVAL(5), &listener, &options);
        AnswerProbe();
        const auto asked = LastCall("RequestBars");
        EXPECT_EQ(asked.text, "ES M2");
        SendBars(asked.id, {{kNoon, 10, 10, 10, 10, 100}}, {});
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

} // namespace
