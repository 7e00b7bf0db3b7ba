// Quotes through the servers: what is asked for, what follows from the numbers, and how everything is written.
#include "client/include/SnapshotSet.h"
#include "client/operators/quotes/ESummary.h"
#include "client/operators/quotes/SnapshotFields.h"
#include "client/transport/Messages.h"
#include "tests/support/ScriptedSession.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

struct Sink : ISSSetSink {
    std::set<int> changed;
    void OnUpdate(SnapshotSet*, uint8_t count, const uint8_t* ids) override { changed.insert(ids, ids + count); }
};

struct Quotes : testing::Test {
    ScriptedSession session;
    Sink sink;
    std::unique_ptr<SnapshotSet> set;

    Quotes() { session.AddSymbol("NYSE:XYZ", "Xyz Corp.").key = 77; }
    void Open(const char* symbol = "XYZ") {
        set.reset(session.CreateSnapshotSet(symbol));
        ASSERT_TRUE(set);
        set->SetSink(&sink);
        set->Init();
    }
    std::vector<int> Asked() { // the parts of all requests since the last call
        std::vector<int> parts;
        for (const auto& request : session.requests) parts.push_back(request.value);
        session.requests.clear();
        return parts;
    }
    Operator& Op() { return *session.GetOperatorMgr().FindOperator(1); }
    bool Send(const ESummary& summary, uint8_t parts, uint8_t delayed = 0) {
        ByteWriter out;
        summary.Save(out, parts);
        const std::vector<uint8_t> stored = out.Release();
        SnapshotAnswer answer;
        answer.type = KWOMSG_SNAPSHOT;
        answer.yDelay = delayed;
        answer.yChunk = parts;
        answer.summary = stored;
        const std::vector<uint8_t> bytes = answer.Bytes();
        return Op().OnMsgDataRcv(KWOMSG_SNAPSHOT, bytes.data(), uint32_t(bytes.size()));
    }
    void Trade(int price, int flags = kTradeLast | kTradeVolume) {
        ETrade trade;
        trade.SetETime(session.serverTime);
        trade.yPriceType = 12;
        trade.wFlags = uint16_t(flags);
        trade.lPrice = price;
        trade.dwSize = 100;
        Op().OnMsgDataRcv(KWOMSG_BASALE, &trade, sizeof trade);
    }
    std::string Text(int field) {
        char text[64] = {};
        return set->FillBuff(int16_t(field), text, sizeof text) ? text : "";
    }
    static ESummary Day(uint32_t date = 74861) {
        ESummary summary;
        SummaryChanges changed;
        summary.SetPriceType(12);
        summary.StartNewDay(date, changed);
        const std::pair<uint8_t, int> values[] = {{Sum::Open, 1020},
                                                  {Sum::High, 1050},
                                                  {Sum::Low, 990},
                                                  {Sum::Last, 1040},
                                                  {Sum::PreviousClose, 1000},
                                                  {Sum::BestBid, 1039},
                                                  {Sum::BestAsk, 1041},
                                                  {Sum::Volume, 3000},
                                                  {Sum::BestBidSize, 500},
                                                  {Sum::BestAskSize, 1200},
                                                  {Sum::Ticks, 7},
                                                  {Sum::YearHigh, 1200},
                                                  {Sum::YearLow, 800},
                                                  {Sum::AverageVolume, 2000},
                                                  {Sum::TradeExchange, 0x4E59},
                                                  {Sum::TradeTime, int(3234316500u)},
                                                  {Sum::UpVolume, 500},
                                                  {Sum::DownVolume, 200}};
        for (const auto& [index, value] : values) summary.SetValue(index, value);
        return summary;
    }
};

} // namespace

TEST_F(Quotes, AWatchedFieldIsAskedForAndCountsWhenItComesUnchanged) {
    constexpr int16_t kBeta = 65; // of the third part
    Open();
    set->Watch({{kBeta}, {.id = Snap::Last, .high = 10}});
    EXPECT_THAT(Asked(), ElementsAre(1, 4));
    for (int time = 0; time < 2; ++time) {
        Send(Day(), 1);
        EXPECT_THAT(set->TakeReadings(), testing::Contains(testing::Field(&FieldReading::value, 10.4)));
    }
}

TEST_F(Quotes, AnAnswerThatTellsTheHighAgainBringsNoNewOne) {
    Open();
    set->Watch({{.id = Snap::High, .high = 10}, {.id = Snap::Last, .high = 10}});
    const auto arrived = [&](int high) {
        ESummary day = Day();
        day.SetValue(Sum::High, high);
        Send(day, 1);
        std::set<int> fields;
        for (const FieldReading& reading : set->TakeReadings()) fields.insert(reading.id);
        return fields;
    };
    EXPECT_THAT(arrived(1050), testing::Contains(Snap::High));
    EXPECT_THAT(arrived(1050), ElementsAre(Snap::Last));
    EXPECT_THAT(arrived(1060), testing::Contains(Snap::High));
}

TEST_F(Quotes, EachPartIsAskedForOnceAndOnlyWhenSomebodyReadsIt) {
    Open();
    EXPECT_THAT(Asked(), ElementsAre(1));
    EXPECT_TRUE(set->IsRequestPending());
    EXPECT_TRUE(Send(Day(), 1));
    EXPECT_FALSE(set->IsRequestPending());
    EXPECT_EQ(Text(3), "10.40");
    EXPECT_EQ(Text(65), ""); // beta, of the third part
    EXPECT_EQ(Text(66), "");
    EXPECT_THAT(Asked(), ElementsAre(4));
    EXPECT_TRUE(Send(Day(), 4)); // the server has nothing of it
    EXPECT_EQ(Text(65), "");
    EXPECT_THAT(Asked(), ElementsAre());

    set->ForceRefresh();
    session.Step();
    EXPECT_THAT(Asked(), ElementsAre(1));
    EXPECT_FALSE(Send(Day(), 1, 1)); // delayed data for a real-time operator: it asks anew
    session.Step();
    EXPECT_THAT(Asked(), ElementsAre(1));
    const uint8_t damaged[] = {KWOMSG_SNAPSHOT, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 2, 9};
    EXPECT_TRUE(Op().OnMsgDataRcv(KWOMSG_SNAPSHOT, damaged, sizeof damaged));
    EXPECT_EQ(Text(3), "10.40");
    session.Step();
    EXPECT_THAT(Asked(), ElementsAre(1));
}

TEST_F(Quotes, ANewDayThatOnePartBringsHasTheOthersAskedForAnew) {
    ESummary day = Day();
    day.SetValue(Sum::LastYear, 800);
    Open();
    Send(day, 1);
    Send(day, 8);
    EXPECT_EQ(Text(Snap::YearNet), "+2.40");
    session.GetOperatorMgr().PumpSnapshotOperators();
    sink.changed.clear();
    Asked();

    ESummary next = Day(day.GetDate() + 1);
    next.SetValue(Sum::Beta, 1100);
    Send(next, 4);
    session.GetOperatorMgr().PumpSnapshotOperators();
    for (const int field : {Snap::High, Snap::Volume, Snap::YearNet}) EXPECT_TRUE(sink.changed.contains(field)) << field;
    EXPECT_EQ(Text(Snap::High), "");
    session.Step();
    EXPECT_EQ(Text(Snap::YearNet), "");
    EXPECT_THAT(Asked(), ElementsAre(5, 8));
}

TEST_F(Quotes, WhatFollowsFromTheNumbersIsWrittenLikeThem) {
    Open();
    Send(Day(), 3);
    const struct {
        int field;
        const char* text;
    } cases[] = {
        {35, "+0.40"},     {36, "4.00"},     {37, "83.33"},    {45, "60.00"},       {60, "5 x 12"}, {61, "0.02"},
        {117, "429"},      {118, "10.20"},   {119, "10.26"},   {121, "1.50"},       {127, "+0.20"}, {128, "1.96"},
        {152, "0.60"},     {153, "5.88"},    {154, "0.60"},    {155, "6.00"},       {157, "300"},   {158, "2.50"},
        {161, "+0.20"},    {162, "2.00"},    {163, "0.00"},    {104, ""},           {98, ""},       {34, ""},
        {32, "Xyz Corp."}, {33, "NYSE:XYZ"}, {27, "10:30:00"}, {129, "2005.12.25"}, {255, ""},      {5, ""},
    };
    for (const auto& row : cases) EXPECT_EQ(Text(row.field), row.text) << row.field;
    double value = 0;
    EXPECT_TRUE(set->GetDouble(36, &value));
    EXPECT_DOUBLE_EQ(value, 4);

    session.serverTime += ETime(2 * ETime::kDay + ETime::kHour);
    EXPECT_EQ(Text(Snap::SinceTrade), "49:00:00");

    ESummary spread = Day(); // below zero a rise is a rise, too
    for (const auto& [index, price] :
         {std::pair(Sum::PreviousClose, -50), {Sum::Low, -52}, {Sum::Open, -51}, {Sum::High, -47}, {Sum::Last, -48}})
        spread.SetValue(index, price);
    Send(spread, 1);
    EXPECT_EQ(Text(Snap::Net) + Text(Snap::NetPercent), "+0.024.00");
    EXPECT_EQ(Text(Snap::RangePercent), "9.80");
    uint32_t word = 5;
    EXPECT_FALSE(set->GetDWord(200, &word));
    EXPECT_EQ(word, 0u);
    EXPECT_EQ(set->GetPriceType(200), 255);
}

TEST_F(Quotes, ASignStandsCloseToItsFraction) {
    constexpr uint8_t k32nds = 5;
    ESummary day = Day();
    day.SetPriceType(k32nds);
    Open();
    for (const auto& [last, net] : {std::pair(1001, "+0'01"), std::pair(999, "-0'01"), std::pair(1036, "+1'04")}) {
        day.SetValue(Sum::Last, last);
        Send(day, 3);
        EXPECT_EQ(Text(35), net);
    }
}

TEST_F(Quotes, TradesMoveTheFieldsThatDependOnThemAndSetsHearItOnce) {
    Open();
    Send(Day(), 3);
    session.GetOperatorMgr().PumpSnapshotOperators();
    for (const int price : {1050, 1050, 1030}) Trade(price);
    sink.changed.clear();
    session.GetOperatorMgr().PumpSnapshotOperators();
    for (const int field : {3, 10, 12, 27, 34, 35, 36, 44, 104, 118, 121, 156}) EXPECT_TRUE(sink.changed.contains(field)) << field;
    for (const int field : {4, 8, 9, 60, 61, 161}) EXPECT_FALSE(sink.changed.contains(field)) << field;
    EXPECT_EQ(Text(34), "+=-");
    EXPECT_EQ(Text(44), "-0.20");
    sink.changed.clear();
    session.GetOperatorMgr().PumpSnapshotOperators();
    EXPECT_TRUE(sink.changed.empty());

    Trade(1060, kTradeVolume | kTradeExtended);
    EXPECT_EQ(Text(34), "+=-");
    EXPECT_EQ(Text(44), "-0.20");

    Trade(1035, kTradeBid | kTradeBest);
    EXPECT_EQ(Text(116), "-0.04");
    EXPECT_EQ(Text(140), "10:30:00");
}

TEST_F(Quotes, TheHostIsToldOnceThatSetsHaveSomethingToHear) {
    Open();
    Send(Day(), 3);
    session.GetOperatorMgr().PumpSnapshotOperators();
    session.snapshotNotices = 0;
    for (const int price : {1050, 1030}) Trade(price);
    EXPECT_EQ(session.snapshotNotices, 1);
    session.GetOperatorMgr().PumpSnapshotOperators();
    session.Step();
    EXPECT_EQ(session.snapshotNotices, 1); // a timer of the host may rest now
    Trade(1040);
    EXPECT_EQ(session.snapshotNotices, 2);
}

TEST_F(Quotes, TheTickHistoryKeepsTheLastSixteenTrades) {
    Open();
    Send(Day(), 3);
    for (int round = 0; round < 6; ++round)
        for (const int price : {1050, 1050, 1030}) Trade(price);
    EXPECT_EQ(Text(34), "-+=-+=-+=-+=-+=-");
    Trade(1050);
    EXPECT_EQ(Text(34), "+=-+=-+=-+=-+=-+");
}

TEST_F(Quotes, AFormulaWithoutAQuoteIsNamedAsItWasWritten) {
    for (const std::string formula : {"XYZ / ABC", "XYZ - ABC"}) { // the first one's quote still serves
        const std::unique_ptr<SnapshotSet> other = std::move(set);
        Open(formula.c_str());
        char title[64];
        set->GetTitle(title, sizeof title);
        EXPECT_EQ(title, formula + " (Looking up..)");
    }
}

TEST_F(Quotes, ASymbolThatIsLookedUpTellsSoUntilTheAnswer) {
    Open("ABC");
    char title[64];
    set->GetTitle(title, sizeof title);
    EXPECT_STREQ(title, "ABC (Looking up..)");
    EXPECT_EQ(set->GetSymbolStatus(), SymbolStatus::LookingUp);
    session.AnswerLookup("ABC");
    set->GetTitle(title, sizeof title);
    EXPECT_STREQ(title, "ABC (Not Found!)");
    EXPECT_EQ(set->GetSymbolStatus(), SymbolStatus::NotFound);
    EXPECT_THAT(sink.changed, ElementsAre(32, 33, 125));
    EXPECT_THAT(Asked(), ElementsAre());
}
