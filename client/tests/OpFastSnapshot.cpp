// Quotes straight from the data manager: how each kind of value is taken over, and what the clock does to them.
#include "client/include/QuoteAge.h"
#include "client/include/SnapshotSet.h"
#include "client/refdata/MarketTime.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Errors.h"
#include "quillmod/quotes/MarketInfo.h"
#include "tests/support/ScriptedQuillmod.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

#include <set>

namespace {

constexpr int32_t kTradeTime = 1454515325; // 3 February 2016, 11:02:05 in New York

struct FastQuotes : testing::Test {
    ScriptedQuillmod manager, successor;
    ScriptedSession session;
    std::unique_ptr<SnapshotSet> set;
    using F = IQuote;

    FastQuotes() {
        session.globals.m_LogonSettings.UseZentrik = session.globals.m_bMaintainZentrikConnection = 1;
        session.globals.m_pQuillmod = &manager;
        session.serverTime = UtcToMarket(kTradeTime + 60);
        session.AddSymbol("NYSE:XYZ", "Xyz Corp.");
        set.reset(session.CreateSnapshotSet("XYZ"));
        set->Init();
        Quote().texts = {{F::FIELD_EXCHANGE, "NYSE"}, {F::FIELD_TRADE_EXCHANGE, "NYSE"}, {F::FIELD_DESCRIPTION, "Xyz Common"}};
        Quote().numbers = {{F::FIELD_FULL_SET, 1},
                           {F::FIELD_REALTIME, 1},
                           {F::FIELD_BASE_CODE, 'N'},
                           {F::FIELD_CATEGORY, 'B'},
                           {F::FIELD_STATUS, F::kSessionOpen},
                           {F::FIELD_TRADING_DAY, 20160203},
                           {F::FIELD_NEXT_TRADING_DAY, 20160204},
                           {F::FIELD_OPEN, 10},
                           {F::FIELD_HIGH, 10.5},
                           {F::FIELD_LOW, 9.75},
                           {F::FIELD_LAST, 10.25},
                           {F::FIELD_PREVIOUS_CLOSE, 10},
                           {F::FIELD_BID, 10.2},
                           {F::FIELD_ASK, 10.3},
                           {F::FIELD_VWAP, 10.12782},
                           {F::FIELD_TOTAL_VOLUME, 5e9},
                           {F::FIELD_TRADE_SIZE, 300},
                           {F::FIELD_TRADE_TIME, kTradeTime},
                           {60015, 123456789}};
        Update();
    }
    ScriptedQuillmod::Quote& Source() { return manager.quotes.begin()->second; }
    FakeQuote& Quote() { return *Source().quote; }
    void Update() { Source().Update(); }
    void Change(std::map<int32_t, double> values) {
        Quote().Change(std::move(values));
        Update();
    }
    std::string Text(int field) {
        char text[64] = {};
        return set->FillBuff(int16_t(field), text, sizeof text) ? text : "";
    }
    std::string Title() {
        char text[64] = {};
        set->GetTitle(text, sizeof text);
        return text;
    }
};

} // namespace

TEST_F(FastQuotes, EveryKindOfValueHasItsForm) {
    const std::pair<int, const char*> cases[] = {
        {0, "10.00"},      {3, "10.25"},      {12, "300"},        {17, "NYSE"},  {27, "11:02:05"},
        {129, "20160203"}, {156, "00:01:00"}, {32, "Xyz Common"}, {35, "+0.25"}, {66, "123.456"},
        {146, "Stock"},    {134, "20160203"}, {139, "1"},         {150, "0"},    {51, "10.128"},
    };
    for (const auto& [field, text] : cases) EXPECT_EQ(Text(field), text) << field;
    EXPECT_EQ(set->RetDouble(10), INT32_MAX); // more shares than fit
    EXPECT_EQ(set->GetETime() % ETime::kDay, 0u);
    EXPECT_EQ(Title(), "Xyz Common");
}

TEST_F(FastQuotes, TradesAreCountedFromTheFirstUpdateOn) {
    for (const double price : {10.3, 10.3, 10.2})
        Change({{F::FIELD_TRADE_CHANGED, 1}, {F::FIELD_TRADE, price}, {F::FIELD_LAST, price}, {F::FIELD_TRADE_SIZE, 10000}});
    Change({{F::FIELD_TRADE_CHANGED, 0}, {F::FIELD_BID_CHANGED, 1}, {F::FIELD_BID, 10.1}});
    const std::pair<int, const char*> cases[] = {
        {3, "10.20"}, {22, "10.30"}, {23, "10.30"}, {24, "10.25"},  {34, "+=-"}, {39, "3"}, {41, "2"}, // at the ask
        {43, "1"},                                                                                     // at the bid
        {54, "1"},    {57, "1"},     {8, "10.10"},  {116, "-0.10"},
    };
    for (const auto& [field, text] : cases) EXPECT_EQ(Text(field), text) << field;

    // The next day counts anew; what the quote has lost is gone.
    Quote().numbers.erase(F::FIELD_OPEN);
    Quote().cleared = {F::FIELD_OPEN, F::FIELD_NONE};
    Change({{F::FIELD_TRADING_DAY, 20160204}, {F::FIELD_BID_CHANGED, 0}});
    EXPECT_EQ(Text(0), "");
    EXPECT_EQ(Text(39), "0");
    EXPECT_EQ(Text(22), "");
    EXPECT_EQ(Text(3), "10.20");
}

TEST_F(FastQuotes, AFundHasItsChangeWithoutAnOpen) {
    Quote().numbers.erase(F::FIELD_OPEN);
    Quote().cleared = {F::FIELD_OPEN, F::FIELD_NONE};
    Change({{F::FIELD_LAST, 10.3}});
    EXPECT_EQ(Text(Snap::Net), "");
    Change({{F::FIELD_CATEGORY, 'K'}});
    EXPECT_EQ(Text(Snap::Net) + ' ' + Text(Snap::NetPercent), "+0.30 3.00");
}

// For which the feed tells no previous close.
TEST_F(FastQuotes, AMoneyFundCountsFromTheDayBeforeWhenItsCloseWasSeen) {
    struct : CInternalMarketInfo, ICalendar {
        const ICalendar* GetSymbolCalendar(const char*) override { return this; }
        int GetDateCount() const override { return 1; }
        const char* GetDate(int, int32_t& year, int32_t& month, int32_t& day) const override {
            return year = 2016, month = 2, day = 9, "a holiday";
        }
    } market;
    manager.marketInfo = &market;
    for (const int field : {F::FIELD_OPEN, F::FIELD_PREVIOUS_CLOSE, F::FIELD_TRADING_DAY, F::FIELD_NEXT_TRADING_DAY})
        Quote().numbers.erase(field);
    constexpr double kMorning = 9.5, kNoon = 12, kClose = 16, kNight = 24.1;
    const struct {
        const char* name;
        int day;
        double hour, value;
        const char* known; // previous close and net
        int daysOld = 0;
    } steps[] = {
        {"after a start", 1, kNoon, 4.50, " "},
        {"the first close", 1, kClose, 4.52, " "},
        {"midnight", 1, kNight, 4.52, " ", 1},
        {"the open has no value yet", 2, kMorning, 4.52, " ", 1},
        {"the next day", 2, kNoon, 4.55, "4.52 +0.03"},
        {"its close", 2, kClose, 4.56, "4.52 +0.04"},
        {"its value stays that of the day", 2, kNight, 4.56, "4.52 +0.04", 1},
        {"a day asleep", 4, kNoon, 4.60, " "},
        {"asleep from noon on", 5, kNoon, 4.70, " "},
        {"Friday's close", 5, kClose, 4.71, " "},
        {"Monday", 8, kNoon, 4.70, "4.71 -0.01"},
        {"Monday's close", 8, kClose, 4.70, "4.71 -0.01"},
        {"behind a holiday", 10, kNoon, 4.72, "4.70 +0.02"},
    };
    for (const auto& step : steps) {
        constexpr int32_t kFirst = 1454302800; // midnight of Monday, 1 February 2016, in New York
        const auto now = int32_t(kFirst + (step.day - 1) * 86400 + step.hour * 3600);
        session.serverTime = UtcToMarket(now);
        Change({{F::FIELD_CATEGORY, 'L'},
                {F::FIELD_STATUS, step.hour < kClose ? F::kSessionOpen : 0},
                {F::FIELD_TRADE_TIME, now - step.daysOld * 17.5 * 3600},
                {F::FIELD_LAST, step.value}});
        EXPECT_EQ(Text(Snap::PreviousClose) + ' ' + Text(Snap::Net), step.known) << step.name;
    }
}

TEST_F(FastQuotes, ADayHasNoOpenBeforeItsFirstTrade) {
    constexpr int kOfTheDay[] = {Snap::Open, Snap::High, Snap::Low, Snap::Gap, Snap::Net, Snap::NetSinceOpen, Snap::Range};
    Change({{F::FIELD_TOTAL_VOLUME, 0}, {F::FIELD_TICK_VOLUME, 0}, {F::FIELD_PREVIOUS_CLOSE, 10.25}});
    for (const int field : kOfTheDay) EXPECT_EQ(Text(field), "") << field;
    EXPECT_EQ(Text(Snap::Last) + ' ' + Text(Snap::PreviousClose), "10.25 10.25");

    // The feed tells only what is another number than the day before.
    Change({{F::FIELD_TOTAL_VOLUME, 100}, {F::FIELD_TICK_VOLUME, 1}, {F::FIELD_LAST, 10}});
    EXPECT_EQ(Text(Snap::Open) + ' ' + Text(Snap::Gap) + ' ' + Text(Snap::Net), "10.00 -0.25 -0.25");
}

TEST_F(FastQuotes, AHighThatComesBeforeItsFirstTradeIsNewsBehindThat) {
    set->Watch({{.id = Snap::High, .high = 10.9}});
    Change({{F::FIELD_LAST_TIME, kTradeTime}});
    constexpr int32_t kNoon = kTradeTime + 25 * 3600;
    session.serverTime = UtcToMarket(kNoon);
    const auto changeAndRead = [&](std::map<int32_t, double> values) {
        Change(std::move(values));
        std::vector<double> seen;
        for (const FieldReading& reading : set->TakeReadings()) seen.push_back(reading.value);
        return seen;
    };
    EXPECT_THAT(changeAndRead({{F::FIELD_TRADING_DAY, 20160204}, {F::FIELD_HIGH, 11}}), testing::IsEmpty());
    EXPECT_THAT(changeAndRead({{F::FIELD_TRADE_CHANGED, 1}, {F::FIELD_TRADE, 10.4}, {F::FIELD_LAST, 10.4}, {F::FIELD_LAST_TIME, kNoon}}),
                testing::IsEmpty());
    EXPECT_THAT(changeAndRead({{F::FIELD_TRADE_CHANGED, 0}, {F::FIELD_BID_CHANGED, 1}, {F::FIELD_BID, 10.3}}), testing::ElementsAre(11));
    EXPECT_THAT(changeAndRead({{F::FIELD_BID, 10.35}}), testing::IsEmpty());
}

TEST_F(FastQuotes, AWholeRecordThatTellsTheHighAgainBringsNoNewOne) {
    Change({{F::FIELD_HIGH, 11}});
    set->Watch({{.id = Snap::High, .high = 10.9}, {.id = Snap::Last, .high = 0}});
    Change({});
    std::vector<int> fields;
    for (const FieldReading& reading : set->TakeReadings()) fields.push_back(reading.id);
    EXPECT_THAT(fields, testing::ElementsAre(Snap::Last));
}

TEST_F(FastQuotes, TheDayOfTheLastPriceIsToldWithItsFirstTrade) {
    struct Sink : ISSSetSink {
        std::set<int> told;
        void OnUpdate(SnapshotSet*, uint8_t count, const uint8_t* ids) override { told.insert(ids, ids + count); }
    } sink;
    set->SetSink(&sink);
    const auto change = [&](std::map<int32_t, double> values) {
        Change(std::move(values));
        sink.told.clear();
        session.GetOperatorMgr().PumpSnapshotOperators();
        session.Step();
    };
    constexpr int32_t kMorning = kTradeTime + 21 * 3600, kOpen = kMorning + 5400;
    session.serverTime = UtcToMarket(kOpen + 60);
    Quote().numbers.erase(F::FIELD_TRADING_DAY);
    Quote().numbers.erase(F::FIELD_OPEN);
    Quote().cleared = {F::FIELD_OPEN, F::FIELD_NONE};
    change({{F::FIELD_TRADE_CHANGED, 1}, {F::FIELD_FORMT, 1}, {F::FIELD_TRADE, 10.4}, {F::FIELD_TRADE_TIME, kMorning}});
    Quote().cleared = {F::FIELD_NONE};
    change({{F::FIELD_FORMT, 0}, {F::FIELD_TRADE_TIME, kOpen}, {F::FIELD_LAST_TIME, kOpen}, {F::FIELD_LAST, 10.3}, {F::FIELD_OPEN, 10.3}});
    EXPECT_THAT(sink.told, testing::Contains(Snap::CurrentDay));
    change({{F::FIELD_TRADE_CHANGED, 0}, {F::FIELD_LAST_TIME, kOpen + 86400}}); // a whole record tells it, too
    EXPECT_THAT(sink.told, testing::Contains(Snap::CurrentDay));
    set->SetSink(nullptr);
}

TEST_F(FastQuotes, AnotherContractBehindTheNameBeginsWithoutTicks) {
    const auto trade = [&](double price) { Change({{F::FIELD_TRADE_CHANGED, 1}, {F::FIELD_TRADE, price}, {F::FIELD_LAST, price}}); };
    Change({{F::FIELD_EXPIRATION_DATE, 20160219}});
    for (const double price : {10.3, 10.2}) trade(price);
    EXPECT_EQ(Text(Snap::TickHistory), "+-");
    Change({{F::FIELD_EXPIRATION_DATE, 20160318}, {F::FIELD_LAST, 11}, {F::FIELD_TRADE_CHANGED, 0}});
    EXPECT_EQ(Text(Snap::Last), "11.00");
    for (const int field : {Snap::TickHistory, Snap::TickMagnitude, Snap::Trade2}) EXPECT_EQ(Text(field), "") << field;
    trade(10.9);
    EXPECT_EQ(Text(Snap::TickMagnitude), "-0.10");
}

TEST_F(FastQuotes, PricesOfTheDayBeforeAreNoNewsForWatchers) {
    const auto readings = [&] {
        std::vector<std::pair<int, double>> seen;
        for (const FieldReading& reading : set->TakeReadings()) seen.emplace_back(reading.id, reading.value);
        return seen;
    };
    std::vector<FieldWatch> everything;
    for (const int16_t id : {Snap::Last, Snap::Net, Snap::Bid, Snap::ExtendedLast, Snap::PreviousClose})
        everything.push_back({.id = id, .low = 1000});
    set->Watch(everything);
    Change({{F::FIELD_LAST_TIME, kTradeTime}, {F::FIELD_BID_TIME, kTradeTime}});
    EXPECT_THAT(readings(), testing::Contains(testing::Pair(Snap::Last, 10.25)));

    // The next morning: the first trade outside the session brings all fields again.
    constexpr int32_t kMorning = kTradeTime + 21 * 3600;
    session.serverTime = UtcToMarket(kMorning);
    const std::map<int32_t, double> early = {
        {F::FIELD_TRADING_DAY, 20160204}, {F::FIELD_TRADE_CHANGED, 1},    {F::FIELD_FORMT, 1},
        {F::FIELD_TRADE, 10.4},           {F::FIELD_EXTENDED_LAST, 10.4}, {F::FIELD_TRADE_TIME, kMorning}};
    Change(early);
    EXPECT_THAT(readings(),
                testing::UnorderedElementsAre(testing::Pair(Snap::ExtendedLast, 10.4), testing::Pair(Snap::PreviousClose, testing::_)));
    Change({{F::FIELD_FORMT, 0}, {F::FIELD_TRADE, 10.3}, {F::FIELD_LAST, 10.3}, {F::FIELD_LAST_TIME, kMorning}});
    EXPECT_THAT(readings(), testing::Contains(testing::Pair(Snap::Last, 10.3)));
}

TEST_F(FastQuotes, TradesOutsideTheSessionLeaveTheDaysVolume) {
    Change({{F::FIELD_TOTAL_VOLUME, 5000}, {F::FIELD_TICK_VOLUME, 40}});
    Change({{F::FIELD_TRADE_CHANGED, 1}, {F::FIELD_FORMT, 1}, {F::FIELD_TRADE, 10.4}, {F::FIELD_TRADE_SIZE, 200}});
    EXPECT_EQ(Text(Snap::Volume), "5.00K");
    EXPECT_EQ(Text(Snap::Ticks), "40");
    EXPECT_EQ(Text(Snap::TradeSize), "300");

    Quote().texts[F::FIELD_TRADE_EXCHANGE] = "PSE";
    for (const std::string known : {"", "NYSE"}) { // else the quote doesn't tell the size and exchange of its last price any more
        Quote().texts[F::FIELD_LAST_EXCHANGE] = known;
        set.reset();
        session.Step();
        set.reset(session.CreateSnapshotSet("XYZ"));
        set->Init();
        Update();
        EXPECT_EQ(Text(Snap::TradeSize), "");
        EXPECT_EQ(Text(Snap::TradeExchange), known);
    }
}

TEST_F(FastQuotes, AnotherPriceTypeConvertsWhatIsThere) {
    for (const double price : {10.304, 10.5}) Change({{F::FIELD_TRADE_CHANGED, 1}, {F::FIELD_TRADE, price}, {F::FIELD_LAST, price}});
    EXPECT_EQ(Text(22), "10.304");
    Change({{F::FIELD_TRADE_CHANGED, 0}, {F::FIELD_BASE_CODE, 'M'}});
    EXPECT_EQ(Text(22), "10.30");
    EXPECT_EQ(Text(3), "10.50");
}

TEST_F(FastQuotes, ClosedMarketsClearTheirFieldsWhenTheUserWantsIt) {
    CGlobals& globals = session.globals;
    const auto at = [](int hour) { return ETime(uint32_t(hour) * ETime::kHour); };
    const struct {
        const char* name;
        int action, from, to, fromHour, hour; // of the day
        double status, market;
        char category;
        const char* cleared;
    } cases[] = {
        {"never", 0, 0, 0, 0, 18, 0, 0, 'B', "0"},
        {"from the close", 1, 0, 0, 0, 18, 0, 0, 'B', "1"},
        {"the session runs", 1, 0, 0, 0, 11, F::kSessionOpen, 0, 'B', "0"},
        {"until pre-market", 1, 0, 0, 0, 8, 0, 1 << 15, 'B', "0"},
        {"until the session", 1, 0, 1, 0, 8, 0, 1 << 15, 'B', "1"},
        {"before the set time", 1, 1, 1, 20, 18, 0, 0, 'B', "0"},
        {"after it", 1, 1, 1, 20, 21, 0, 0, 'B', "1"},
        {"past midnight", 1, 1, 1, 20, 3, 0, 0, 'B', "1"},
        {"an index", 1, 0, 0, 0, 18, 0, 0, 'A', "0"},
        {"a money fund", 1, 0, 0, 0, 18, 0, 0, 'L', "1"},
    };
    for (const auto& row : cases) {
        globals.m_nPreMarketAction = row.action;
        globals.m_nPreMarketFrom = row.from;
        globals.m_nPreMarketTo = row.to;
        globals.m_tPreMarketFromTime = at(row.fromHour);
        session.serverTime = session.serverTime.GetDate() + at(row.hour);
        Quote().numbers[F::FIELD_STATUS] = row.status;
        Quote().numbers[F::FIELD_MARKET_STATUS] = row.market;
        Quote().numbers[F::FIELD_CATEGORY] = row.category;
        session.Step(); // the clock alone does it
        EXPECT_EQ(Text(165), row.cleared) << row.name;
    }
}

TEST_F(FastQuotes, UnknownSymbolsSayIt) {
    std::unique_ptr<SnapshotSet> unknown(session.CreateSnapshotSet("ZZZ"));
    unknown->Init();
    EXPECT_EQ(unknown->GetSymbolStatus(), SymbolStatus::LookingUp);
    for (IQuoteListener* listener : manager.quotes["ZZZ"].listeners) listener->OnQuoteError(nullptr, kErrorUnknownSymbol);
    EXPECT_EQ(unknown->GetSymbolStatus(), SymbolStatus::NotFound);
    EXPECT_EQ(set->GetSymbolStatus(), SymbolStatus::Known);
}

TEST_F(FastQuotes, ASymbolTypedInFrontOfAnotherHasNoQuote) {
    std::unique_ptr<SnapshotSet> mixed(session.CreateSnapshotSet("IBMNYSE:XYZ"));
    mixed->Init();
    for (auto& [symbol, quote] : manager.quotes) {
        quote.quote->texts = Quote().texts;
        quote.quote->numbers = Quote().numbers;
        quote.Update();
    }
    EXPECT_EQ(mixed->GetSymbolStatus(), SymbolStatus::NotFound);
    EXPECT_EQ(set->GetSymbolStatus(), SymbolStatus::Known);
}

// As when the data manager changes to a server with fewer symbols.
TEST_F(FastQuotes, ValuesOfASymbolThatIsRefusedLaterCountAsOldOnes) {
    const auto refuse = [&](int code) {
        for (IQuoteListener* listener : Source().listeners) listener->OnQuoteError(nullptr, code);
    };
    refuse(kErrorFeedLost); // more may still come
    EXPECT_TRUE(IsFollowed(set.get()));
    refuse(kErrorUnknownSymbol);
    EXPECT_FALSE(IsFollowed(set.get()));
    EXPECT_EQ(set->GetSymbolStatus(), SymbolStatus::Known);
    EXPECT_EQ(Text(Snap::Last), "10.25");
    Update();
    EXPECT_TRUE(IsFollowed(set.get()));
}

TEST_F(FastQuotes, AnotherLogonServesTheSameSets) {
    session.globals.m_pQuillmod = nullptr; // with all its quotes
    manager.quotes.clear();
    EXPECT_EQ(Title(), "Xyz Corp.");
    session.Step();
    EXPECT_EQ(Text(3), "10.25"); // the last one known
    session.globals.m_pQuillmod = &successor;
    session.Step();
    ASSERT_EQ(successor.quotes.size(), 1u);
    ScriptedQuillmod::Quote& quote = successor.quotes.begin()->second;
    quote.quote->numbers = {{F::FIELD_FULL_SET, 1}, {F::FIELD_BASE_CODE, 'N'}, {F::FIELD_TRADING_DAY, 20160203}, {F::FIELD_LAST, 11}};
    quote.Update();
    EXPECT_EQ(Text(3), "11.00");
    session.GetOperatorMgr().ReleaseDataManager();
    EXPECT_TRUE(quote.listeners.empty());
}

// Sets come and go in their own notices; nothing is told to one that has gone.
TEST_F(FastQuotes, SetsMayComeAndGoInsideTheirNotices) {
    struct Sink : ISSSetSink {
        ScriptedSession& session;
        std::vector<std::unique_ptr<SnapshotSet>>& sets;
        Sink(ScriptedSession& s, std::vector<std::unique_ptr<SnapshotSet>>& all) : session(s), sets(all) {}
        void OnUpdate(SnapshotSet* set, uint8_t, const uint8_t*) override {
            const auto self = std::find_if(sets.begin(), sets.end(), [&](const auto& each) { return each.get() == set; });
            ASSERT_NE(self, sets.end());
            const size_t next = size_t(self - sets.begin() + 1) % sets.size(); // another one, and itself
            sets[next].reset(session.CreateSnapshotSet("XYZ"));
            sets[next]->SetSink(this);
            sets[next]->Init();
            const size_t own = size_t(self - sets.begin());
            sets[own].reset(session.CreateSnapshotSet("XYZ"));
            sets[own]->SetSink(this);
            sets[own]->Init();
        }
    };
    std::vector<std::unique_ptr<SnapshotSet>> sets(20);
    Sink sink(session, sets);
    for (auto& each : sets) {
        each.reset(session.CreateSnapshotSet("XYZ"));
        each->SetSink(&sink);
        each->Init();
    }
    for (int i = 0; i < 200; ++i) {
        Change({{F::FIELD_LAST, 10 + i * 0.01}});
        session.GetOperatorMgr().PumpSnapshotOperators();
        session.Step();
    }
    sets.clear();
    set.reset();
    session.Step();
    session.Step();
    EXPECT_EQ(session.GetOperatorMgr().Count(), 0u);
    EXPECT_TRUE(Source().listeners.empty());
}
