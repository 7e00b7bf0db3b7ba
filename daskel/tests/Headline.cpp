#include "daskel/records/Headline.h"

#include "daskel/db/ND.h"
#include "daskel/records/NAlert.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tasks/Sweeps.h"
#include "daskel/tests/FeedRig.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"

using testing::ElementsAre;

namespace {

struct News : FeedRig {
    static TaskGround Ground() { return {Shell().Database(), Shell().Subscriptions(), Shell()}; }
};

// As the news server sends it, in the second layout.
CHeadline MakeHeadline(const std::string& key, const std::string& text, const std::string& symbols) {
    std::vector<uint8_t> body(428);
    for (const auto& [at, part] : {std::pair<int, std::string>{27, text}, {152, symbols}, {272, " oil  gas"}, {392, "DJ"}})
        std::ranges::copy(part, body.begin() + at);
    Put32le(&body[148],
            uint32_t(MakeLocal({.tm_sec = 5, .tm_min = 30, .tm_hour = 9, .tm_mday = 7, .tm_mon = 2, .tm_year = 112, .tm_isdst = -1})));
    CHeadline headline;
    EXPECT_FALSE(headline.LoadNewsMessage2(std::span(body).first(419), key));
    EXPECT_TRUE(headline.LoadNewsMessage2(body, key));
    headline.SetSymbol(key);
    return headline;
}

std::vector<uint8_t> FormOf(const CDBBase& record, uint32_t flags) {
    std::vector<uint8_t> form(2000);
    form.resize(size_t(record.MakeVesk(flags, form)));
    return form;
}

std::string TextOf(const CDBBase& record, uint32_t flags = kOutSeparator | kOutValues) {
    const std::vector<uint8_t> form = FormOf(record, flags);
    return {form.begin(), form.end()};
}

std::vector<uint8_t> AlertBlock(const char* symbol, int count, int day) {
    std::array<uint8_t, 128> record{};
    Put32le(&record[0], 0x402);
    Put32le(&record[4], 0xE00000);
    record[86] = 'M';
    record[100] = 'B';
    Put16le(&record[114], 930);
    record[116] = uint8_t(day);
    record[117] = uint8_t(count);
    FlatBlockWriter block;
    block.AddGroup(kIssueRecord, symbol, record);
    return block.Block();
}

} // namespace

TEST(Headline, KeepsEverythingThroughItsBinaryFormAndRefusesEveryCutOfIt) {
    const CHeadline headline = MakeHeadline("DJ4711", "Up 1/2", "XYZ IBM XYZ");
    const std::string text = "/@@a,V,B@,2012,3,7,9,30,5,4711,DJ,[#OIL #GAS XYZ IBM] Up 1\\2\r\n";
    EXPECT_EQ(TextOf(headline), text);
    EXPECT_THAT(TextOf(headline, kOutSeparator | kOutValues | kOutComma),
                testing::StartsWith("8,4711,2012,3,7,9,30,5,DJ,[#OIL #GAS XYZ IBM] Up 1\\2,V,"));

    const ReceivedRecord group = RecordsOfBlock(FormOf(headline, kOutBinary)).at(0);
    EXPECT_EQ(group.name, "DJ4711");
    CHeadline read;
    ASSERT_TRUE(read.LoadBinary(group.bytes, BinaryLayout::Headline));
    EXPECT_EQ(TextOf(read), text);
    for (size_t size = 0; size < group.bytes.size(); ++size)
        EXPECT_FALSE(CHeadline().LoadBinary(std::span(group.bytes).first(size), BinaryLayout::Headline)) << size;
}

TEST_F(News, AHeadlineIsListedUnderItsSymbolsAndDeliveredOnce) {
    Connect();
    const auto client = Client({"ALL_HEADLINE"});
    ASSERT_TRUE(m_server.Hears("0 ALL_HEADLINE"));
    const CHeadline first = MakeHeadline("DJ1", "First", "XYZ IBM");
    for (const CHeadline& headline : {first, first, MakeHeadline("DJ2", "Second", "XYZ"), MakeHeadline("DJ1", "First, mended", "XYZ")})
        m_server.SendBlock(FormOf(headline, kOutBinary));
    for (const char* key : {"DJ1", "DJ2", "DJ1"})
        EXPECT_EQ(client->Until([](const ReceivedRecord& record) { return record.type == kHeadlineRecord; }).value().name, key);

    EXPECT_EQ(GetHeadlineCount(Shell().Database(), "XYZ"), 2);
    EXPECT_EQ(GetHeadlineCount(Shell().Database(), "IBM"), 0);
    EXPECT_EQ(GetHeadlineForSymbol(Shell().Database(), "XYZ", 1)->GetText(), "First, mended");
    for (const char* key : {"DJ1", "DJ2"}) DeleteHeadline(Shell().Database(), key);
    EXPECT_EQ(Shell().Database().Count(kHeadline) + Shell().Database().Count(kHeadlineSymbol), 0);
}

TEST_F(News, OldNewsGoesUnlessItsSymbolsAreHeld) {
    Set("HeadlineKeep", "2");
    Connect();
    Shell().Subscriptions().SubscribeSymbol("XYZ", 0);
    Shell().Database().LoadFlatDB(TradeBlock("XYZ", 3), kFromLink);
    for (const auto& [key, symbols] : {std::pair("DJ1", "XYZ"), std::pair("DJ2", "XYZ IBM"), std::pair("DJ3", "")})
        Shell().Database().LoadFlatDB(FormOf(MakeHeadline(key, "Old", symbols), kOutBinary), kFromLink);
    Shell().Database().newsDay = Now();
    for (const char* key : {"DJ1", "DJ2", "DJ3"}) sweeps::CleanHeadline(Ground(), *Shell().Database().FindRecord(key, kHeadline));
    EXPECT_TRUE(Shell().Database().FindRecord("DJ1", kHeadline));
    EXPECT_EQ(Shell().Database().Count(kHeadline), 1);
}

TEST_F(News, AlertsOfTodayAreStoredAndPassedOn) {
    Connect();
    const auto client = Client({"ALL_NEWSALERT"});
    ASSERT_TRUE(m_server.Hears("0 ALL_NEWSALERT"));
    SetTestClock(MakeLocal({.tm_hour = 12, .tm_mday = 15, .tm_mon = 2, .tm_year = 112, .tm_isdst = -1}));
    for (const auto& block : {AlertBlock("OLD", 1, 14), AlertBlock("NONE", 0, 15), AlertBlock("XYZ", 3, 15), AlertBlock("XYZ", 4, 15)})
        m_server.SendBlock(block);
    for (const int count : {3, 4}) {
        const ReceivedRecord alert = client->Until([](const ReceivedRecord& record) { return record.type == kIssueRecord; }).value();
        EXPECT_EQ(std::tie(alert.name, alert.bytes[86], alert.bytes[117]), std::tuple("XYZ", 'M', count));
    }
    EXPECT_EQ(Shell().Database().Count(kNewsAlert), 1);
    EXPECT_EQ(TextOf(*Shell().Database().FindRecord("XYZ", kNewsAlert)), "/@@a,M,XYZ,4,15,930,\r\n");
    EXPECT_EQ(GetNewsAlertCounts(Shell().Database(), "XYZ").count, 4);
    SetTestClock(Now() + kSecondsPerDay);
    EXPECT_EQ(GetNewsAlertCounts(Shell().Database(), "XYZ").count, 0);

    // Whoever follows the stock hears that its alert has gone.
    const auto follower = Client({"XYZ"});
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    m_server.SendBlock(TradeBlock("XYZ", 3));
    ASSERT_TRUE(GetsPrice(*follower, 3));
    Shell().Database().newsDay += kSecondsPerDay;
    sweeps::CleanNewsAlert(Ground(), *Shell().Database().FindRecord("XYZ", kNewsAlert));
    EXPECT_EQ(Shell().Database().Count(kNewsAlert), 0);
    EXPECT_TRUE(GetsPrice(*follower, 3));
    ClearTestClock();
}
