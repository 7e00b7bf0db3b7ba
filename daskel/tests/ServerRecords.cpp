#include "daskel/db/ND.h"
#include "daskel/feed/DkSock.h"
#include "daskel/records/QuoteRecord.h"
#include "daskel/tests/FeedRig.h"
#include "platform/core/include/Bytes.h"

namespace {

using DataServer = FeedRig;

CLastRecType Record(char letter, const std::string& key) {
    CLastRecType record;
    record.AddByteField(fields::Letter, uint8_t(letter));
    record.AddStringField(fields::Key, key);
    return record;
}

std::vector<uint8_t> Message(const std::string& name, const MessageRecord& message) {
    FlatBlockWriter block;
    block.AddMessage(name, message);
    return block.Block();
}

// A trade of 200 at 12.34 in hundredths, five seconds after the timebase less `minutes`.
std::vector<uint8_t> CompactTrade(const std::string& symbol, uint8_t minutes) {
    ByteWriter out;
    for (const int byte : {int('w'), 5, 'm' - 'a', 0x80 | int(14 + symbol.size())}) out.U8(uint8_t(byte));
    out.U32(1234);
    out.U8('N');
    out.U32(200);
    out.U32(5000);
    out.Write(symbol.data(), symbol.size());
    out.U8(minutes);
    return out.Release();
}

} // namespace

TEST_F(DataServer, TheAccountsProfilesAreKeptAndPassedOn) {
    Connect();
    const auto client = Client({"VESKCOMMAND_OP"});
    ASSERT_TRUE(WaitUntil([] { return Shell().Sockets()->IsSymbolWanted("VESKCOMMAND_OP"); }));
    CLastRecType ticks = Record('Z', "VESKCOMMAND_TPU"), other = Record('Z', "VESKCOMMAND_OPU");
    ticks.AddStringArrayField(fields::TickProfile, {"TSX,2"});
    other.AddStringArrayField(fields::OtherProfile, {"NYSE,1"});
    m_server.SendBlock(ticks.ToBlock());
    m_server.SendBlock(other.ToBlock());
    EXPECT_TRUE(client->Until([](const ReceivedRecord& record) {
        return record.Has(fields::OtherProfile) && record.fields.at(fields::OtherProfile).texts == std::vector<std::string>{"NYSE,1"};
    }));
    EXPECT_TRUE(Shell().Feed().IsCodeAuthorized(2));
    EXPECT_FALSE(Shell().Feed().IsCodeAuthorized(1));
    EXPECT_TRUE(Options().tickProfileCame);
    EXPECT_FALSE(Options().newsProfileCame);
}

TEST_F(DataServer, OnlyTheServersNoDataIsFinalAndTheEndOfAListReachesItsSubscribers) {
    Connect();
    const auto client = Client({"ZZX", "ALL_NASD"});
    const auto next = [&](const char* name, uint16_t kind) {
        return client->Until([&](const ReceivedRecord& record) { return record.name == name && record.message.kind == kind; })
            .value()
            .message;
    };
    EXPECT_FALSE(next("ZZX", MessageRecord::NoData).flags & MessageRecord::kHasValue);
    ASSERT_TRUE(m_server.Hears("0 ALL_NASD"));
    m_server.SendBlock(Message("zzx", {MessageRecord::NoData, "?", MessageRecord::kMarks | MessageRecord::kHasValue, 2}));
    const MessageRecord final = next("ZZX", MessageRecord::NoData);
    EXPECT_EQ(std::tie(final.text, final.value), std::tuple("No Data.", 2));

    m_server.SendBlock(Message("LIST_NASD{3}", {MessageRecord::ListEnd}));
    EXPECT_EQ(next("ALL_NASD", MessageRecord::OtherListEnd).text, "End of ServerList");
}

TEST_F(DataServer, AnEmptyProgramTextClosesNobody) {
    Connect();
    const auto client = Client({"XYZ"});
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    CLastRecType action = Record('_', "-");
    action.AddShortField(fields::UpdateCode, 19);
    m_server.SendBlock(action.ToBlock());
    m_server.SendBlock(TradeBlock("XYZ", 3));
    EXPECT_TRUE(GetsPrice(*client, 3));

    action.AddStringField(fields::Carried(118), "Tes");
    m_server.SendBlock(action.ToBlock());
    EXPECT_TRUE(WaitUntil([] { return Shell().Sockets()->GetConnectionCount() == 0; }));
}

TEST_F(DataServer, CompactUpdatesCountFromTheLastHeadsTime) {
    constexpr uint32_t kTimebase = 1331134200;
    Connect();
    const auto client = Client({"XYZ"});
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    m_server.Send(CompactTrade("XYZ", 0));
    m_server.Send(MakeRecord(TradeBlock("XYZ", 1), 1, kTimebase));
    m_server.Send(CompactTrade("XYZ", 5));
    const auto trade = client->Until([](const ReceivedRecord& record) { return record.Has(fields::LastSize); });
    ASSERT_TRUE(trade);
    EXPECT_EQ(trade->Number(fields::LastTime), int32_t(kTimebase + 5 - 300));
    const CQuoteRecord& stock = *Shell().Database().FindQuote("XYZ");
    EXPECT_DOUBLE_EQ(stock.Number(fields::Last).value(), 12.34);
    EXPECT_EQ(std::tuple(stock.Number(fields::LastSize), stock.Number(fields::Volume), stock.Text(fields::LastVenue)),
              std::tuple(200, 5000, "NYSE"));
    EXPECT_THAT(Log(), testing::HasSubstr("SHRT->Received record before receiving timebase"));
    EXPECT_TRUE(Shell().Database().LoadShortRecord(std::vector<uint8_t>{'v', 0, 0, 0x85, 1, 2, 3, 4, 5})); // no room for a symbol
}

TEST_F(DataServer, EveryHundredthPingIsAnswered) {
    Connect();
    CLastRecType info = Record('Z', "VESKCOMMAND_INFO(PING_SYMBOL)"), ping = Record('P', "$PONG");
    info.AddStringField(fields::PingSymbol, "$PONG");
    m_server.SendBlock(info.ToBlock());
    ASSERT_TRUE(m_server.Hears("0 $PONG"));

    ping.AddLongField(fields::Carried(427), 5);
    ping.AddStringField(fields::ServerName, "there");
    for (int count = 0; count < 200; ++count) m_server.SendBlock(ping.ToBlock());
    ASSERT_TRUE(WaitUntil([] { return Shell().Link()->StreamCounters().records == 201; }));
    Shell().Link()->RequestSymbol("END");
    ASSERT_TRUE(m_server.Hears("0 END"));
    EXPECT_THAT(
        m_server.requests,
        testing::Contains(testing::MatchesRegex("0 101,59,VESKCOMMAND_ACTION,7,57,427,5,437,[0-9]+,441,there,442,anne,443,.*")).Times(2));

    const auto client = Client({"$PONG"});
    ASSERT_TRUE(WaitUntil([] { return Shell().Sockets()->IsSymbolWanted("$PONG"); }));
    m_server.SendBlock(ping.ToBlock());
    EXPECT_TRUE(client->Until([](const ReceivedRecord& record) { return record.Text(fields::ServerName) == "there"; }));
}
