#include "quillmod/tests/QuoteFeedTest.h"

#include "platform/core/include/Clock.h"
#include "quillmod/quotes/ContractCode.h"

using testing::ElementsAre;
using testing::IsEmpty;
using enum IQuote::EFIELD;

namespace {

constexpr int32_t kNoon = 1456833600; // 1 March 2016, 12:00 UTC

class Records : public QuoteFeedTest {
protected:
    Records() {
        SetTestClock(kNoon, 0);
        Start();
        quote = manager.SubscribeQuote("XYZ", &a, 0);
    }
    ~Records() override { ClearTestClock(); }
    static FakeRecords Record(char category = 'B') { return FakeRecords().Char(1, category).Text(13, "XYZ"); }
    int PlayFixed(int kind, const ByteWriter& out, const char* symbol = "XYZ") {
        const size_t before = log.size();
        tolbrin.Send(tolbrin::kQuotes, kind, 0, symbol, {reinterpret_cast<const char*>(out.Data()), out.Size()});
        Pump();
        return int(log.size() - before);
    }
    IQuote* quote;
};

TEST_F(Records, FieldsBecomeQuoteFieldsByTheirFormat) {
    Play(Record()
             .Text(17, "B@@@@H")
             .Int(19, 4312, 8)
             .Char(36, 'm')
             .Double(29, 5e9)
             .Time(16, kNoon)
             .Text(35, "NYSE")
             .Int(274, 12252015)
             .Char(48, 'Z')
             .Int(49, 1, 10)
             .Int(2000, 1)
             .Texts(50, {"a"})
             .End());
    EXPECT_EQ(Number(quote, FIELD_LAST), 43.12);
    Play(Record().Text(17, "C@@@@@").Char(36, 'm').Text(35, "NYSE").End());
    EXPECT_EQ(Number(quote, FIELD_LAST), 43.12);
    EXPECT_EQ(Number(quote, FIELD_TRADE), 43.12);
    EXPECT_EQ(Number(quote, FIELD_UNIT_VALUE), 0.01);
    EXPECT_EQ(Number(quote, FIELD_TOTAL_VOLUME), 5e9);
    EXPECT_EQ(Number(quote, FIELD_RECORD_TIME), kNoon);
    EXPECT_EQ(Number(quote, FIELD_RECORD_DATE), 20160301);
    EXPECT_EQ(Number(quote, FIELD_EXPIRATION_DATE), 20151225);
    EXPECT_EQ(Number(quote, FIELD_SUBCATEGORY_Z), 1);
    EXPECT_EQ(Number(quote, FIELD_YEAR_HIGH), -999);
    EXPECT_TRUE(quote->GetBool(FIELD_HAS_LAST));
    EXPECT_TRUE(quote->IsRealtime());
}

TEST_F(Records, StatusTellsWhatTheyAreAbout) {
    const struct {
        const char* status;
        int trade, quoteUpdate, bid, ask, delayed;
    } kCases[] = {
        {"B@@@@H", 1, 0, 0, 0, 0}, {"C@@@@p", 0, 1, 1, 1, 0}, {"C@@@@@", 0, 1, 0, 0, 0},
        {"B@@@@@", 1, 0, 0, 0, 0}, {"A@@@@H", 0, 0, 0, 0, 1}, {"B@@@@A", 0, 0, 0, 0, 0},
    };
    for (const auto& c : kCases) {
        Play(Record().Text(17, c.status).Double(19, 5).End());
        const std::vector<int> got{quote->GetBool(FIELD_TRADE_CHANGED), quote->GetBool(FIELD_IS_QUOTE_UPDATE),
                                   quote->GetBool(FIELD_BID_CHANGED), quote->GetBool(FIELD_ASK_CHANGED), quote->GetBool(FIELD_DELAYED)};
        EXPECT_THAT(got, ElementsAre(c.trade, c.quoteUpdate, c.bid, c.ask, c.delayed)) << c.status;
    }
}

TEST_F(Records, AQuoteWithoutTimesHasTheRecords) {
    Play(Record().Text(17, "C@@@@p").Time(15, kNoon).Time(217, kNoon - 5).End());
    EXPECT_EQ(Number(quote, FIELD_BID_TIME), kNoon);
    EXPECT_EQ(Number(quote, FIELD_ASK_TIME), kNoon - 5);
    Play(Record().Text(17, "B@@@@H").Time(15, kNoon + 9).End()); // a trade
    EXPECT_EQ(Number(quote, FIELD_BID_TIME), kNoon);
}

TEST_F(Records, AnImageTellsALaterTradeOutsideTheSession) {
    Play(Record().Text(17, "C@@@@@").Double(19, 5).Time(215, kNoon).Time(16, kNoon + 60).Double(134, 6).Int(135, INT32_MIN).End());
    EXPECT_EQ(Number(quote, FIELD_LAST_TIME), kNoon);
    for (const auto field : {FIELD_TRADE_TIME, FIELD_FORMT_TIME}) EXPECT_EQ(Number(quote, field), kNoon + 60) << field;
}

TEST_F(Records, OneMessageHoldsSeveral) {
    manager.SubscribeQuote("IBM", &b, 0);
    FakeRecords both = Record().Double(19, 5).End();
    both.Char(1, 'Q').Text(13, "XYZ").End().Char(1, 'Z').Text(415, "CL#").End().Char(1, 'B').End();
    both.Char(1, 'B').Text(13, "OTHER").Text(397, "IBM").Double(19, 7).End();
    Play(both);
    EXPECT_THAT(log, ElementsAre("a XYZ update", "b IBM update"));
    manager.SetIntSetting(kSettingSubscribedOnly, 1);
    Play(both);
    EXPECT_EQ(log.size(), 4u);
    tolbrin.Send(tolbrin::kQuotes, 28, 0, "", "");
    Pump();
}

TEST_F(Records, AnotherPriceStandsForTheLastOne) {
    Play(Record('K').Double(262, 9).End());
    EXPECT_EQ(Number(quote, FIELD_LAST), 9);
    Play(Record('L').Double(262, 9).Double(259, 8).End());
    EXPECT_EQ(Number(quote, FIELD_LAST), 8);
    Play(Record('K').Double(25, 7).End());
    EXPECT_EQ(Number(quote, FIELD_LAST), 0);
}

TEST_F(Records, EachValueOfAFundHasItsTime) {
    for (const auto& [status, time] : {std::pair("B@@@@H", kNoon), {"C@@@@@", kNoon + 86400}}) { // the image comes behind a night asleep
        Play(Record('L').Text(17, status).Double(262, 9).Time(16, time).End());
        for (const auto field : {FIELD_LAST_TIME, FIELD_TRADE_TIME}) EXPECT_EQ(Number(quote, field), time) << status << field;
    }
}

TEST_F(Records, SomeExchangesOnlyQuote) {
    manager.SetStringSetting(kTextQuoteOnlyExchanges, "AAA,BBB");
    for (const char* exchange : {"BB", "BBB"}) {
        Play(Record().Text(35, exchange).End());
        EXPECT_EQ(quote->IsQuoteOnly(), exchange == std::string("BBB"));
    }
}

std::string Bytes(const ByteWriter& out) { return {reinterpret_cast<const char*>(out.Data()), out.Size()}; }

std::string Correction(double price, double size, int32_t time, int flags) {
    ByteWriter out;
    out.Double(price);
    out.Double(size);
    out.I32(time);
    out.U32(33);
    out.U16(11);
    out.U8(0xFE);
    out.U8(uint8_t(flags));
    out.Write("ABCDWXYZ", 8);
    return Bytes(out);
}

struct CorrectionListener : QuoteListener {
    using QuoteListener::QuoteListener;
    void OnQuoteCID(IQuote*, CID::IEvent* event) override { got.reset(event->Clone()); }
    std::unique_ptr<CID::IEvent> got;
};

TEST_F(Records, CorrectionsReachTheirSymbolAsEvents) {
    CorrectionListener listener(log);
    manager.SubscribeQuote("IBM", &listener, 0);
    ByteWriter id;
    for (const uint32_t word : {3u, 0x11020001u, 99u, 4u}) id.U32(word); // without a third part
    id.Write("code", 4);
    Play(Record()
             .Int(339, 3)
             .Int(339, 4)
             .Text(345, "IBM")
             .Bytes(331, Correction(5.5, 7, 1000, 1 | 8 | 0x10), 68)
             .Bytes(335, Correction(4.5, 0, 0, 1 | 4), 68)
             .Bytes(337, Correction(0, 0, 44, 0x20), 68)
             .Bytes(338, Bytes(id), 67)
             .End());
    ASSERT_TRUE(listener.got);
    const CID::IEvent& event = *listener.got;
    EXPECT_EQ(event.GetType(), CID::kDelete | CID::kInsert);
    EXPECT_EQ(*event.GetNewCID(), (CID::Id{11, 2, 0, 33, 44}));
    EXPECT_EQ(*event.GetTargetCID(), (CID::Id{1, 2, 0, 0, 4}));
    double number;
    int32_t integer;
    char text[8] = "";
    EXPECT_TRUE(event.GetDouble(FIELD_LAST, &number) && number == 5.5);
    EXPECT_TRUE(event.GetLong(FIELD_LAST_SIZE, &integer) && integer == 0);
    EXPECT_TRUE(event.GetLong(FIELD_LAST_TIME, &integer) && integer == 1000);
    EXPECT_TRUE(event.GetLong(FIELD_BEACON_TIME, &integer) && integer == 99);
    EXPECT_TRUE(event.GetString(FIELD_LAST_CODE, text, 8));
    EXPECT_STREQ(text, "ABCD");
    EXPECT_TRUE(event.GetString(FIELD_BID_EXCHANGE, text, 8));
    EXPECT_STREQ(text, "WXYZ");
    EXPECT_FALSE(event.GetString(FIELD_LAST_EXCHANGE, text, 8));
    std::vector<int> barFields;
    for (const int32_t* field = event.GetBarFields(); *field != -1; ++field) barFields.push_back(*field);
    EXPECT_THAT(barFields, ElementsAre(FIELD_LAST, FIELD_LAST_CID, FIELD_LAST_CODE));
    EXPECT_THAT(log, IsEmpty());
}

// A layout with the given words in it, from the offsets on.
ByteWriter Layout(size_t size, std::vector<std::pair<size_t, uint32_t>> words) {
    ByteWriter out;
    out.Zeros(size);
    for (const auto& [offset, word] : words) out.Patch32(offset, word);
    return out;
}

TEST_F(Records, ShortAndFullLayoutsShareTheirBeginning) {
    const uint32_t price = 1u << 31, category = 1 << 10, otherPrice = 1 << 22, allTimes = 0x3F0, base = 1 << 12;
    EXPECT_EQ(PlayFixed(19, Layout(128, {{0, price | base}, {8, 4312}, {84, 'm'}})), 1);
    EXPECT_EQ(Number(quote, FIELD_LAST), 43.12);
    EXPECT_TRUE(quote->GetBool(FIELD_HAS_LAST));

    // 12:30:15 on 1 March 2016; the year stands behind the five bytes.
    const ByteWriter timed = Layout(202, {{0, otherPrice | category | allTimes},
                                          {44, 777},
                                          {84, 'B' << 16 | 15u << 24},
                                          {88, 30 | 12 << 8 | 1 << 16 | 3 << 24},
                                          {92, 2016}});
    EXPECT_EQ(PlayFixed(23, timed), 1);
    EXPECT_EQ(Number(quote, FIELD_PRICE_15), 7.77);
    EXPECT_EQ(Number(quote, FIELD_RECORD_DATE_TIME), kNoon + 30 * 60 + 15);
    EXPECT_EQ(Number(quote, FIELD_RECORD_DATE), 20160301);
    EXPECT_EQ(PlayFixed(23, Layout(202, {{0, otherPrice | 0x1F0}, {44, 888}, {92, 2017}, {198, 1u << 31}})), 1);
    EXPECT_EQ(Number(quote, FIELD_FORMT_TRADE), 8.88);
    EXPECT_EQ(Number(quote, FIELD_RECORD_DATE), 20160301); // one time bit is missing
    EXPECT_EQ(PlayFixed(23, Layout(201, {{0, price}})), 0);
    EXPECT_EQ(PlayFixed(19, Layout(128, {{0, price}}), "IBM"), 0);
}

TEST_F(Records, VolumesPassThirtyTwoBits) {
    const uint32_t volume = 1 << 20;
    PlayFixed(23, Layout(202, {{0, volume}, {52, 3000000000u}}));
    EXPECT_EQ(Number(quote, FIELD_TOTAL_VOLUME), 3e9);
    ByteWriter wide = Layout(202, {{0, volume}, {4, 4}, {52, UINT32_MAX}});
    const double value = 7e9;
    uint32_t halves[2];
    std::memcpy(halves, &value, sizeof value);
    wide.Patch32(170, halves[0]);
    wide.Patch32(174, halves[1]);
    PlayFixed(23, wide);
    EXPECT_EQ(Number(quote, FIELD_TOTAL_VOLUME), 7e9);
}

TEST_F(Records, FundsHaveALayoutOfTheirOwn) {
    EXPECT_EQ(PlayFixed(21, Layout(106, {{0, 1u << 31 | 0x10}, {4, 1u << 31}, {8, 1234}, {72, 9 << 8 | 1 << 16 | 3 << 24}, {76, 2016}})),
              1);
    EXPECT_EQ(Number(quote, FIELD_LAST), 1234);
    EXPECT_EQ(Text(quote, FIELD_SYMBOL), "XYZ");
    EXPECT_EQ(Text(quote, IQuote::EFIELD(60024)), "0");
    EXPECT_EQ(Number(quote, FIELD_RECORD_DATE), -999);
}

TEST_F(Records, AContractWithTwoOtherNamesHearsEachTradeOnce) {
    const auto trade = [&](const char* contract, const char* name, const char* status = "B@@@@H") {
        log.clear();
        Play(FakeRecords().Char(1, 'H').Text(13, contract).Text(397, name).Text(17, status).Double(19, 85).End());
    };
    manager.SubscribeQuote("ES Z6", &a, 0);
    manager.SubscribeQuote("ES 1!", &b, 0);
    manager.SubscribeQuote("ES #F", &b, 0);
    trade("ES Z6", "ES 1!", "C@@@@@"); // the image
    for (int i = 0; i < 2; ++i) {
        trade("ES Z6", "ES 1!");
        EXPECT_THAT(log, ElementsAre("a ES Z6 update", "b ES 1! update"));
        trade("ES Z6", "ES #F");
        EXPECT_THAT(log, ElementsAre("b ES #F update"));
    }
    trade("ES H7", "ES 1!"); // one goes on earlier than the other
    trade("ES Z6", "ES #F");
    EXPECT_THAT(log, ElementsAre("a ES Z6 update", "b ES #F update"));
    manager.UnsubscribeQuote("ES #F", &b);
    trade("ES Z6", "ES 2!");
    EXPECT_THAT(log, ElementsAre("a ES Z6 update"));
}

TEST_F(Records, AContractThatAlsoComesByItselfHearsEachTradeOnce) {
    const auto play = [&](const char* contract, const char* name, const char* status) {
        log.clear();
        FakeRecords record = FakeRecords().Char(1, 'H').Text(13, contract).Text(17, status).Double(19, 85);
        if (*name) record.Text(397, name);
        Play(record.End());
    };
    constexpr char kImage[] = "A@@@@@", kTrade[] = "B@@@@H";
    manager.SubscribeQuote("ES #F", &b, 0);
    play("ES Z6", "ES #F", kImage);
    manager.SubscribeQuote("ES Z6", &a, 0); // by who has learnt the contract from the other name
    play("ES Z6", "", kImage);
    EXPECT_THAT(log, ElementsAre("a ES Z6 update"));
    for (int i = 0; i < 2; ++i) {
        play("ES Z6", "", kTrade);
        EXPECT_THAT(log, IsEmpty());
        play("ES Z6", "ES #F", kTrade);
        EXPECT_THAT(log, ElementsAre("a ES Z6 update", "b ES #F update"));
    }
    play("ES H7", "ES #F", kImage); // the name goes on
    play("ES Z6", "", kTrade);
    EXPECT_THAT(log, ElementsAre("a ES Z6 update"));
    play("ES Z6", "ES #F", kImage);
    manager.UnsubscribeQuote("ES #F", &b);
    play("ES Z6", "", kTrade);
    EXPECT_THAT(log, ElementsAre("a ES Z6 update"));
}

TEST_F(Records, AContractHearsNoTradeAgainWhenOneOfItsOtherNamesLeaves) {
    const auto heard = [&](const char* name, std::initializer_list<int> seconds) {
        log.clear();
        for (const int second : seconds) {
            FakeRecords trade = FakeRecords().Char(1, 'H').Text(13, "ES Z6").Text(17, "B@@@@H").Time(15, kNoon + second).Double(19, 85);
            if (*name) trade.Text(397, name);
            Play(trade.End());
        }
        return std::ranges::count(log, "a ES Z6 update");
    };
    manager.SubscribeQuote("ES Z6", &a, 0);
    for (const char* name : {"ES #F", "ES 1!"}) manager.SubscribeQuote(name, &b, 0);
    EXPECT_EQ(heard("ES #F", {1, 2, 2}), 3);
    manager.UnsubscribeQuote("ES #F", &b);
    EXPECT_EQ(heard("ES 1!", {1, 2, 2}), 0);
    EXPECT_EQ(heard("", {1, 2, 2, 2}), 1);
    EXPECT_EQ(heard("ES 1!", {2, 3}), 1);
    EXPECT_EQ(heard("", {3, 4}), 0);
    EXPECT_EQ(heard("ES 1!", {4}), 1);

    manager.UnsubscribeQuote("ES 1!", &b);
    Connect(); // with an account whose trades are delayed
    EXPECT_EQ(heard("ES 2!", {0}), 1);
}

TEST_F(Records, EachExchangeGetsAQuoteOfItsOwn) {
    // Exchange N has a trade; M has none, so the parent's doesn't count there. The count promises a third one.
    ByteWriter block;
    block.Zeros(16);
    block.Patch32(4, 3);
    for (const auto& [letter, price] : {std::pair('N', 500), std::pair('M', 0)}) {
        ByteWriter entry = Layout(104, {{36, uint32_t(price)}, {92, price ? 1u << 15 : 0}, {96, uint32_t(letter)}, {100, 'm' << 8}});
        block.Write(entry.Data(), entry.Size());
    }
    IQuote* const m = manager.SubscribeQuote("XYZ=M", &b, 0);
    Play(FakeRecords().Char(1, 'B').Text(13, "XYZ=*").Double(19, 4).Double(22, 6).Bytes(166, Bytes(block)).End());
    EXPECT_THAT(log, ElementsAre("b XYZ=M update"));
    EXPECT_EQ(Number(m, FIELD_LAST), -999);
    IQuote* const n = feed->FindQuote("XYZ=N");
    ASSERT_TRUE(n);
    EXPECT_EQ(Number(n, FIELD_LAST), 5);
    tolbrin.ForgetCalls();
    Connect();
    EXPECT_THAT(tolbrin.Texts("Request"), testing::Not(testing::Contains("XYZ=N"))); // nobody would ever cancel it
    tolbrin.ForgetCalls();
    manager.SubscribeQuote("XYZ=N", &b, 0);
    EXPECT_THAT(tolbrin.Texts("Request"), ElementsAre("XYZ=N"));
}

TEST(ContractCodes, NameMonthsAndDays) {
    SetTestClock(kNoon, 0);
    const struct {
        const char* symbol;
        int month, year;
    } kMonths[] = {
        {"CL Z6", 12, 2016}, {"CL Z5", 12, 2025}, {"CL 16F", 1, 2016}, {"CL 7G", 2, 2017}, {"CL Z19-X", 12, 2019}, {"CL ZZZ", 0, 0},
        {"CL Z", 0, 0},      {"CL 12", 0, 0},     {"CL ", 0, 0},       {"CL", 0, 0},       {"CL-A Z6", 12, 2016},  {"CL -Z6", 0, 0},
    };
    for (const auto& c : kMonths) {
        const ContractMonth got = ReadContractMonth(ContractCode(c.symbol));
        EXPECT_EQ(got.month, c.month) << c.symbol;
        EXPECT_EQ(got.year, c.year) << c.symbol;
    }
    EXPECT_EQ(ReadContractMonth("H6", true).year, 2026);
    const struct {
        const char* code;
        int offset;
        const char* text;
    } kPeriods[] = {
        {"M3", 0, "3-Month"}, {"C0", 0, "Spot"},      {"C2", 0, "2-Day"},    {"Y1", 0, "1-Year"}, {"Q1", 0, ""},
        {"M", 0, ""},         {"16H15", 0, "14-Day"}, {"6H15", 0, "14-Day"}, {"16H1", 0, ""},     {"16H2", 12 * 60, ""},
        {"16H", 0, ""},       {"16", 0, ""},          {"", 0, ""},
    };
    for (const auto& c : kPeriods) EXPECT_EQ(ContractPeriod(c.code, c.offset), c.text) << c.code;
    ClearTestClock();
}

} // namespace
