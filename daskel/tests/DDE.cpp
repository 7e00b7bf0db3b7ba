#include "daskel/tests/DeliveryRig.h"

#include "platform/core/include/Text.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

struct DdeServer : testing::Test, DeliveryRig {
    ~DdeServer() override {
        for (const auto& [topic, conversation] : m_conversations) DdeDisconnect(conversation);
    }

    HCONV On(const std::string& topic) {
        HCONV& conversation = m_conversations[topic];
        if (!conversation) conversation = DdeConnect("daskel", topic);
        return conversation;
    }
    std::string Request(const std::string& topic, const std::string& item) { return DdeRequest(On(topic), item).value_or("none").c_str(); }
    bool Advise(const std::string& topic, const std::string& item, UINT format = CF_TEXT) {
        return DdeAdvise(On(topic), item, format, [this](const std::string& value) { values.push_back(value); });
    }
    bool WaitForValues(size_t count) {
        return PumpFor(kPatience, [&] { return values.size() >= count; });
    }

    CDDE dde{delivery, "daskel"};
    std::vector<std::string> values;

private:
    std::map<std::string, HCONV> m_conversations;
};

} // namespace

TEST_F(DdeServer, ItsTopicsAreTheFields) {
    const std::vector<std::string> topics = DdeConnectList("daskel");
    ASSERT_EQ(topics.size(), 152u);
    EXPECT_EQ(topics[78], "Beta");
    EXPECT_EQ(topics[151], "System");
    EXPECT_TRUE(On("last"));
    EXPECT_FALSE(On("Price"));
    EXPECT_EQ(Split(Request("System", "Topics"), '\t'), topics);
    EXPECT_EQ(Request("System", "Formats"), "TEXT\tKVRBINARY\tKVRUNDEFINED");
    EXPECT_EQ(Request("System", "Help"), "Use Symbol names for Items. For globals, see doc file.");
}

TEST_F(DdeServer, TheFirstRequestSubscribesAndTheNextHasTheValue) {
    EXPECT_EQ(Request("Last", "ibm"), "#No Data.,");
    EXPECT_EQ(Request("Vesk", "IBM"), "/@@a,1,IBM,No Data.,0,4,,,,,\r\n");
    EXPECT_EQ(Request("Last", "ALL_STOCK"), "#Invalid Symbol.,");
    Tick();
    EXPECT_THAT(toFeed, testing::AllOf(testing::Each("+IBM"), testing::Not(testing::IsEmpty())));
    StockTrade("IBM", 10050).Load();
    EXPECT_EQ(Request("Last", "IBM"), "100.500000000000");
    EXPECT_THAT(Request("Vesk", "MESSAGE_STATUS"), HasSubstr("Status. ,0,2,"));
    EXPECT_EQ(Request("Last", "MESSAGE_STATUS"), "none");
}

TEST_F(DdeServer, WhatWasRequestedOutlivesTheClientsThatHadItToo) {
    Request("Last", "IBM");
    const auto client = Connect({"IBM", "XYZ", "GE"});
    for (const char* symbol : {"IBM", "XYZ", "GE"}) StockTrade(symbol, 10050).Load();
    EXPECT_EQ(Request("Last", "XYZ"), "100.500000000000");
    for (const char* symbol : {"IBM", "XYZ", "GE"}) client->Ask(symbol, kUnsubscribe);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !db.FindQuote("GE"); }));
    for (const char* symbol : {"IBM", "XYZ"}) EXPECT_EQ(Request("Last", symbol), "100.500000000000");
    vesk.Release("IBM");
    Tick();
    EXPECT_EQ(Request("Last", "IBM"), "#No Data.,");
}

TEST_F(DdeServer, ACurrencyAnswersUntilItIsReleased) {
    EXPECT_EQ(Request("Last", "EUR-FX"), "#No Data.,");
    CLastRecType headlines; // the news server's counts are those of stocks
    headlines.AddByteField(fields::Letter, 'B');
    headlines.AddStringField(fields::Key, "EUR-FX");
    headlines.AddLongField(fields::HeadlineCount, 3);
    db.HandleTypedRecord(headlines.FieldArea(), kFromNewsServer);
    FeedRecord('H', "EUR-FX").Price(fields::Last, 104).Text(fields::Home, "FX").Load();
    EXPECT_EQ(Request("Last", "EUR-FX"), "1.040000000000");
    vesk.Release("EUR-FX");
    Tick();
    EXPECT_EQ(Request("Last", "EUR-FX"), "#No Data.,") << "its price would be old";
}

TEST_F(DdeServer, EveryKindAnswersItsTopics) {
    for (const char* list : {"ALL_STOCK", "ALL_FUTURE", "ALL_INDICE", "ALL_MUTUAL", "ALL_MONEY", "ALL_STOCKOPTION", "$NG1", "GC Z8:GC G9"})
        vesk.SubscribeSymbol(list, 0);
    FeedRecord('B', "IBM", "G@@@@@")
        .Price(fields::Last, 10050)
        .Price(fields::Previous, 10000)
        .Price(fields::Bid, 10025)
        .Whole(fields::BidSize, 300)
        .Text(fields::BidVenue, "PSE")
        .Text(fields::Home, "NYSE")
        .Whole(fields::Volume, 12000)
        .Real(fields::Beta, 1.25)
        .Text(fields::Name, "Machines")
        .Text(fields::SecondDescription, "Makes machines")
        .Whole(fields::Conditions, 255)
        .Load();
    FeedRecord('B', "IBM=P").Price(fields::Last, 10075).Load();
    FeedRecord('H', "GC Z8", "K@@@@@")
        .Price(fields::Last, 120000)
        .Whole(fields::Interest, 77)
        .Whole(fields::ExpiryDate, 12292028)
        .Whole(fields::Yield, 4100)
        .Load();
    FeedRecord('H', "GC Z5").Price(fields::Last, 1).Whole(fields::ExpiryDate, 12292035).Load();
    FeedRecord('Y', "GC Z8:GC G9").Price(fields::Last, -150).Load();
    FeedRecord('A', "$INDU").Price(fields::Last, 1100000).Price(fields::Previous, 1100100).Load();
    FeedRecord('K', "SAMPX").Price(fields::NetAssetValue, 2000).Price(fields::Previous, 1950).Whole(fields::FundDay, 14).Load();
    FeedRecord('L', "CASXX").Price(fields::SevenDayYield, 425).Whole(fields::Assets, 1250).Load();
    FeedRecord('U', "$NG1").Price(fields::Last, 500).Text(fields::LastVenue, "NYSE").Load();
    OptionImage("IBM AT", 100).Load();

    const std::string kNone = "#No Data.,";
    const struct {
        const char *symbol, *topic;
        std::string value;
    } cases[] = {
        {"IBM", "Change", "0.500000000000"},
        {"IBM", "Ask", kNone},
        {"IBM", "BidSize", "300"},
        {"IBM", "BidExg", "PSE"},
        {"IBM", "ListExg", "NYSE"},
        {"IBM", "TotalVol", "12000"},
        {"IBM", "Beta", "1.250000000000"},
        {"IBM", "Name", "Machines"},
        {"IBM", "Description", "Makes machines"},
        {"IBM", "MStatus", "ff"},
        {"IBM", "Base", "M"},
        {"IBM", "C", "o"},
        {"IBM", "XDate", "?"},
        {"IBM", "NewsCount", "0"},
        {"IBM", "OpenInt", kNone},
        {"IBM=P", "Last", "100.750000000000"},
        {"IBM=P", "TradeExg", "PSE"},
        {"IBM=B", "Last", kNone},
        {"GC Z8", "OpenInt", "77"},
        {"GC Z8", "C", "s"},
        {"GC Z8", "Yield", "4100"},
        {"GC Z8", "Time", kNone},
        {"GC Z8", "EXPIRATIONDATE", " 12/29/2028"},
        {"GC Z5", "EXPIRATIONDATE", kNone},
        {"GC Z8:GC G9", "Last", "-1.500000000000"},
        {"$INDU", "Change", "-1.000000000000"},
        {"$INDU", "Status", "C@@@@"},
        {"SAMPX", "Nav", "20.000000000000"},
        {"SAMPX", "Change", "0.500000000000"},
        {"SAMPX", "Day", "14"},
        {"CASXX", "Last", "4.250000000000"},
        {"CASXX", "Assets", "1250"},
        {"CASXX", "Change", kNone},
        {"$NG1", "TradeExg", "N"},
        {"IBM AT", "STRIKE", "100.000000000000"},
        {"IBM AT", "EXPIRATIONDATE", " 01/15/2027"},
        {"IBM AS", "Last", kNone},
    };
    for (const auto& [symbol, topic, value] : cases) EXPECT_EQ(Request(topic, symbol), value) << symbol << ' ' << topic;

    EXPECT_THAT(Request("VeskFloat", "IBM"), testing::StartsWith("/@@a,B,IBM,100.50,"));
    EXPECT_THAT(Request("Lrt", "IBM"), testing::StartsWith("101,1,"));
    EXPECT_EQ(Request("Lrt", "GC Z8"), Request("Vesk", "GC Z8"));
}

TEST_F(DdeServer, AFieldShowsTheNewestValueAndAWholeRecordEveryOne) {
    ASSERT_TRUE(Advise("Last", "IBM"));
    for (int price : {100, 200, 300}) StockTrade("IBM", price).Load();
    ASSERT_TRUE(WaitForValues(1));
    EXPECT_STREQ(values[0].c_str(), "3.000000000000");
    EXPECT_EQ(dde.Diag().lostPosts, 2);
    EXPECT_THAT(toFeed, testing::ElementsAre("+IBM"));

    ASSERT_TRUE(DdeUnadvise(On("Last"), "IBM"));
    ASSERT_TRUE(Advise("Vesk", "ALL_STOCK", RegisterClipboardFormat("KVRBINARY")));
    for (const char* symbol : {"IBM", "XYZ", "IBM"}) StockTrade(symbol, 1).Load();
    ASSERT_TRUE(WaitForValues(2));
    const std::vector<uint8_t> block(values[1].begin(), values[1].end());
    EXPECT_EQ(RecordsOfBlock(block).size(), 3u);
}

TEST_F(DdeServer, ALinkLivesUntilItsLastStopOrTheEndOfItsConversation) {
    ASSERT_TRUE(Advise("Last", "IBM") && Advise("Last", "ibm") && Advise("Bid", "XYZ"));
    EXPECT_FALSE(vesk.Unsubscribe("IBM"));
    ASSERT_TRUE(DdeUnadvise(On("Last"), "IBM"));
    EXPECT_TRUE(dde.HasLinks("IBM"));
    ASSERT_TRUE(DdeUnadvise(On("Last"), "IBM"));
    EXPECT_FALSE(dde.HasLinks("IBM"));
    DdeDisconnect(On("Bid"));
    EXPECT_TRUE(PumpFor(kPatience, [&] { return dde.Diag().activeLinks == 0; }));
    EXPECT_EQ(vesk.FindEntry("XYZ")->ddeMark, 0);
}

TEST_F(DdeServer, TheLinksAreLimitedAndOnlyChangedNamesArePosted) {
    for (int i = 0; i < 2000; ++i) ASSERT_TRUE(Advise("Last", Format("S%dA", i)));
    EXPECT_FALSE(Advise("Last", "IBM"));
    EXPECT_FALSE(vesk.FindEntry("IBM"));
    StockTrade("S7A", 1).Load();
    EXPECT_EQ(dde.PostPendingAdvises(), 1);
    EXPECT_EQ(dde.PostPendingAdvises(), 0);
}

TEST_F(DdeServer, AListLongerThanALinkHoldsComesWholeAndEnds) {
    vesk.SubscribeSymbol("ALL_STOCK", 0);
    for (int i = 0; i < 2000; ++i) StockTrade(Format("S%dA", i), 1).Load();
    EXPECT_FALSE(Advise("Vesk", "LIST_FILE"));
    ASSERT_TRUE(Advise("Vesk", "LIST_STOCK"));
    for (int i = 0; i < 100; ++i) dde.ServeListTopics(); // a client that is slow to fetch
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !values.empty() && values.back().find("End of Data.") != std::string::npos; }));
    ptrdiff_t lines = 0;
    for (const std::string& value : values) lines += std::ranges::count(value, '\n');
    EXPECT_EQ(lines, 2001);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return dde.Diag().activeLinks == 0; }));
}

// The shell takes the next step at once only when it is told that there is one.
TEST_F(DdeServer, AListGoesOnWhileItPassesOverOtherExchanges) {
    vesk.SubscribeSymbol("ALL_STOCK", 0);
    for (int i = 0; i < 100 * db.TimerStep(); ++i) StockTrade(Format("S%dA", i), 1).Load();
    ASSERT_TRUE(Advise("Vesk", "LIST_LSE"));
    EXPECT_TRUE(dde.ServeListTopics());
    ASSERT_TRUE(WaitForValues(1));
    EXPECT_THAT(values[0], HasSubstr("End of Data."));
}

TEST_F(DdeServer, CurrenciesAreOnTheListOfTheirExchange) {
    vesk.SubscribeSymbol("EUR A0-FX", 0);
    FeedRecord('H', "EUR A0-FX").Price(fields::Last, 1).Text(fields::Home, "FX").Load();
    ASSERT_TRUE(Advise("Vesk", "LIST_FX") && WaitForValues(1));
    EXPECT_THAT(values[0], HasSubstr("EUR"));
}

TEST_F(DdeServer, TextsAndNoticesReachTheirLinks) {
    ASSERT_TRUE(Advise("Vesk", "ALL_SPORT") && Advise("Vesk", "ZZX"));
    delivery.DeliverTextRecord("Two to one", "ALL_SPORT", kSportList);
    delivery.DeliverMessageRecord("ZZX", {MessageRecord::NoData, "No Data."});
    ASSERT_TRUE(WaitForValues(2));
    EXPECT_STREQ(values[0].c_str(), "Two to one\r\n");
    EXPECT_THAT(values[1], HasSubstr("ZZX,No Data."));
}

TEST_F(DdeServer, DeletingASymbolNeedsThePermission) {
    vesk.SubscribeSymbol("IBM", 0);
    const HCONV conversation = On("System");
    const auto deletes = [&](const std::string& announced) {
        EXPECT_EQ(DdeExecute(conversation, "[KVRPERMISSION(" + announced + ")]"), kDdeDone);
        const bool done = DdeExecute(conversation, "[KVRDELETE(ibm)]") == kDdeDone;
        EXPECT_EQ(done, !vesk.FindEntry("IBM"));
        return done;
    };
    EXPECT_FALSE(deletes(""));
    options.permission = "Sesame";
    EXPECT_FALSE(deletes("Barley"));
    EXPECT_TRUE(deletes("Sesame"));
    EXPECT_EQ(DdeExecute(conversation, "[DANCE]"), 0u);
}
