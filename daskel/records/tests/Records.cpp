#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/base/TypedText.h"
#include "daskel/db/DatabaseFile.h"
#include "daskel/records/ESOpt.h"
#include "daskel/tests/DeliveryRig.h"
#include "formats/records/QuoteBlocks.h"
#include "platform/core/include/Bytes.h"

#include <gtest/gtest.h>

#include <random>

using namespace fields;

namespace {

constexpr int64_t kTime = 1700000000;

class Records : public testing::Test, public DeliveryRig {
protected:
    void Want(std::initializer_list<const char*> symbols) {
        for (const char* symbol : symbols) vesk.SubscribeSymbol(symbol, 0);
    }
    CQuoteRecord& Quote(std::string_view symbol) {
        CQuoteRecord* quote = db.FindQuote(symbol);
        if (!quote) throw std::runtime_error("Not stored: " + std::string(symbol));
        return *quote;
    }
    static std::vector<uint8_t> Form(const CDBBase& record, uint32_t flags, const OutputOptions& options = {}) {
        std::vector<uint8_t> bytes(CND::kLongestRecord);
        bytes.resize(size_t(record.MakeVesk(flags, bytes, options)));
        return bytes;
    }
    static std::string Line(const CDBBase& record, uint32_t flags) {
        const auto bytes = Form(record, flags);
        return {bytes.begin(), bytes.end()};
    }
    static std::vector<uint8_t> Binary(const CDBBase& record, uint32_t flags = 0) {
        return RecordsOfBlock(Form(record, kOutBinary | flags)).at(0).bytes;
    }
    static std::string TextAt(std::span<const uint8_t> bytes, size_t at, size_t width) { return ByteReader(bytes.subspan(at)).Text(width); }
    static FeedRecord Trade(char letter, const char* symbol, int32_t cents, const char* status = FeedRecord::kTrade) {
        return FeedRecord(letter, symbol, status, kTime).Price(Last, cents).Whole(LastSize, 100);
    }
    static FeedRecord Image(char letter, const char* symbol) {
        FeedRecord image(letter, symbol, FeedRecord::kImage, kTime);
        image.Price(Last, 1050).Price(High, 1100).Price(Low, 900).Price(Previous, 1000).Whole(Volume, 700).Text(Home, "NYSE");
        image.Price(NetAssetValue, 1050).Price(SevenDayYield, 1050).Text(Name, "Sample");
        return image;
    }
};

} // namespace

TEST_F(Records, OnlyWhatSomebodyWantsIsStored) {
    Want({"IBM"});
    Trade('B', "ibm", 1000).Load();
    Trade('B', "XYZ", 1000).Load();
    EXPECT_EQ(db.Count(kStock), 1);
    EXPECT_EQ(Quote("IBM").Number(Last), 10);
}

TEST_F(Records, TradesMoveVolumeRangeAndTicks) {
    Want({"IBM"});
    FeedRecord('B', "IBM").Price(Bid, 999).Whole(Volume, 5).Load();
    for (const int32_t cents : {1000, 1100, 1100, 900}) Trade('B', "IBM", cents, "F@@@@H").Load();
    const CQuoteRecord& stock = Quote("IBM");
    EXPECT_EQ(stock.Number(Volume), 400); // the first trade began the day
    EXPECT_EQ(stock.Number(Open), 10);
    EXPECT_EQ(stock.Number(High), 11);
    EXPECT_EQ(stock.Number(Low), 9);
    EXPECT_EQ(stock.Number(Bid), 9.99);
    EXPECT_EQ(stock.issue.tickCount, 4);
    EXPECT_EQ(stock.issue.GetTickHistory(), "  +-");

    FeedRecord('B', "IBM", "F@@@@H").Price(OuterPrice, 2000).Whole(Conditions, INT32_MIN).Whole(LastSize, 7).Load();
    EXPECT_EQ(stock.Number(Last), 9);
    EXPECT_EQ(stock.Number(LastSize), 100);
    EXPECT_EQ(stock.Number(High), 11);
    FeedRecord('B', "IBM", "G@B@@@").Load();
    EXPECT_FALSE(stock.Has(Bid));
}

TEST_F(Records, AStockLosesNothingOnItsWay) {
    const auto client = Connect({"IBM"});
    FeedRecord trade = Trade('B', "IBM", 1000).Real(Beta, 1.25).Real(High, 10.123).Whole(RequestNumber, 4);
    trade.Load();
    auto got = Drain(*client);
    ASSERT_EQ(got.size(), 1u);
    EXPECT_TRUE(std::ranges::equal(got[0].bytes, trade.FieldArea()));

    FeedRecord('B', "IBM").Real(Beta, 1.5).Text(Name, "Machines").Load();
    const ReceivedRecord image = RecordsOfBlock(Form(Quote("IBM"), kOutTyped | kOutBinary | kOutImage)).at(0);
    EXPECT_EQ(image.fields.at(Beta).real, 1.5);
    EXPECT_EQ(image.fields.at(High).real, 10.123);
    EXPECT_EQ(image.Text(Name), "Machines");
    EXPECT_EQ(image.Text(Status), "A@@@@@");
    EXPECT_FALSE(image.Has(RequestNumber));
}

TEST_F(Records, AHeadlineCountIsNoQuote) {
    const auto client = Connect({"IBM"});
    CLastRecType count;
    count.AddByteField(Letter, 'B');
    count.AddStringField(Key, "IBM");
    count.AddLongField(HeadlineCount, 3);
    db.HandleTypedRecord(count.FieldArea(), kFromNewsServer);
    client->Ask("IBM", kAskOnce);
    auto got = Drain(*client);
    ASSERT_EQ(got.size(), 1u);
    EXPECT_EQ(got[0].message.kind, MessageRecord::NoData);

    Trade('B', "IBM", 1000).Load();
    db.HandleTypedRecord(count.FieldArea(), kFromNewsServer);
    got = Drain(*client);
    ASSERT_EQ(got.size(), 2u);
    EXPECT_EQ(got[1].Number(HeadlineCount), 3);
    EXPECT_EQ(got[1].Text(Status), "@@@@@@"); // or the host would count the trade again
}

TEST_F(Records, AnOptionWithAMonthNamePassesThroughAlsoInABroadcast) {
    const auto client = Connect({"IBM JAN100C"});
    options.directedBroadcast = 1;
    OptionImage("IBM JAN100C", 100).Load();
    EXPECT_EQ(Drain(*client).size(), 1u);
    EXPECT_EQ(db.TotalCount(), 0);
}

TEST_F(Records, ARegionalQuoteHasItsOwnClientsAndPlace) {
    const auto composite = Connect({"IBM"}), regional = Connect({"IBM=Q"});
    Trade('B', "IBM=Q", 1000).Load();
    EXPECT_EQ(db.FindQuote("IBM"), nullptr);
    Trade('B', "IBM", 1100).Load();
    for (const auto& [client, name] : {std::pair(composite.get(), "IBM"), std::pair(regional.get(), "IBM=Q")}) {
        const auto got = Drain(*client);
        ASSERT_EQ(got.size(), 1u);
        EXPECT_EQ(got[0].name, name);
    }
    composite->Ask("IBM", kUnsubscribe);
    Drain(*composite);
    Tick();
    EXPECT_EQ(db.FindQuote("IBM"), nullptr); // it would grow stale
    EXPECT_EQ(Quote("IBM=Q").Number(Last), 10);
}

TEST_F(Records, AContractAndItsAliasCountEachTradeOnce) {
    const auto contract = Connect({"ES Z6"}), alias = Connect({"ES #F"});
    Trade('H', "ES Z6", 1000).Load();
    Trade('H', "ES Z6", 1000).Text(Alias, "ES #F").Load();
    EXPECT_EQ(Drain(*contract).size(), 1u);
    EXPECT_EQ(Drain(*alias).size(), 1u);
    EXPECT_EQ(Quote("ES #F").GetSymbol(), "ES Z6");
}

TEST_F(Records, AContractWithTwoAliasesCountsEachTradeOnce) {
    const auto contract = Connect({"ES Z6"}), position = Connect({"ES 1!"}), front = Connect({"ES #F"});
    const auto trade = [](const char* symbol, const char* alias) { Trade('H', symbol, 1000).Text(Alias, alias).Load(); };
    for (const char* alias : {"ES 1!", "ES #F", "ES 1!", "ES #F"}) trade("ES Z6", alias);
    for (const auto* client : {&contract, &position, &front}) EXPECT_EQ(Drain(**client).size(), 2u);

    trade("ES H7", "ES 1!"); // one goes on earlier than the other
    trade("ES Z6", "ES #F");
    EXPECT_EQ(Drain(*contract).size(), 1u);
    front->Ask("ES #F", kUnsubscribe);
    Drain(*front);
    Tick();
    trade("ES Z6", "ES 2!");
    EXPECT_EQ(Drain(*contract).size(), 1u);
}

TEST_F(Records, NothingOfAContractStaysWhenItsNameGoesOnOrItHasEnded) {
    const auto alias = Connect({"ES 1!"}), old = Connect({"ES Z6"}), option = Connect({"IBM AT"});
    const auto future = [](const char* symbol, int32_t expiry) {
        return FeedRecord('H', symbol, FeedRecord::kImage, kTime).Text(Alias, "ES 1!").Whole(ExpiryDate, expiry);
    };
    future("ES Z6", 12182026).Price(Last, 1000).Price(High, 1100).Load();
    future("ES H7", 3192027).Price(Last, 1200).Load();
    EXPECT_EQ(Quote("ES 1!").GetSymbol(), "ES H7");
    EXPECT_TRUE(Quote("ES Z6").Text(Alias).empty()); // else its answers would go to the name, too
    FeedRecord('H', "ES Z6", FeedRecord::kImage, kTime).Whole(ExpiryDate, 12182026).Whole(DaysToExpiry, -1).Load();
    EXPECT_FALSE(Quote("ES Z6").HasPrices());

    OptionImage("IBM AT", 100).Load();
    FeedRecord('G', "IBM AT", FeedRecord::kImage, kTime).Text(ExpiryText, "20280121").Whole(Volume, 0).Load();
    EXPECT_FALSE(Quote("IBM AT").HasPrices());
}

TEST_F(Records, ADelayedMarkNeverReplacesACode) {
    Want({"IBM"});
    for (const auto& [told, kept] : {std::pair(0, 0), {1, 1}, {7, 7}, {1, 7}, {0, 0}}) {
        Trade('B', "IBM", 1000).Whole(Delay, told).Load();
        EXPECT_EQ(Quote("IBM").issue.delayedCode, kept);
    }
}

TEST_F(Records, ACorrectionPassesWithoutTouchingItsSymbol) {
    const auto client = Connect({"IBM", "$DKCIDR_"});
    Trade('B', "IBM", 1000).Load();
    Trade('B', "IBM", 5).Text(Symbol, "IBM").Whole(CorrectionKind, 2).Load();
    const auto got = Drain(*client);
    ASSERT_EQ(got.size(), 2u);
    EXPECT_TRUE(got[1].Has(CorrectionKind));
    EXPECT_EQ(Quote("IBM").Number(Last), 10);
}

TEST_F(Records, ASpreadKeepsWhatAnUpdateDoesNotTell) {
    const char* spread = "ES Z6:ES H7";
    Want({spread});
    Image('Y', spread).Price(Bid, -25).Price(Open, 5).Price(OpenRange2, 6).Whole(Coupon, 12).Load();
    FeedRecord('Y', spread).Whole(BidSize, 9).Price(Open, 7).Load();
    for (const int32_t cents : {1, 2, 3, 1200}) Trade('Y', spread, cents, "F@@@@H").Load();
    const CQuoteRecord& quote = Quote(spread);
    EXPECT_EQ(quote.Number(Bid), -0.25);
    EXPECT_EQ(quote.Number(BidSize), 9);
    EXPECT_EQ(quote.Number(Coupon), 1.5);
    EXPECT_FALSE(quote.Has(OpenRange2));
    EXPECT_EQ(quote.Number(High), 12);
    EXPECT_EQ(quote.Number(RecentLast1), 0.03);
    EXPECT_EQ(quote.Number(RecentLast3), 0.01);
}

TEST_F(Records, UpdatesOfAFutureBringItsEarlierTradesToo) {
    const auto client = Connect({"ES Z6"});
    for (const int32_t cents : {1000, 1100, 1200, 1300}) Trade('H', "ES Z6", cents, "F@@@@H").Load();
    const auto got = Drain(*client);
    ASSERT_EQ(got.size(), 4u);
    EXPECT_EQ(got[3].Number(Last), 1300);
    for (const auto& [id, cents] : {std::pair(RecentLast1, 1200), {RecentLast2, 1100}, {RecentLast3, 1000}}) {
        ASSERT_TRUE(got[3].Has(id));
        EXPECT_EQ(got[3].Number(id), cents);
    }
}

TEST_F(Records, EveryKindComesBackFromItsOwnForms) {
    const struct {
        char letter;
        const char* symbol;
        Id last;
        bool hasShortForm;
    } kKinds[] = {{'B', "IBM", Last, false},          {'H', "GC Z8", Last, false},        {'I', "GC Z8C1200", Last, false},
                  {'G', "IBM AT", Last, false},       {'G', "O:IBM 08A100", Last, false}, {'U', "$NG1", Last, false},
                  {'A', "$INDU", Last, true},         {'Y', "GC Z8:GC G9", Last, true},   {'K', "SAMPX", NetAssetValue, true},
                  {'L', "CASXX", SevenDayYield, true}};
    for (const auto& kind : kKinds) {
        Want({kind.symbol});
        for (const uint32_t flags : {0u, uint32_t(kOutTyped), kOutShort | kOutTyped}) {
            SCOPED_TRACE(testing::Message() << kind.symbol << " " << flags);
            Image(kind.letter, kind.symbol).Load();
            const auto bytes = Form(Quote(kind.symbol), kOutBinary | flags);
            ASSERT_FALSE(bytes.empty());
            EXPECT_EQ(bytes[0] == 'u', kind.hasShortForm && (flags & kOutShort));
            ASSERT_TRUE(db.RemoveRecord(kind.symbol, GetSymbolKind(kind.symbol)));
            ASSERT_EQ(db.TotalCount(), 0);
            ASSERT_EQ(db.LoadFlatDB(bytes, kFromLink), int(bytes.size()));
            EXPECT_EQ(Quote(kind.symbol).Number(kind.last), 10.5);
            EXPECT_EQ(Quote(kind.symbol).issue.updateTime, kTime);
            if (kind.letter != 'L') { EXPECT_EQ(Quote(kind.symbol).Number(Change), 0.5); }
            db.RemoveRecord(kind.symbol, GetSymbolKind(kind.symbol));
        }
    }
}

TEST_F(Records, TextFormsKeepTheirPlaces) {
    Want({"IBM", "$INDU", "SAMPX", "GC Z8"});
    for (const auto& [letter, symbol] : {std::pair('B', "IBM"), {'A', "$INDU"}, {'K', "SAMPX"}, {'H', "GC Z8"}})
        Image(letter, symbol).Load();
    EXPECT_EQ(Line(Quote("IBM"), 0x07), "/@@a,B,IBM,10.50,,,11.00,9.00,10.00,,C@,M,700,NYSE,,\r\n");
    EXPECT_EQ(Line(Quote("$INDU"), 0x25), "/@@a,A,$INDU,1050,1000,1100,900,700,A@,M,,\r\n");
    EXPECT_EQ(Line(Quote("SAMPX"), 0x05), "/@@a,K,SAMPX,1050,1000,,,C@,M,,\r\n");
    EXPECT_EQ(Line(Quote("GC Z8"), 0x05), "/@@a,H,GC *Z8,1050,,,1100,900,1000,,,C@,M,700,,NYSE,,\r\n");
    EXPECT_TRUE(Line(Quote("$INDU"), 0x0F).starts_with("2,$INDU,10.500000000000, , ,11.000000000000,9.000000000000, , ,10,0.5000"));
    std::array<uint8_t, 20> small;
    for (const uint32_t flags : {0x07, 0x0F, 0x10, 0x50, 0x2010}) EXPECT_EQ(Quote("$INDU").MakeVesk(flags, small), 0) << flags;
}

TEST_F(Records, TheClockKeepsItsSecondsAndCountersSumUp) {
    Want({"$TIME", "$DKBYTESRECV"});
    for (const int32_t seconds : {1000, 2000}) FeedRecord('A', "$TIME").Price(Last, 500000).Price(Change, seconds).Load();
    EXPECT_EQ(Quote("$TIME").Number(Change), 20);
    for (const int32_t cents : {10000, 5000}) Trade('A', "$DKBYTESRECV", cents).Load();
    EXPECT_EQ(Quote("$DKBYTESRECV").Number(Volume), 150);
    EXPECT_EQ(db.Count(kIndex), 0);
}

TEST_F(Records, AMonthOfOptionsTravelsInOneRecord) {
    Want({"IBM *"});
    OptionImage("IBM AT", 100).Load();
    OptionImage("IBM AU", 105).Load();
    EXPECT_EQ(db.Count(kStockOption), 2);
    CContMonths filter;
    filter.AddFilter("(STRIKE>100)");
    const auto block = Form(*db.FindRecord("IBM A@", kStockOption), kOutBinary | kOutParts, {.filter = &filter});
    db.RemoveRecord("IBM A@", kStockOption);
    db.LoadFlatDB(block, kFromLink);
    EXPECT_EQ(db.Count(kStockOption), 1);
    EXPECT_EQ(Quote("IBM AU").Number(Strike), 105);
    EXPECT_EQ(Quote("IBM AU").Number(Last), 2.5);
}

TEST_F(Records, ASavedRecordNeverOverwritesALiveOne) {
    Want({"IBM", "IBM=Q"});
    Trade('B', "IBM", 1000).Load();
    Trade('B', "IBM=Q", 1001).Load();
    std::vector<uint8_t> saved(CND::kLongestRecord);
    saved.resize(size_t(Quote("IBM").MakeSaved(saved)));
    Trade('B', "IBM", 2000).Load();
    db.LoadFlatDB(saved, kFromFile);
    EXPECT_EQ(Quote("IBM").Number(Last), 20);
    db.RemoveRecord("IBM", kStock);
    db.LoadFlatDB(saved, kFromFile);
    EXPECT_EQ(Quote("IBM=Q").Number(Last), 10.01);
    EXPECT_FALSE(Quote("IBM").statusBytes[0] & kRealTimeBit);
}

TEST_F(Records, ABinaryRecordTellsATradeOutsideTheSessionWithItsOwnSize) {
    for (const auto& [letter, symbol] : {std::pair('B', "IBM"), {'H', "GC Z8"}}) {
        SCOPED_TRACE(symbol);
        Want({symbol});
        Trade(letter, symbol, 1000).Text(LastVenue, "NYSE").Whole(LastTime, kTime).Load();
        FeedRecord late(letter, symbol, FeedRecord::kTrade, kTime + 60);
        late.Price(OuterPrice, 1010).Whole(Conditions, INT32_MIN).Whole(LastSize, 7).Text(LastVenue, "PSE").Load();
        const auto record = Binary(Quote(symbol));
        EXPECT_EQ(Get32le(&record[8]), 1000u);
        EXPECT_EQ(Get32le(&record[44]), 1010u);
        EXPECT_EQ(Get32le(&record[48]), 7u);
        EXPECT_EQ(TextAt(record, 76, 4), "PSE");
        EXPECT_EQ(Get32le(&record[106]), kTime + 60);

        Trade(letter, symbol, 1020).Load();
        EXPECT_EQ(Get32le(&Binary(Quote(symbol))[48]), 100u);
        EXPECT_EQ(Get32le(&Binary(Quote(symbol))[198]), 0u);
    }
}

TEST_F(Records, AnImageHasThePriceOutsideTheSessionOnlyWhileNoNewerTradeIsKnown) {
    Want({"IBM"});
    const auto hasOuterPrice = [&] { return RecordsOfBlock(Form(Quote("IBM"), kOutTyped | kOutBinary | kOutImage)).at(0).Has(OuterPrice); };
    Trade('B', "IBM", 1000).Load();
    FeedRecord('B', "IBM", FeedRecord::kTrade).Price(OuterPrice, 1010).Whole(Conditions, INT32_MIN).Load();
    EXPECT_TRUE(hasOuterPrice());
    Trade('B', "IBM", 1020).Load();
    EXPECT_FALSE(hasOuterPrice());
    EXPECT_EQ(Quote("IBM").Number(OuterPrice), 10.1);
}

TEST_F(Records, AStockRemembersHowItsLastAndItsBidMoved) {
    Want({"IBM"});
    const auto statusAfter = [&](const FeedRecord& update) {
        update.Load();
        const StatusBytes status = Quote("IBM").StatusText(kOutImage);
        return std::string(status.begin(), status.end());
    };
    const auto bid = [](int32_t cents) { return FeedRecord('B', "IBM", "C@@@@P").Price(Bid, cents); };
    Image('B', "IBM").Price(Bid, 1000).Load();
    EXPECT_EQ(statusAfter(Trade('B', "IBM", 1040)), "P@@@@@");
    EXPECT_EQ(statusAfter(bid(999)), "Q@@P@@");
    EXPECT_EQ(statusAfter(Trade('B', "IBM", 1040)), "P@@P@@");
    EXPECT_EQ(statusAfter(Trade('B', "IBM", 1041)), "@@@P@@");
    EXPECT_EQ(statusAfter(bid(1000)), "A@@@@@");
}

TEST_F(Records, ARepeatedImageOfASpreadIsNoQuote) {
    const char* spread = "ES Z6:H7";
    RecordClient client(server.Port());
    ASSERT_EQ(client.LogOn({.program = "Test", .capability = 20}), kAccepted);
    client.Ask("101,59,VESKCOMMAND_DEFAULT,60,111126", kAskOnce);
    client.Ask(spread);
    Drain(client);
    for (int round = 0; round < 2; ++round) {
        Image('Y', spread).Price(Bid, -25).Load();
        CLastRecType typed;
        ASSERT_TRUE(CShortCid(CShortCid::Side::Host).Expand(Drain(client).at(0).bytes, typed));
        EXPECT_EQ(FindTypedField(typed.FieldArea(), Status)->Text(), "A@@@@@") << round;
    }
}

TEST_F(Records, AllRegionalQuotesComeInOneAnswer) {
    Want({"IBM", "IBM=Q"});
    for (const char* symbol : {"IBM", "IBM=Q"}) Trade('B', symbol, 1000).Load();
    for (const auto& [request, withParts] : {std::pair("IBM=*", true), {"IBM", false}, {"IBM=Q", false}}) {
        std::vector<uint8_t> answer(CND::kLongestRecord);
        answer.resize(size_t(db.AnswerSymbolRequest(request, answer, kAskTypedStocks | kAskParts)));
        EXPECT_EQ(RecordsOfBlock(answer).at(0).Has(Regionals), withParts) << request;
    }
}

TEST_F(Records, AFileComesBackWithoutEmptyQuotesAndDespiteAHugeRecord) {
    Want({"AAA", "IBM=Q", "XYZ", "XYZ=Q"});
    for (const Id id : {Home, Cusip, Name}) Trade('B', "AAA", 1000).Text(id, std::string(20000, 'x')).Load();
    for (const char* symbol : {"IBM=Q", "XYZ=Q"}) Trade('B', symbol, 1001).Load();
    const std::string path = options.startPath + "test.fdb";
    DatabaseWriter writer;
    ASSERT_TRUE(writer.Open(path));
    for (const char* symbol : {"AAA", "IBM", "XYZ"}) {
        ASSERT_TRUE(writer.Write(*db.FindRecord(symbol, kStock)));
        db.RemoveRecord(symbol, kStock);
    }
    ASSERT_TRUE(writer.Commit());

    DatabaseReader reader;
    ASSERT_EQ(reader.Open(path), DatabaseReader::More);
    EXPECT_EQ(reader.ReadDatabaseGroups(db, 10), DatabaseReader::Done);
    EXPECT_EQ(Quote("IBM=Q").Number(Last), 10.01);
    EXPECT_EQ(db.FindQuote("XYZ"), nullptr);
}

TEST_F(Records, TheThirdServersSourcesChooseTheExchangeOfAnIndex) {
    const struct {
        bool multicast;
        int server, source;
        const char* exchange;
        int sourceSent;
    } kCases[] = {{true, 3, 56, "SPC", 56},  {true, 3, 456, "SPC", 456}, {true, 3, 19, "", 19},
                  {true, 3, 20, "NYSE", 20}, {true, 1, 56, "NYSE", 56},  {false, 3, 56, "NYSE", 0}};
    Want({"$INDU"});
    for (const auto& each : kCases) {
        options.multicast = each.multicast;
        options.server = each.server;
        Image('A', "$INDU").Whole(SourceId, each.source).Load();
        const auto record = Binary(Quote("$INDU"));
        EXPECT_EQ(TextAt(record, 80, 4), each.exchange);
        EXPECT_EQ(bool(Get32le(&record[0]) & 0x2000), *each.exchange != 0);
        EXPECT_EQ(Get16le(&record[114]), each.sourceSent);
    }
}

TEST_F(Records, ABinaryUpdateKeepsTheLongNameOfAnExchange) {
    Want({"$INDU"});
    Image('A', "$INDU").Text(Home, "INDEX").Load();
    EXPECT_EQ(TextAt(Binary(Quote("$INDU")), 80, 4), "INDE");
    db.LoadFlatDB(Form(Quote("$INDU"), kOutBinary), kFromLink);
    EXPECT_EQ(Quote("$INDU").Text(Home), "INDEX");
}

TEST_F(Records, AnIndexWithValuesOfItsOwnPutsThemFirst) {
    Want({"$PEI"});
    FeedRecord image('A', "$PEI");
    image.AddByteField(Subcategory, '^');
    image.Real(Pei, 1.5).Real(PeiHigh, 2.25).Real(PeiLow, 1.125).Real(Soes, 1.001).Load();
    EXPECT_TRUE(Line(Quote("$PEI"), 0x05).starts_with("/@@a,^,$PEI,150,,225,"));
    EXPECT_TRUE(Line(Quote("$PEI"), 0x1D).starts_with("10,$PEI,1.500000000000,,,2.250000000000,1.125000000000,"));
    const auto real = Binary(Quote("$PEI"), kOutDecimal);
    ASSERT_EQ(real.size(), 258u);
    EXPECT_EQ(GetDoubleLe(&real[0x20]), 2.25);
    EXPECT_EQ(Get32le(&real[0xF2]), 1001u);

    const auto block = Form(Quote("$PEI"), kOutBinary);
    db.RemoveRecord("$PEI", kIndex);
    db.LoadFlatDB(block, kFromLink);
    EXPECT_EQ(Quote("$PEI").Number(PeiLow), 1.125);
    EXPECT_FALSE(Quote("$PEI").Has(Last));
}

TEST_F(Records, CommaFormsAndRealLayoutsKeepTheirPlaces) {
    const struct {
        char letter;
        const char* symbol;
        size_t last, letterPlace, fields; // the head's number is field 0
        size_t realAt;
    } kKinds[] = {{'B', "IBM", 2, 22, 56, 0},
                  {'Y', "GC Z8:G9", 2, 22, 56, 0},
                  {'A', "$INDU", 2, 22, 37, 8},
                  {'K', "SAMPX", 2, 19, 30, 8},
                  {'L', "CASXX", 5, 19, 30, 32}};
    for (const auto& kind : kKinds) {
        SCOPED_TRACE(kind.symbol);
        Want({kind.symbol});
        Image(kind.letter, kind.symbol).Load();
        const auto parts = SplitToArray(Line(Quote(kind.symbol), 0x1D), ',', 100);
        ASSERT_EQ(parts.size(), kind.fields + 1);
        EXPECT_EQ(parts[kind.last], "10.500000000000");
        EXPECT_EQ(parts[kind.letterPlace], std::string(1, kind.letter));
        if (kind.realAt) { EXPECT_EQ(GetDoubleLe(&Binary(Quote(kind.symbol), kOutDecimal)[kind.realAt]), 10.5); }
    }
}

TEST_F(Records, OnTheFirstDataFeedTradesMakeTheRangeOfAnIndex) {
    options.dataFeed = 1;
    Want({"$INDU"});
    Image('A', "$INDU").Load();
    for (const int32_t cents : {1000, 1200}) Trade('A', "$INDU", cents, "F@@@@H").Load();
    EXPECT_EQ(Quote("$INDU").Number(Low), 10);
    EXPECT_EQ(Quote("$INDU").Number(High), 12);
    EXPECT_FALSE(Quote("$INDU").Has(Volume));
}

TEST_F(Records, AStrikeEntryNamesItsOption) {
    Want({"IBM *"});
    OptionImage("IBM AT", 100).Text(Carried(121), "AT").Text(Carried(124), "USD").Text(OptionCode, "1CE100").Load();
    const auto block = Form(*db.FindRecord("IBM A@", kStockOption), kOutBinary | kOutParts);
    const auto fields = RecordsOfBlock(block).at(0).bytes;
    const auto item = FindTypedField(fields, Strikes)->data.subspan(block_head::kSize + strike_entry::kItem);
    EXPECT_EQ(TextAt(item, 18, 2), "E");
    EXPECT_EQ(TextAt(item, 20, 4), "AT");
    EXPECT_EQ(TextAt(item, 24, 12), "USD");
    db.RemoveRecord("IBM A@", kStockOption);
    db.LoadFlatDB(block, kFromLink);
    EXPECT_EQ(Quote("IBM AT").Text(Carried(124)), "USD");
}

TEST_F(Records, AChainListsEachOfItsMonthsOnce) {
    Want({"IBM *", "IBMX *", "GC *FO"});
    for (const char* symbol : {"IBM AT", "IBM MT", "IBM DT", "IBMX FT"}) OptionImage(symbol, 100).Load();
    for (const char* symbol : {"GC Z28C1200", "GC Z28P1200"}) Image('I', symbol).Load();
    using Months = std::vector<std::string>;
    EXPECT_EQ(db.GetChainMonths("IBM *", true), (Months{"JAN", "APR"}));
    EXPECT_EQ(db.GetChainMonths("GC *FO", true), Months{"DEC2028"});
    EXPECT_EQ(db.GetChainMonths("GC *F", true), Months());
}

TEST_F(Records, ACompactUpdateOfAFutureTellsWhetherItIsATrade) {
    Want({"GC Z8"});
    db.SetTimebase(kTime);
    for (const auto& [flags, status] : {std::pair(0x40, "B@@@@H"), {0x00, "@@@@@@"}}) {
        const uint8_t unit[] = {'v', 5,  uint8_t(flags | ('M' - 'A')), 0x80 | 18, 250, 0, 0, 0, 0, 3, 0, 0, 0, 9, 0, 0, 0, 'G', 'C', ' ',
                                'Z', '8'};
        ASSERT_EQ(db.LoadFlatDB(unit, kFromLink), int(sizeof unit));
        const CQuoteRecord& future = Quote("GC Z8");
        EXPECT_EQ(future.Number(Last), 2.5);
        EXPECT_EQ(std::string(future.statusBytes.begin(), future.statusBytes.end()), status);
    }
}

TEST_F(Records, DamagedBlocksHarmNothing) {
    const auto client = Connect({"IBM", "IBM=Q", "$INDU", "GC Z8", "GC Z8:GC G9", "IBM *", "$NG1", "SAMPX", "CASXX"});
    db.SetTimebase(kTime);
    Image('B', "IBM=Q").Load();
    const int seed = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 1; // shuffled runs try other damage
    std::mt19937 random{uint32_t(seed)};
    for (const auto& [letter, symbol] : {std::pair('B', "IBM"),
                                         {'A', "$INDU"},
                                         {'H', "GC Z8"},
                                         {'Y', "GC Z8:GC G9"},
                                         {'G', "IBM AT"},
                                         {'U', "$NG1"},
                                         {'K', "SAMPX"},
                                         {'L', "CASXX"}}) {
        Image(letter, symbol).Load();
        std::vector<std::vector<uint8_t>> forms = {{'w', 5, 12, 0x40 | 11, 250, 0, 0, 0, 'N', 3, 0, 'I', 'B', 'M', 1}};
        for (const uint32_t flags : {0x10, 0x50, 0x2050, 0x250})
            forms.push_back(Form(*db.FindRecord(symbol, GetSymbolKind(symbol)), flags, {.regional = '*'}));
        for (size_t round = 0; round < 600; ++round) {
            std::vector<uint8_t> bytes = forms[round % forms.size()];
            for (int n = 0; n < 3; ++n) bytes[random() % bytes.size()] = uint8_t(random());
            if (round % 4 == 0) bytes = std::vector(bytes.begin(), bytes.begin() + ptrdiff_t(random() % bytes.size()));
            EXPECT_LE(db.LoadFlatDB(bytes, round % 7 ? kFromLink : kFromFile), int(bytes.size()));
            if (const CQuoteRecord* quote = db.FindQuote(symbol))
                for (const uint32_t flags : {0x07, 0x0F, 0x10, 0x12, 0x47, 0x2050}) Form(*quote, flags);
        }
    }
    Trade('B', "IBM", 4200).Load();
    EXPECT_EQ(Quote("IBM").Number(Last), 42);

    const int options = db.Count(kStockOption);
    Want({"ALL_STOCKOPTION"});
    Image('G', "=YZ QD").Load(); // belongs to no month
    EXPECT_EQ(db.Count(kStockOption), options);
}
