// One option under all its names.
#include "quillmod/plugins/tests/MarketHost.h"

namespace {

class Options : public HostOnBothRoads {
protected:
    // In the past, so that live trades don't matter.
    void ExpectHistoryOf(const std::string& name, const std::string& dated) {
        SCOPED_TRACE(name);
        const int32_t end = (kMorning / kDay - 3) * kDay - 1; // of Friday
        for (const int interval : {int(IBar::kDaily), 5}) {
            const Bars bars(Manager(), name, interval, Until(end, 20));
            ASSERT_TRUE(Loads(bars)) << interval << ": " << bars.error;
            EXPECT_EQ(bars.set->GetSymbol(), name);
            EXPECT_GE(bars.set->GetCount(), 20);
            EXPECT_EQ(Difference(bars.Read(), MarketBars(dated, interval, bars.set->GetFirstBarTime(), end)), "");
        }
        const Ticks ticks(Manager(), name,
                          [&](ITicSubscriptionOptions& options) { options.SetStartTime(end - kDay).SetEndTime(end).SetRealTime(0); });
        ASSERT_TRUE(Loads(ticks));
        EXPECT_GT(ticks.set->GetCount(), 0);
        EXPECT_EQ(Difference(ticks.Read(), MarketTicks(dated, end - kDay, end, "")), "");
    }
};
INSTANTIATE_TEST_SUITE_P(Daskel, Options, testing::Bool());

TEST_P(Options, EveryNameLeadsToTheOptionsOwnHistory) {
    Start(kMorning, 1);
    const std::vector<std::string> spellings[] = {
        {"O:IBM 16D100", "IBM APR100C", "IBM DT"},
        {"O:IBM 16P107.5", "IBM APR107.5P", "IBM PU"},
        {"O:IBM 16P202.5", "IBM APR202.5P"}, // no letters
        {"O:IBM 16D91", "IBM APR91C"},
        {"O:IBM 16P300", "IBM APR300P"}, // its letters are another one's
        {"O:IBM 16D87"},
        {"O:IBM 17A91", "IBM JAN91C"},
        {"O:IBM 18A100"}, // the short names are those of the year before
    };
    for (const auto& names : spellings)
        for (const std::string& name : names) ExpectHistoryOf(name, names.front());
}

TEST_P(Options, AnExpiryOfAnotherYearIsNotTakenForTheNextOne) {
    Start(kMorning + 60 * kDay, 1); // the next April is a year away now
    ExpectHistoryOf("O:IBM 16D100", "O:IBM 16D100");
}

TEST_P(Options, AllNamesMoveAlike) {
    const int64_t trade = MarketTicks("O:IBM 16D100", kMorning, kMorning + 3 * kHour, "TRADESONLY=T").front().start; // they are rare
    Start(int32_t(trade) - 120, 30);
    const Watch named(Manager(), "IBM APR100C"), letters(Manager(), "IBM DT"), dated(Manager(), "O:IBM 16D100");
    const Watch own(Manager(), "IBM APR91C"), half(Manager(), "IBM APR52.5C");
    const Bars minutes(Manager(), "IBM APR100C", 1), days(Manager(), "IBM DT", IBar::kDaily);
    const Ticks ticks(Manager(), "O:IBM 16D100");
    for (const Follower* series : std::initializer_list<const Follower*>{&named, &own, &half, &minutes, &days, &ticks})
        ASSERT_TRUE(WaitUntil([&] { return series->Heard("update"); }));
    ASSERT_TRUE(Hears(named, "update"));
    EXPECT_EQ(named.Price(IQuote::FIELD_BID), letters.Price(IQuote::FIELD_BID));
    EXPECT_TRUE(WaitUntil([&] { return named.Price(IQuote::FIELD_BID) == dated.Price(IQuote::FIELD_BID); }));
    EXPECT_STREQ(named.quote->GetSymbol(), "IBM APR100C");
    EXPECT_EQ(named.Text(IQuote::FIELD_INFO_TEXT), "IBM DT");
    EXPECT_EQ(named.Text(IQuote::FIELD_DESCRIPTION), "IBM 15Apr16 100 Call");
    EXPECT_EQ(own.Price(IQuote::FIELD_STRIKE), Exact(91));
    EXPECT_EQ(half.Price(IQuote::FIELD_STRIKE), Exact(52.5));
    EXPECT_EQ(ticks.source, "O:IBM 16D100");
}

using SharedOptions = MarketHost;

TEST_F(SharedOptions, SubscriptionsThatTheManagerTellsApartLeaveEachOtherAlone) {
    Start(kMorning, 1, {kSettingShareBarSets});
    Manager().SetIntSetting(kSettingEditableBars, 0);
    const Bars plain(Manager(), "O:IBM 16D100", 5);
    Bars(Manager(), "O:IBM 16D100", 5, [](IBarSubscriptionOptions& options) { options.SetUseSettlement(1); }).Leave();
    const Bars again(Manager(), "O:IBM 16D100", 5);
    EXPECT_EQ(again.set, plain.set);
    EXPECT_TRUE(Loads(plain) && Loads(again));
}

TEST_P(Options, WhoJoinsLateHearsWhatTheFirstHeard) {
    Start(kMorning, 30);
    const Watch snapped(Manager(), "IBM APR100C", true), unknown(Manager(), "ZZZ APR100C");
    const Bars bars(Manager(), "O:IBM 16D100", 5), noBars(Manager(), "O:ZZZ 16D100", 5);
    const Ticks ticks(Manager(), "O:IBM 16D100"), noTicks(Manager(), "O:ZZZ 16D100");
    ASSERT_TRUE(Loads(bars) && Loads(ticks));
    ASSERT_TRUE(WaitUntil([&] { return snapped.Heard("update") && unknown.error && noBars.error && noTicks.error; }));

    const Watch lasting(Manager(), "IBM APR100C"), unknownToo(Manager(), "ZZZ APR100C");
    const Bars barsToo(Manager(), "O:IBM 16D100", 5), noBarsToo(Manager(), "O:ZZZ 16D100", 5);
    const Ticks ticksToo(Manager(), "O:IBM 16D100"), noTicksToo(Manager(), "O:ZZZ 16D100");
    EXPECT_EQ(lasting.quote, snapped.quote);
    EXPECT_EQ(ticksToo.set, ticks.set);
    ASSERT_TRUE(Loads(barsToo) && Loads(ticksToo) && Hears(lasting, "update", 3));
    ASSERT_TRUE(WaitUntil([&] { return unknownToo.error && noBarsToo.error && noTicksToo.error; }));
    EXPECT_THAT((std::array{unknownToo.error, noBarsToo.error, noTicksToo.error}), testing::Each(int(kErrorNotConverted)));
    EXPECT_EQ(snapped.events.size(), 1u);
    EXPECT_EQ(unknown.events.size(), 1u);

    const Watch third(Manager(), "IBM APR100C");
    EXPECT_TRUE(third.events.empty()) << "whoever leaves at the first update has no quote to give back yet";
    EXPECT_TRUE(WaitUntil([&] { return third.Heard("update"); }));
}

} // namespace
