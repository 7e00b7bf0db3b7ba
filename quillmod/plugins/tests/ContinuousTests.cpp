// Futures that roll, against their contracts put end to end.
#include "platform/core/include/Calendar.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/ICCTicSetPlugin.h"
#include "quillmod/plugins/tests/MarketHost.h"
#include "tests/support/TestHome.h"

#include <array>
#include <deque>

namespace {

constexpr int32_t kRollDay = 1457568000; // 10 March 2016, 00:00 UTC: ES leaves March for June
constexpr int kDaily = IBar::kDaily, kWeekly = IBar::kWeekly, kMonthly = IBar::kMonthly;

struct Chain {
    const char *symbol, *root, *ending;
    int step, position; // months between contracts
    int daysBefore;     // the third Friday
    bool adjusted;
};
constexpr Chain kES{"ES 1!", "ES", "", 3, 1, 8, true}, kSecondES{"ES 2!", "ES", "", 3, 2, 8, true};
constexpr Chain kCL{"CL 1!-CME", "CL", "-CME", 1, 1, 2, false};

Rows Merged(const Rows& days, int interval) {
    Rows rows;
    for (Row day : days) {
        const int number = int(day.start / kDay);
        day.start = int64_t(interval == kWeekly ? number - WeekdayOf(number) : number - DateOfDay(number).day + 1) * kDay;
        if (rows.empty() || rows.back().start != day.start) {
            rows.push_back(day);
            continue;
        }
        Row& row = rows.back();
        row = {row.start, row.open, std::max(row.high, day.high), std::min(row.low, day.low), day.last, row.volume + day.volume};
    }
    return rows;
}

class Continuous : public MarketHost {
protected:
    // Months are counted from the year 0. `asOf` decides which rolls shift the prices.
    Rows EndToEnd(const Chain& chain, int interval, int64_t from, int64_t to, int64_t asOf) const {
        const auto rollOf = [&](int month) { return int64_t(NthWeekday(month / 12, month % 12 + 1, 4, 3) - chain.daysBefore) * kDay; };
        const auto nameOf = [&](int front) {
            const int month = front + (chain.position - 1) * chain.step;
            return Format("%s %c%d%s", chain.root, kFuturesMonthLetters[size_t(month % 12)], month / 12, chain.ending);
        };
        int front = 1989 * 12 + 11;
        while (rollOf(front) < std::max(asOf, to)) front += chain.step;
        Rows rows;
        for (int64_t shift = 0; rollOf(front) > from; front -= chain.step) {
            const int64_t begin = rollOf(front - chain.step);
            Rows part = MarketBars(nameOf(front), std::max(interval, kDaily), std::max(from, begin), std::min(to, rollOf(front) - 1), to);
            for (Row& row : part) row = {row.start, row.open + shift, row.high + shift, row.low + shift, row.last + shift, row.volume};
            rows.insert(rows.begin(), part.begin(), part.end());
            const auto closeOf = [&](int month) {
                return MarketBars(nameOf(month), kDaily, begin - 7 * kDay, begin - 1, asOf).back().last;
            };
            if (chain.adjusted && begin > from && begin < asOf) shift += closeOf(front) - closeOf(front - chain.step);
        }
        return interval < kDaily ? Merged(rows, interval) : rows;
    }

    // The newest bar may be a few seconds behind the market.
    std::string Fault(const Bars& bars, const Chain& chain, int64_t asOf) const {
        const Rows got = bars.Read();
        const int interval = bars.set->GetInterval();
        if (got.empty()) return "no bars";
        Rows wanted = EndToEnd(chain, interval, got.front().start, Now(), asOf);
        for (int64_t time = Now() + 30; time > Now() - 200 && !wanted.empty() && wanted.back() != got.back(); --time) {
            const Rows then = EndToEnd(chain, interval, got.back().start, time, asOf);
            if (then.size() != 1 || then.back() != got.back()) continue;
            std::erase_if(wanted, [&](const Row& row) { return row.start >= got.back().start; });
            wanted.push_back(got.back());
        }
        return Difference(got, wanted);
    }
    void ExpectEndToEnd(const Bars& bars, const Chain& chain, int64_t asOf = Now()) {
        SCOPED_TRACE(Format("%s at %d", chain.symbol, bars.set->GetInterval()));
        ExpectSoonNoFault([&] { return Fault(bars, chain, asOf); });
    }
};

class ContinuousAt : public Continuous, public testing::WithParamInterface<int32_t> {};

TEST_P(ContinuousAt, BarsAreTheContractsEndToEnd) {
    Start(GetParam(), 1, {kSettingContinuousContracts});
    const struct {
        const Chain& chain;
        int interval, count;
    } series[] = {{kES, kDaily, 600},  {kSecondES, kDaily, 200}, {kCL, kDaily, 200}, {kES, kWeekly, 60},
                  {kCL, kMonthly, 14}, {kES, 30, 2500},          {kCL, 5, 4000},     {kSecondES, 1, 300}};
    for (const auto& [chain, interval, count] : series) {
        const Bars bars(Manager(), chain.symbol, interval, Count(count));
        ASSERT_TRUE(Loads(bars)) << chain.symbol << " " << bars.error;
        EXPECT_GE(bars.set->GetCount(), count);
        EXPECT_STREQ(bars.set->GetSymbol(), chain.symbol);
        ExpectEndToEnd(bars, chain);
    }
}
// In a session, on a roll day before and after the open, and at a weekend.
INSTANTIATE_TEST_SUITE_P(Moments, ContinuousAt,
                         testing::Values(kMorning, kRollDay + 3 * kHour, kRollDay + 16 * kHour, kRollDay + 3 * kDay));

TEST_F(Continuous, AnEndInThePastIsShiftedByTheRollsSince) {
    Start(kMorning, 1, {kSettingContinuousContracts});
    const int32_t end = kMorning / kDay * kDay - 400 * kDay - 1;
    for (const int interval : {kDaily, 30}) {
        const Bars bars(Manager(), kES.symbol, interval, Until(end, 200));
        ASSERT_TRUE(Loads(bars));
        EXPECT_GE(bars.set->GetCount(), 200);
        EXPECT_EQ(Difference(bars.Read(), EndToEnd(kES, interval, bars.set->GetFirstBarTime(), end, kMorning)), "");
    }
}

TEST_F(Continuous, MoreGoesOnWhereTheSeriesEndedDownToTheFirstContract) {
    const int32_t in1992 = 699375600; // 1 March is a Sunday; this is the Friday before, in the session
    Start(in1992 - kDay, 10, {kSettingContinuousContracts});
    Bars bars(Manager(), kES.symbol, kDaily, [&](IBarSubscriptionOptions& options) { options.SetStartTime(in1992 - 30 * kDay); });
    ASSERT_TRUE(Loads(bars));
    EXPECT_GT(bars.set->GetFirstBarTime(), in1992 - 30 * kDay);
    ASSERT_TRUE(bars.set->RequestMoreBars(100));
    ASSERT_TRUE(Hears(bars, "complete"));
    bars.set->ShrinkToCount(10, 0);
    ASSERT_TRUE(bars.set->RequestMoreBars(100000));
    ASSERT_TRUE(Hears(bars, "complete"));
    EXPECT_EQ(bars.set->GetFirstBarTime(), (kFirstDay + 1) * kDay);
    EXPECT_FALSE(bars.set->RequestMoreBars(1));
    EXPECT_TRUE(bars.set->IsComplete());
    ASSERT_TRUE(Hears(bars, "update", 3));
    ExpectEndToEnd(bars, kES);
}

TEST_F(Continuous, LiveBarsMissNoTradeAlsoWhenTheMarketDies) {
    Start(kMorning + 17, 20, {kSettingContinuousContracts});
    const Bars minutes(Manager(), kES.symbol, 1), weeks(Manager(), kES.symbol, kWeekly, Count(5));
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(Hears(minutes, "update", 20));
        ExpectEndToEnd(minutes, kES);
        ExpectEndToEnd(weeks, kES);
        if (round) break;
        m_market->Kill();
        m_market->Start();
    }
}

TEST_F(Continuous, TheQuoteMovesOnAtTheRollThoughTheMarketIsClosed) {
    Start(kRollDay - 200, 40, {kSettingContinuousContracts});
    const Watch front(Manager(), "ES 1!"), second(Manager(), "ES 2!");
    const Ticks ticks(Manager(), "ES 1!");
    const Bars days(Manager(), "ES 1!", kDaily, Count(5));
    ASSERT_TRUE(Loads(ticks) && Loads(days) && WaitUntil([&] { return front.Heard("update") && second.Heard("update"); }));
    if (Now() >= kRollDay) GTEST_SKIP() << "the machine was too slow to see the old contract";
    EXPECT_EQ(front.Contract(), "ES H6");
    EXPECT_EQ(second.Contract(), "ES M6");
    EXPECT_STREQ(front.quote->GetSymbol(), "ES 1!");
    EXPECT_STREQ(ticks.set->GetSymbol(), "ES 1!");

    ASSERT_TRUE(WaitUntil([&] { return front.Contract() == "ES M6" && second.Contract() == "ES U6"; }));
    char contract[16];
    dynamic_cast<ICCTicSetPlugin&>(*Manager().FindTicSetPlugin("ES 1!")).GetCurrentContract("ES 1!", contract, sizeof contract);
    EXPECT_STREQ(contract, "ES M6");
    const Row newest = ticks.Read().back(); // on a busy machine one of the new day has come already
    EXPECT_EQ(newest, MarketTicks("ES H6", kRollDay - kDay, newest.start, "").back()) << "ticks stay with their contract";

    ExpectEndToEnd(days, kES, kRollDay - 1); // not adjusted before the refresh
    days.set->Refresh();
    ASSERT_TRUE(Hears(days, "complete"));
    ExpectEndToEnd(days, kES);
}

TEST_F(Continuous, RunningBarsTakeTheNewContractsTrades) {
    const Chain tokyo{"NK 1!-TSE", "NK", "-TSE", 1, 1, 2, false}; // opens as it rolls
    const int32_t roll = kRollDay + 6 * kDay;
    Start(roll - 100, 30, {kSettingContinuousContracts});
    const Bars minutes(Manager(), tokyo.symbol, 1), days(Manager(), tokyo.symbol, kDaily, Count(5));
    ASSERT_TRUE(WaitUntil([&] { return minutes.set->GetLastBarTime() > roll && days.set->GetLastBarTime() == roll; }));
    ExpectEndToEnd(minutes, tokyo);
    ExpectEndToEnd(days, tokyo);

    ASSERT_TRUE(WaitUntil([&] { return minutes.set->GetLastBarTime() > roll + 120; }));
    minutes.set->ShrinkToCount(1, 0);
    ASSERT_TRUE(minutes.set->RequestMoreBars(10) && Hears(minutes, "complete"));
    ExpectEndToEnd(minutes, tokyo);
}

TEST_F(Continuous, AWeekHasTheOpenInterestOfItsLastDay) {
    Start(kMorning, 1, {kSettingContinuousContracts});
    const int32_t saturday = (kMorning / kDay - 3) * kDay;
    const Bars days(Manager(), kES.symbol, kDaily, Until(saturday, 5)), weeks(Manager(), kES.symbol, kWeekly, Until(saturday, 2));
    ASSERT_TRUE(Loads(days) && Loads(weeks));
    const double friday = days.set->GetLastBar()->GetOpenInterest();
    ASSERT_NE(days.set->GetBar(days.set->GetCount() - 5)->GetOpenInterest(), friday);
    EXPECT_EQ(weeks.set->GetLastBar()->GetOpenInterest(), friday);
}

TEST_F(Continuous, TheUsersRulesHoldAtTheNextRefresh) {
    Start(kMorning + 4 * kDay, 1, {kSettingContinuousContracts});
    Manager().SetStringSetting(kTextRollPreferences, TestHome::Folder().c_str());
    const auto prefer = [](const char* file, const char* offset) {
        ASSERT_TRUE(
            WriteWholeFile(TestHome::Folder() + file,
                           Format(R"(<ROLLPREFERENCES version="1"><ROOT name="ES" rollid="mine" months="HMUZ"/><ROLL rollid="mine">)"
                                  R"(<ANCHOR type="weekday" name="Friday" index="3"/>%s</ROLL></ROLLPREFERENCES>)",
                                  offset)));
    };
    prefer("rollprefs.tab", "");
    const Bars bars(Manager(), "ES 1!", kDaily);
    const Watch quote(Manager(), "ES 1!");
    const Ticks ticks(Manager(), "ES 1!");
    EXPECT_TRUE(WaitUntil([&] { return bars.error && quote.error && ticks.error; })) << "a rule without an offset names no contract";

    prefer("user-rollprefs.tab", R"(<OFFSET type="calendar" index="-21"/>)");
    bars.set->Refresh();
    ASSERT_TRUE(Hears(bars, "complete"));
    EXPECT_EQ(bars.set->GetErrorCode(), 0);
    ExpectEndToEnd(bars, {"ES 1!", "ES", "", 3, 1, 21, false});
}

TEST_F(Continuous, AHostsOwnCompressionGivesTheFeedsBars) {
    // Serves "#XYZ" with the feed's bars of XYZ.
    struct Source : IBarSetPlugin {
        explicit Source(Quillmod& manager) : manager(manager) {}
        int CanHandleSymbol(const char* symbol, IBar::EINTERVAL) override { return *symbol == '#'; }
        IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                               IBarSubscriptionOptions* options) override {
            asked = Format("%d x %d", interval, options->GetBarCount());
            return manager.SubscribeBars(symbol + 1, interval, listener, options);
        }
        int UnsubscribeBars(IBarSet* set, IBarListener* listener) override {
            manager.UnsubscribeBars(set, listener);
            return 1;
        }
        Quillmod& manager;
        std::string asked;
    };
    Start(kMorning + 217, 20);
    Source source(Manager());
    IBarSetPlugin* const compression = Manager().CreateCompressionBarSetPlugin(&source, 2);
    Manager().AddBarSetPlugin(compression);
    {
        const Bars own(Manager(), "#XYZ", 5), feed(Manager(), "XYZ", 5, Count(600));
        ASSERT_TRUE(Loads(own) && Loads(feed));
        EXPECT_EQ(source.asked, "1 x 1500");
        ASSERT_TRUE(own.set->RequestMoreBars(20));
        const int32_t newest = own.set->GetLastBarTime();
        ASSERT_TRUE(WaitUntil([&] { return own.set->IsComplete() && own.set->GetLastBarTime() > newest; }));
        EXPECT_GE(own.set->GetCount(), 320);
        ExpectSoonNoFault([&] {
            Rows wanted = feed.Read(), got = own.Read();
            const int64_t from = std::max(wanted.front().start, got.front().start);
            for (Rows* rows : {&wanted, &got}) std::erase_if(*rows, [&](const Row& row) { return row.start < from; });
            return Difference(got, wanted);
        });
    }
    Manager().RemoveBarSetPlugin(compression);
    Manager().DestroyBarSetPlugin(compression);
}

// --- What the service rolls ---

using Answered = HostOnBothRoads;
INSTANTIATE_TEST_SUITE_P(Daskel, Answered, testing::Bool());

TEST_P(Answered, WhoAsksForAQuoteWithoutPricesHearsOfIt) {
    Start(kMorning, 1, {kSettingContinuousContracts});
    const int inSmallLetters = GetParam() ? kErrorUnknownSymbol : 0; // only the data manager wants capitals
    for (const auto& [symbol, error] : {std::pair{"ES 9!", 0},       // never traded so far
                                        {"XYZ,100,T,false", kErrorUnknownSymbol},
                                        {"%ES;5e", inSmallLetters}}) {
        const Watch quote(Manager(), symbol);
        EXPECT_TRUE(WaitUntil([&] { return !quote.events.empty(); })) << symbol;
        EXPECT_EQ(quote.error, error) << symbol;
    }
}

using ServerRolled = HostOnBothRoads;
INSTANTIATE_TEST_SUITE_P(Daskel, ServerRolled, testing::Bool());

TEST_P(ServerRolled, PercentQuotesChangeAtTheirRollPoints) {
    const int32_t friday = kRollDay + kDay + 16 * kHour; // before the Sunday that lies five days before the expiry
    Start(friday, 1, {kSettingServerContinuousContracts});
    const Watch byExpiry(Manager(), "%ES;5e"), byMonth(Manager(), "%ES;2m");
    ASSERT_TRUE(WaitUntil([&] { return byExpiry.Heard("update") && byMonth.Heard("update"); }));
    EXPECT_EQ(byExpiry.Contract(), "ES H6");
    EXPECT_EQ(byMonth.Contract(), "ES M6");

    StartMarket(friday + 3 * kDay, 10);
    EXPECT_TRUE(WaitUntil([&] { return byExpiry.Contract() == "ES M6"; }));
    EXPECT_EQ(byMonth.Contract(), "ES M6");
    StartMarket(friday + 81 * kDay, 10); // 31 May
    EXPECT_TRUE(WaitUntil([&] { return byMonth.Contract() == "ES U6"; }));
    EXPECT_EQ(byExpiry.Contract(), "ES M6");
    EXPECT_STREQ(byMonth.quote->GetSymbol(), "%ES;2m");
}

TEST_P(ServerRolled, PercentQuotesLeaveAContractThatHasFallenSilent) {
    const int32_t midnight = kRollDay + 9 * kDay + 4 * kHour; // in New York, after the expiry
    Start(midnight - 150, 30, {kSettingServerContinuousContracts});
    const Watch quote(Manager(), "%ES");
    ASSERT_TRUE(WaitUntil([&] { return quote.Heard("update"); }));
    if (Now() >= midnight) GTEST_SKIP() << "the machine was too slow to see the old contract";
    EXPECT_EQ(quote.Contract(), "ES H6");
    EXPECT_TRUE(WaitUntil([&] { return quote.Contract() == "ES M6"; }));
}

TEST_P(ServerRolled, ForwardedSetsChangeWithTheMarketAndSaySo) {
    const int32_t midnight = kRollDay + 9 * kDay + 4 * kHour; // in New York, after the expiry
    Start(midnight - 150, 30, {kSettingForwards, kSettingServerContinuousContracts});
    const Bars bars(Manager(), "ES 1!", kDaily, Count(20)), front(Manager(), "ES #F", kDaily, Count(20)),
        chosen(Manager(), "%ES", kDaily, Count(20));
    const Ticks ticks(Manager(), "ES 1!");
    ASSERT_TRUE(Loads(bars) && Loads(ticks) && Loads(front) && Loads(chosen));
    if (Now() >= midnight) GTEST_SKIP() << "the machine was too slow to see the old contract";
    EXPECT_EQ(Difference(bars.Read(), MarketBars("ES H2016", kDaily, bars.set->GetFirstBarTime(), Now())), "");

    ASSERT_TRUE(
        WaitUntil([&] { return bars.Heard("changed") && ticks.Heard("changed") && bars.set->IsComplete() && ticks.set->IsComplete(); }));
    EXPECT_EQ(Difference(bars.Read(), MarketBars("ES M6", kDaily, bars.set->GetFirstBarTime(), Now())), "");
    EXPECT_EQ(ticks.Read().back(), MarketTicks("ES M6", Now() - kDay, Now(), "").back());
    EXPECT_STREQ(bars.set->GetSymbol(), "ES 1!");
    for (const Bars* other : {&front, &chosen}) {
        ASSERT_TRUE(WaitUntil([&] { return other->Heard("changed") && other->set->IsComplete(); }));
        EXPECT_EQ(Difference(other->Read(), MarketBars("ES M6", kDaily, other->set->GetFirstBarTime(), Now())), "");
    }
}

TEST_P(ServerRolled, EachTickComesOnceUnderWhicheverNamesItsContractIsOpen) {
    Start(kMorning, 20, {kSettingForwards});
    const auto fault = [&](const Ticks& ticks) {
        Rows got = ticks.Read();
        const int64_t oldest = got.front().start, newest = got.back().start; // these seconds may not be whole
        std::erase_if(got, [&](const Row& row) { return row.start == oldest || row.start == newest; });
        const Rows wanted = MarketTicks(Find(ticks.set->GetSymbol()).symbol, oldest + 1, newest - 1, "");
        return Difference(got, wanted);
    };
    for (const auto& names : {std::array{"ES #F", "ES 1!", "ES H6"}, {"CL H6", "CL #F", "CL 1!"}, {"GC 1!", "GC H6", "GC #F"}}) {
        std::deque<Ticks> open;
        const auto expectEachOnce = [&] {
            for (const Ticks& ticks : open) ASSERT_TRUE(Hears(ticks, "update", 4));
            for (const Ticks& ticks : open) ExpectSoonNoFault([&] { return fault(ticks); });
        };
        for (const char* name : names) {
            SCOPED_TRACE(name);
            ASSERT_TRUE(Loads(open.emplace_back(Manager(), name)));
            expectEachOnce();
        }
        StartMarket(int32_t(Now()), 20); // the data manager, too, goes and comes back
        expectEachOnce();
        open.pop_front();
        expectEachOnce();
    }
}

TEST_P(ServerRolled, AHashQuoteShowsYesterdayUntilTheClose) {
    const int32_t close = kMorning + 6 * kHour;
    Start(close - 150, 30, {kSettingHashQuotes, kSettingContinuousContracts});
    const Watch hash(Manager(), "#ES H6"), front(Manager(), "#ES 1!");
    const auto shown = [&] {
        return Row{0,
                   hash.Price(IQuote::FIELD_OPEN),
                   hash.Price(IQuote::FIELD_HIGH),
                   hash.Price(IQuote::FIELD_LOW),
                   hash.Price(IQuote::FIELD_LAST),
                   hash.Price(IQuote::FIELD_TOTAL_VOLUME) / Exact(1)};
    };
    Rows days = MarketBars("ES H6", kDaily, close - kDay, close, close);
    for (Row& day : days) day.start = 0;
    ASSERT_TRUE(WaitUntil([&] { return shown().last; }));
    if (Now() < close) { EXPECT_EQ(shown(), days.front()); }
    EXPECT_TRUE(WaitUntil([&] { return shown() == days.back(); })) << testing::PrintToString(shown());
    EXPECT_EQ(hash.Text(IQuote::FIELD_EXCHANGE), "CME");
    EXPECT_EQ(hash.Text(IQuote::FIELD_BID), "");
    EXPECT_TRUE(WaitUntil([&] { return front.Heard("update") && front.Price(IQuote::FIELD_LAST) == hash.Price(IQuote::FIELD_LAST); }));
}

} // namespace
