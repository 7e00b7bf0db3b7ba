#include "client/operators/bars/OpBar2.h"

#include "ECommon/EPrice.h"
#include "client/tests/BarHost.h"
#include "platform/core/include/Clock.h"
#include "quillmod/include/Playback.h"

#include <map>
#include <set>

using testing::ElementsAre;

namespace {

struct Bars : BarHost {};

TEST_F(Bars, DaysArriveAndMove) {
    ScriptedBarSet& days = Open("XYZ,D", 400);
    EXPECT_STREQ(days.GetSymbol(), "XYZ");
    EXPECT_EQ(days.GetInterval(), IBar::kDaily);
    EXPECT_EQ(manager.bars[0].options.GetBarCount(), 400);
    EXPECT_EQ(manager.bars[0].options.GetRealTime(), 1);
    EXPECT_TRUE(set->IsRequestPending());

    days.BackFill(
        {{Utc(2016, 1, 29), 10, 12, 9, 11, 1000}, {Utc(2016, 2, 1), 11, 13, 10, 12, 2000}, {Utc(2016, 2, 2), 12, 14, 11, 13, 3000}});
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(1, -3, -1), ElementsAre(1, -3, -1)));
    EXPECT_THAT(Bar(-3), ElementsAre(10, 12, 9, 11, 1000)); // Friday stands beside Monday
    EXPECT_THAT(Bar(-1), ElementsAre(12, 14, 11, 13, 3000));
    EXPECT_TRUE(set->IsRequestPending()); // the rest is missing
    EXPECT_THAT(days.askedFor, ElementsAre(396));
    days.BackFill({});
    EXPECT_FALSE(set->IsRequestPending()); // there are no more
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(2, 0, 0)));

    days.Update({Utc(2016, 2, 3), 13, 13, 13, 13, 100});
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(1, -1, 0)));
    days.Update({Utc(2016, 2, 3), 13, 15, 13, 14.5, 200, 7});
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(1, 0, 0)));
    EXPECT_THAT(Bar(0), ElementsAre(13, 15, 13, 14.5, 200, 7));
    double average;
    EXPECT_TRUE(set->GetRecDouble(0, set->GetFieldIx("AvgOHLC"), &average));
    EXPECT_EQ(average, (13 + 15 + 13 + 14.5) / 4);

    days.Update({Utc(2016, 2, 4), 14, 14, 14, 14, 1}); // the next day: the window goes with it
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(0, 1, 0), ElementsAre(1, 0, 1)));
    days.Update({Utc(2016, 2, 6), 1, 1, 1, 1, 1}); // a Saturday has no place
    EXPECT_THAT(Bar(1), ElementsAre(14, 14, 14, 14, 1));
    EXPECT_TRUE(Bar(2).empty());
}

TEST_F(Bars, LongMinutesAreMadeOfShortOnesFromTheSessionsOpen) {
    ScriptedBarSet& halves = Open("XYZ,60", 10);
    EXPECT_EQ(halves.GetInterval(), 30);
    EXPECT_EQ(manager.bars[0].options.GetBarCount(), 300);
    std::vector<ScriptedBar> bars;
    for (int half = 0; half < 4; ++half) // from 9:30 on
        bars.emplace_back(Utc(2016, 2, 3, 9, 30) + half * 1800, 10 + half, 20 + half, 5 - half, 15 + half, 100);
    bars.emplace_back(Utc(2016, 2, 2, 16, 30), 1, 1, 1, 1, 1); // after hours
    std::rotate(bars.begin(), bars.end() - 1, bars.end());
    halves.BackFill(bars);
    EXPECT_THAT(Bar(-1), ElementsAre(10, 21, 4, 16, 200)); // 9:30 to 10:30
    EXPECT_THAT(Bar(0), ElementsAre(12, 23, 2, 18, 200));
    EXPECT_TRUE(Bar(-2).empty());
    uint32_t open;
    ASSERT_TRUE(set->GetETime(0, TRecordSet::OpenTime, &open));
    EXPECT_EQ(ETime(open).Format(), "02/03/2016 10:30:00");

    halves.Update({Utc(2016, 2, 3, 11, 0), 13, 40, 1, 39, 500}); // the second half of the newest hour
    EXPECT_THAT(Bar(0), ElementsAre(12, 40, 1, 39, 600));

    // Scrolling back brings older ones; their last hour grows together with what was there.
    set->Scroll(-200, true);
    ASSERT_EQ(halves.askedFor.size(), 1u);
    halves.BackFill({{Utc(2016, 2, 2, 15, 30), 7, 8, 6, 7, 10}});
    EXPECT_THAT(Bar(-2), ElementsAre(7, 8, 6, 7, 10));
    EXPECT_THAT(Bar(-1), ElementsAre(10, 21, 4, 16, 200));
}

TEST_F(Bars, APageMayComeInPiecesWhileTradesGoOn) {
    ScriptedBarSet& minutes = Open("XYZ,1", 2);
    const auto bar = [](int minute) { return ScriptedBar(Utc(2016, 2, 3, 11, minute), 1, 1, 1, 1, 10); };
    const auto older = [](int minute) { return ScriptedBar(Utc(2016, 2, 3, 10, minute), 1, 1, 1, 1, 10); };
    minutes.BackFill({bar(0), bar(1), bar(2)});
    set->Scroll(-5, true);
    minutes.BackFill({older(56), older(57)}, false);
    minutes.Update(bar(2));
    minutes.bars.insert(minutes.bars.begin() + 2, {older(58), older(59)});
    minutes.BackFill({});
    for (int32_t record = -6; record <= 0; ++record) EXPECT_FALSE(Bar(record).empty()) << record;
}

TEST_F(Bars, OlderOnesOfAFileAreThereWithTheRequest) {
    ScriptedBarSet& minutes = Open("XYZ,1", 2);
    const auto bar = [](int hour, int minute) { return ScriptedBar(Utc(2016, 2, 3, hour, minute), 1, 1, 1, 1, 10); };
    minutes.BackFill({bar(11, 0), bar(11, 1), bar(11, 2)});
    minutes.fromFile = {bar(10, 57), bar(10, 58), bar(10, 59)};
    set->Scroll(-3, true);
    minutes.Complete();
    for (int32_t record = -5; record <= 0; ++record) EXPECT_FALSE(Bar(record).empty()) << record;
}

TEST_F(Bars, YearsOfMinutesComeInPartsWhileSomebodyLooks) {
    constexpr int kYears = 30 * 252 * 390, kMostInOneTurn = 100000; // typing waits while they are stored
    session.parameters[Param::CacheBars] = 1;
    ScriptedBarSet& minutes = Open("XYZ,1", 2);
    int hour = 16;
    const auto answer = [&] { minutes.BackFill({{Utc(2016, 2, 2, --hour, 0), 1, 1, 1, 1, 10}}); };
    answer();
    minutes.askedFor.clear();
    set->Scroll(-kYears, true);
    answer();
    EXPECT_EQ(minutes.askedFor.size(), 2u); // it goes on by itself
    EXPECT_LE(std::ranges::max(minutes.askedFor), kMostInOneTurn);

    set.reset();
    answer();
    EXPECT_EQ(minutes.askedFor.size(), 2u);
    Create("XYZ,1", 2);
    ASSERT_EQ(manager.bars.size(), 1u); // the series was kept
    EXPECT_EQ(minutes.askedFor.size(), 2u);
    set->Scroll(-kYears, true);
    EXPECT_EQ(minutes.askedFor.size(), 3u);
}

TEST_F(Bars, YearsOfMinutesEndWhenEverybodyIsBackAtNewerBars) {
    constexpr int kYears = 30 * 252 * 390, kLength = 20;
    const std::unique_ptr<TRecordSet> average(session.GetOperatorMgr().CreateTRecordSet("MA(XYZ,Close,20,0),1", TRecordSet::Slides));
    average->Init(2, 0);
    ScriptedBarSet& minutes = Open("XYZ,1", 2);
    int oldest = 93; // minutes since the open; the newest bar is that of now
    const auto answer = [&](int count) {
        std::vector<ScriptedBar> bars;
        for (oldest -= count; std::ssize(bars) < count;) {
            const auto minute = oldest + int(bars.size());
            bars.emplace_back(Utc(2016, 2, 3, 9, 30) + minute * 60, minute, minute, minute, minute, 10);
        }
        minutes.BackFill(bars);
    };
    answer(30);
    for (TRecordSet* window : {set.get(), average.get()}) window->Scroll(-kYears, true);
    minutes.askedFor.clear();
    answer(1);
    EXPECT_EQ(minutes.askedFor.size(), 1u);
    set->Scroll(kYears, true);
    answer(1);
    EXPECT_EQ(minutes.askedFor.size(), 2u); // the average still looks
    EXPECT_TRUE(set->IsRequestPending());
    average->Scroll(kYears, true);
    answer(1);
    EXPECT_EQ(minutes.askedFor.size(), 2u);
    EXPECT_FALSE(set->IsRequestPending() || average->IsRequestPending());
    double value = 0;
    ASSERT_TRUE(average->GetRecDouble(-10, 0, &value) && !Bar(-10).empty());
    EXPECT_DOUBLE_EQ(value, Bar(-10)[3] - (kLength - 1) / 2.0);

    average->Scroll(-kLength, true); // nearly the oldest record, and what the average needs before it
    EXPECT_EQ(minutes.askedFor.size(), 3u);
    EXPECT_LT(minutes.askedFor.back(), 2 * kLength);
}

TEST_F(Bars, ARangeUpToNowDoesNotServeThePlainRequest) {
    Open("XYZ,5,&BegDate=02/03/2016&BegTime=10:30&EndDate=02/03/2016&EndTime=16:00");
    const auto plain = std::unique_ptr<TRecordSet>(session.GetOperatorMgr().CreateTRecordSet("XYZ,5", 1));
    EXPECT_NE(plain->GetOperator(), set->GetOperator());
}

TEST_F(Bars, ShortBarsFitTheSessionAndTheLibrarysOwnRaster) {
    for (const auto& [minutes, length] : {std::pair(1, 1), {5, 5}, {7, 1}, {45, 15}, {60, 30}, {65, 5}, {78, 6}, {130, 10}, {240, 30}})
        EXPECT_EQ(Open(("XYZ," + std::to_string(minutes)).c_str()).GetInterval(), length) << minutes;
}

TEST_F(Bars, QuartersAreMadeOfMonthsAndBeginWithTheirFirst) {
    ScriptedBarSet& months = Open("XYZ,Q");
    EXPECT_EQ(set->GetOperatorClassName(), std::string("OpQYBar"));
    EXPECT_EQ(months.GetInterval(), IBar::kMonthly);
    std::vector<ScriptedBar> bars;
    for (int month = 2; month <= 12; ++month)
        if (month != 7) bars.emplace_back(Utc(2015, month, month == 10 ? 31 : 2), month, month + 10, 20 - month, month + 1, 100, month);
    months.BackFill(bars);
    EXPECT_TRUE(Bar(-4).empty());                             // begun in February
    EXPECT_THAT(Bar(-3), ElementsAre(4, 16, 14, 7, 300, 6));  // April to June
    EXPECT_THAT(Bar(-2), ElementsAre(8, 19, 11, 10, 200, 9)); // without July, and apart from June
    EXPECT_THAT(Bar(-1), ElementsAre(10, 22, 8, 13, 300, 12));
    months.BackFill({{Utc(2015, 1, 2), 1, 50, 1, 2, 5}});
    EXPECT_THAT(Bar(-4), ElementsAre(1, 50, 1, 4, 205, 3));
}

TEST_F(Bars, SplitsMakeOldPricesComparable) {
    auto& splits = TheRefData().corpActions;
    splits.addCorpAction("NYSE:SPL", UtcDateToMarket(Utc(2016, 2, 2)).GetDate(), 2, 1);
    session.AddSymbol("NYSE:SPL");
    Open("SPL,D").BackFill({{Utc(2016, 2, 1), 10, 12, 8, 11, 100}, {Utc(2016, 2, 2), 5, 6, 4, 5, 300}});
    EXPECT_THAT(Bar(-2), ElementsAre(5, 6, 4, 5.5, 200));
    EXPECT_THAT(Bar(-1), ElementsAre(5, 6, 4, 5, 300));
    double n, d;
    EXPECT_FALSE(set->GetRecDouble(-2, kBarCorpActsN, &n));
    ASSERT_TRUE(set->GetRecDouble(-1, kBarCorpActsN, &n) && set->GetRecDouble(-1, kBarCorpActsD, &d));
    EXPECT_EQ(d / n, 2);
    splits.Clear();
}

TEST_F(Bars, ASplitThatBeginsToCountChangesOpenCharts) {
    auto& splits = TheRefData().corpActions;
    splits.addCorpAction("NYSE:SPL", UtcDateToMarket(Utc(2015, 6, 1)).GetDate(), 3, 1);
    session.AddSymbol("NYSE:SPL");
    ScriptedBarSet& days = Open("SPL,D");
    days.BackFill({{Utc(2016, 2, 1), 10, 12, 8, 11, 100}});
    session.Step();
    EXPECT_THAT(Bar(-2), ElementsAre(10, 12, 8, 11, 100));
    splits.addCorpAction("NYSE:SPL", UtcDateToMarket(Utc(2016, 2, 2)).GetDate(), 2, 1);
    session.Step();
    EXPECT_THAT(Bar(-2), ElementsAre(5, 6, 4, 5.5, 200));
    splits.Clear();
}

TEST_F(Bars, ASplitBeginsWithItsTradingDayAndIsMarkedOnce) {
    auto& splits = TheRefData().corpActions;
    splits.addCorpAction("NYSE:SPL", UtcDateToMarket(Utc(2016, 2, 2)).GetDate(), 2, 1);
    session.AddSymbol("NYSE:SPL").sessions = "18010101{62[-10:00,-19:00,2][-19:00,-22:00,1][-23:00,1:00,1][1:00,10:00,2]}\n"; // as Tokyo
    const int32_t lastBefore = Utc(2016, 2, 1, 9), early = Utc(2016, 2, 1, 10), open = Utc(2016, 2, 1, 19),
                  afterLunch = Utc(2016, 2, 1, 23), late = Utc(2016, 2, 2, 1);
    std::vector<ScriptedBar> bars;
    for (const int32_t time : {lastBefore, early, open, open + 1800, afterLunch, late}) bars.emplace_back(time, 10, 10, 10, 10, 100);
    Open("SPL,30:255").BackFill(bars);
    for (const ScriptedBar& bar : bars) {
        const int32_t time = bar.GetStartTime(), record = set->GetIndex(UtcToMarket(time).GetValue(), nullptr);
        EXPECT_THAT(Read(record, {"Close"}), ElementsAre(time == lastBefore ? 5 : 10)) << record;
        EXPECT_EQ(Read(record, {"CorpActsD"}).size(), time == open ? 1u : 0u) << record;
    }
    splits.Clear();
}

TEST_F(Bars, VolumesBeyondThirtyTwoBitsAreKept) {
    Open("XYZ,Q").BackFill({{Utc(2016, 1, 1), 1, 1, 1, 1, 4'000'000'000}, {Utc(2016, 2, 1), 1, 1, 1, 1, 3'000'000'000}});
    EXPECT_THAT(Read(0, {"Volume"}), ElementsAre(7e9));
    uint32_t narrow = 0;
    EXPECT_TRUE(set->GetRecDWord(0, kBarVolume, &narrow));
    EXPECT_EQ(narrow, UINT32_MAX);
    char text[32] = "";
    EXPECT_TRUE(set->GetRecString(0, kBarVolume, text, sizeof text));
    EXPECT_THAT(text, testing::StartsWith("7"));
}

TEST_F(Bars, AreMadeOfTheUsersOwnWhereTheyCanBe) {
    const auto playback = std::make_shared<BarHistoryPlaybackPlugin>(&manager);
    session.globals.m_pBarHistoryPlayback = playback;
    for (const int interval : {60, 7, -1, -3}) playback->addSymbol("XYZ", IBar::EINTERVAL(interval), std::vector<BarHistoryPlaybackBar>());
    for (const auto& [request, interval] :
         {std::pair("XYZ,60", 60), {"XYZ,240", 60}, {"XYZ,7", 7}, {"XYZ,45", 15}, {"XYZ,W", -1}, {"XYZ,M", -3}, {"XYZ,Q", -3}})
        EXPECT_EQ(Open(request).GetInterval(), interval) << request;
}

TEST_F(Bars, OfAnOptionAreTheUsersOwnUnderAnyNameOfTheSameContract) {
    SetTestClock(1795017600); // 18 November 2026
    constexpr struct {
        const char *asked, *title, *listed;
        bool isOwn;
    } kCases[] = {{"IBM AT", "IBM JAN27 100 Call", "IBM AT", true},
                  {"IBM AT", "IBM JAN27 100 Call", "IBM JAN100C", true},
                  {"IBM AT", "IBM JAN27 100 Call", "O:IBM 27A100", true},
                  {"IBM AT", "IBM JAN27 100 Call", "O:IBM 28A100", false},
                  {"IBM AT", "IBM JAN27 100 Call", "IBM JAN100P", false},
                  {"O:IBM 27A100", "IBM JAN27 100 Call", "IBM JAN100C", true},
                  {"IBM JAN100.5C", "IBM JAN27 100.5 Call", "IBM JAN100C", false},
                  {"IBM MU", "IBM JAN27 107.5 Put", "IBM JAN107P", true},
                  {"O:IBM 27M107", "IBM JAN27 107 Put", "IBM JAN107P", false},
                  {"WIDE_27 JAN105C", "WIDE JAN27 105 Call", "WIDE JAN105C", true},
                  {"BRK.B KG", "BRK.B NOV 35 Call", "BRK.B NOV35C", true},
                  {"ABC", "OWN", "OWN", false}}; // a stock's title is no symbol
    for (const auto& c : kCases) {
        const auto playback = std::make_shared<BarHistoryPlaybackPlugin>(&manager);
        session.globals.m_pBarHistoryPlayback = playback;
        session.AddSymbol(std::string("NYSE:") + c.asked, c.title);
        for (const int interval : {7, -1}) playback->addSymbol(c.listed, IBar::EINTERVAL(interval), std::vector<BarHistoryPlaybackBar>());
        for (const auto& [request, interval] : {std::pair(",14", 7), {",D", -1}, {",W", -1}}) {
            const ScriptedBarSet& bars = Open((c.asked + std::string(request)).c_str());
            EXPECT_EQ(playback->CanHandleSymbol(bars.GetSymbol(), bars.GetInterval()), c.isOwn) << c.asked << request << " of " << c.listed;
            EXPECT_TRUE(!c.isOwn || bars.GetInterval() == interval) << c.asked << request;
        }
    }
    ClearTestClock();
}

TEST_F(Bars, OwnDaysOnHolidaysDontCountAndPricesKeepTheirDecimals) {
    const auto playback = std::make_shared<BarHistoryPlaybackPlugin>(&manager);
    session.globals.m_pBarHistoryPlayback = playback;
    playback->addSymbol("OWN", IBar::kDaily, std::vector<BarHistoryPlaybackBar>{{IBar::kDaily, 9.125, 10, 10, 10.0625, 1, 0, 0}});
    session.AddSymbol("NYSE:OWN").sessions = "18010101{62[9:30,16:00,1]}\n20160118H\n";
    Open("OWN,W").BackFill({{Utc(2016, 1, 15), 1, 1, 1, 1, 1},
                            {Utc(2016, 1, 18), 50, 50, 50, 50, 1},
                            {Utc(2016, 1, 19), 9.125, 12, 9, 11, 100},
                            {Utc(2016, 1, 22), 11, 13, 9, 12, 200}});
    EXPECT_THAT(Bar(-2), ElementsAre(9.125, 13, 9, 12, 300));
    manager.quotes["OWN"].quote->numbers[IQuote::FIELD_BASE_CODE] = 'm';
    manager.quotes["OWN"].Update();
    EXPECT_EQ(set->GetPriceType(kBarClose), kPriceDecimal4);
}

TEST_F(Bars, OwnDaysOnClosedDaysCutNoLongerBarInTwo) {
    const auto playback = std::make_shared<BarHistoryPlaybackPlugin>(&manager);
    session.globals.m_pBarHistoryPlayback = playback;
    playback->addSymbol("OWN", IBar::kDaily, std::vector<BarHistoryPlaybackBar>{{IBar::kDaily, 1, 1, 1, 1, 1, 0, 0}});
    session.AddSymbol("NYSE:OWN").sessions = "18010101{62[9:30,16:00,1]}\n20151126H\n20151225H\n20160118H\n";
    const std::set<int32_t> holidays{Utc(2015, 11, 26), Utc(2015, 12, 25), Utc(2016, 1, 18)};
    constexpr int kDay = 86400;
    const int32_t firstDay = Utc(2014, 11, 20), today = Utc(2016, 2, 3);
    const auto barOf = [&](int32_t day) { // its prices are its number
        const int number = (day - firstDay) / kDay + 1;
        return ScriptedBar(day, number, number, number, number, 1);
    };
    for (const char* request : {"OWN,W", "OWN,M", "OWN,Q", "OWN,Y"}) {
        ScriptedBarSet& days = Open(request, 100);
        std::map<int32_t, std::vector<double>> expected; // of all days
        for (int32_t day = firstDay; day <= today + 10 * kDay; day += kDay) {
            const ETime date = UtcDateToMarket(day);
            if (date.GetDayOfWeek() == 0 || date.GetDayOfWeek() == 6 || holidays.contains(day)) continue;
            const double number = barOf(day).open;
            auto& bar = expected.try_emplace(set->GetIndex(date.GetValue(), nullptr), std::vector{number, number, number, number, 0.})
                            .first->second;
            bar[1] = bar[3] = number;
            ++bar[4];
        }
        int32_t oldest = today + kDay;
        for (int part = 1; oldest > firstDay; part = part % 9 + 1) { // so that parts begin and end with every day of the week
            std::vector<ScriptedBar> bars;
            const int32_t end = std::exchange(oldest, std::max(oldest - part * kDay, firstDay));
            for (int32_t day = oldest; day < end; day += kDay) bars.push_back(barOf(day));
            days.BackFill(bars);
            for (const auto& [record, bar] : expected) {
                if (record == 0 || Bar(record).empty()) continue; // today's has days to come
                EXPECT_EQ(Bar(record), bar) << request << record << " from " << bars[0].open;
            }
        }
        days.BackFill({});
        for (int32_t day = today + kDay; day <= today + 10 * kDay; day += kDay) days.Update(barOf(day));
        for (const auto& [record, bar] : expected) EXPECT_EQ(Bar(record), bar) << request << record;
    }
}

TEST_F(Bars, EqualRequestsShareOneOperatorAndAFinishedRangeStandsAlone) {
    Open("XYZ,5");
    const auto again = std::unique_ptr<TRecordSet>(session.GetOperatorMgr().CreateTRecordSet("NYSE:XYZ,5", 1));
    EXPECT_EQ(again->GetOperator(), set->GetOperator());
    const auto other = std::unique_ptr<TRecordSet>(session.GetOperatorMgr().CreateTRecordSet("XYZ,5:3", 1));
    EXPECT_NE(other->GetOperator(), set->GetOperator());
    const char* past = "XYZ,5,&BegDate=01/04/2016&BegTime=9:30&EndDate=01/08/2016&EndTime=16:00";
    const auto range = std::unique_ptr<TRecordSet>(session.GetOperatorMgr().CreateTRecordSet(past, 1));
    EXPECT_NE(range->GetOperator(), set->GetOperator());
    EXPECT_EQ(session.globals.m_arrOperatorCounts[OP_BAR], 3);
    range->Init(100, 0);
    const BarSubscriptionOptions& options = manager.bars.back().options;
    EXPECT_EQ(options.GetStartTime(), Utc(2016, 1, 4, 9, 30));
    EXPECT_EQ(options.GetEndTime(), Utc(2016, 1, 8, 16));
    EXPECT_EQ(options.GetRealTime(), 0);
}

TEST_F(Bars, TheQuoteTellsThePriceTypeOnce) {
    ScriptedBarSet& days = Open("XYZ,D");
    days.BackFill({{Utc(2016, 2, 2), 12, 14, 11, 13.0625, 3000}});
    days.BackFill({});
    sink.Take();
    EXPECT_EQ(set->GetPriceType(kBarClose), 255);
    uint32_t price;
    EXPECT_TRUE(set->GetRecDWord(-1, kBarClose, &price));
    EXPECT_EQ(price, 1306u);
    auto& quote = manager.quotes["XYZ"];
    quote.Update(); // without the field
    EXPECT_TRUE(sink.Take().empty());
    quote.quote->numbers[IQuote::FIELD_BASE_CODE] = 'h';
    quote.Update();
    EXPECT_EQ(set->GetPriceType(kBarClose), 3);
    EXPECT_EQ(set->GetPriceType(kBarVolume), 42);
    EXPECT_TRUE(set->GetRecDWord(-1, kBarClose, &price));
    EXPECT_EQ(price, 104u); // eighths
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(2, 0, 0)));
    EXPECT_TRUE(quote.listeners.empty());
}

TEST_F(Bars, AQuoteWithoutAPriceTypeHasTwoDecimals) {
    Open("XYZ,D").BackFill({});
    auto& quote = manager.quotes["XYZ"];
    quote.quote->numbers[IQuote::FIELD_CATEGORY] = 'B';
    quote.Update();
    EXPECT_EQ(set->GetPriceType(kBarClose), 12); // two decimals
}

TEST_F(Bars, WaitForTheDataManagerAndFollowItsSuccessor) {
    session.globals.m_pQuillmod = nullptr;
    set.reset(session.GetOperatorMgr().CreateTRecordSet("XYZ,D", 1));
    set->SetSink(&sink);
    set->Init(10, 0);
    session.Step();
    EXPECT_TRUE(set->IsRequestPending());
    session.globals.m_pQuillmod = &manager;
    session.Step();
    ASSERT_EQ(manager.bars.size(), 1u);
    manager.LastSet().BackFill({{Utc(2016, 2, 2), 12, 14, 11, 13, 3000}});

    ScriptedQuillmod& next = successor;
    session.globals.m_pQuillmod = &next;
    session.Step();
    ASSERT_EQ(next.bars.size(), 1u);
    next.LastSet().BackFill({{Utc(2016, 2, 2), 12, 14, 11, 20, 3000}});
    EXPECT_EQ(Bar(-1)[3], 20);

    session.globals.m_bClientClosing = 1;
    session.GetOperatorMgr().ReleaseDataManager();
    EXPECT_TRUE(next.LastSet().listeners.empty());
    session.Step();
    EXPECT_EQ(next.bars.size(), 1u);
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_EQ(Bar(-1)[3], 20); // what was read stays
}

TEST_F(Bars, ErrorsAndCorrectionsEndTheWaitingToo) {
    ScriptedBarSet& days = Open("XYZ,D");
    days.Tell([&](IBarListener& l) { l.OnBarError(&days, 0x1001); });
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_THAT(sink.Take(), ElementsAre(ElementsAre(2, 0, 0)));
    days.BackFill({{Utc(2016, 2, 1), 11, 13, 10, 12, 2000}, {Utc(2016, 2, 2), 12, 14, 11, 13, 3000}});
    days.bars.pop_back();
    days.bars[0].last = 12.5;
    days.Tell([&](IBarListener& l) { l.OnCIDApplied(&days); });
    EXPECT_EQ(Bar(-2)[3], 12.5);
    EXPECT_TRUE(Bar(-1).empty());
    EXPECT_EQ(set->GetOperator()->GetDataLast(), set->GetOperator()->GetDataFirst());
}

TEST_F(Bars, AnUnknownSymbolIsRefusedUntilItIsFound) {
    EXPECT_EQ(session.GetOperatorMgr().CreateTRecordSet("NEW,D", 1), nullptr);
    session.AddSymbol("NYSE:NEW");
    const std::unique_ptr<TRecordSet> found(session.GetOperatorMgr().CreateTRecordSet("NEW,D", 1));
    EXPECT_NE(found, nullptr);
    EXPECT_EQ(session.globals.m_arrOperatorCounts[OP_DAILYBAR], 1);
}

} // namespace
