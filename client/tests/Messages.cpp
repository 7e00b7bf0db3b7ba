#include "client/transport/Messages.h"

#include <gtest/gtest.h>

// Every body reads back what it wrote, and a message that was cut anywhere never reads past its end.
template <class M> static void Travels(const M& message) {
    const std::vector<uint8_t> bytes = message.Bytes();
    M read;
    ASSERT_TRUE(read.Read(std::span<const uint8_t>(bytes)));
    EXPECT_EQ(read.Bytes(), bytes);
    for (size_t size = 0; size < bytes.size(); ++size) {
        const std::vector<uint8_t> cut(bytes.begin(), bytes.begin() + ptrdiff_t(size)); // an exact copy, so that tools see an overrun
        M part;
        part.Read(std::span<const uint8_t>(cut));
    }
}

TEST(Messages, ReadBackWhatTheyWrite) {
    const std::vector<uint8_t> data = {1, 2, 3, 4, 5};
    const ETrade trade{1000, 37, 12, 0x180, 29, 2, 12345, 300};

    EdbRequest history;
    history.symbol = "\1IBM";
    history.wResolution = 5;
    Travels(history);
    EdbAnswer block;
    block.payload = data;
    block.nItems = 3;
    Travels(block);
    block.wSeq = EdbAnswer::kLast;
    Travels(block);
    EXPECT_EQ(block.Bytes().size(), 16u);
    SnapshotRequest snapshot;
    snapshot.key = 5;
    Travels(snapshot);
    SnapshotAnswer quote;
    quote.summary = data;
    Travels(quote);
    TradeMsg live;
    live.trade = trade;
    Travels(live);
    EXPECT_EQ(live.Bytes().size(), 30u);
    SymbolInfoAnswer info;
    info.requested = "NASDAQ:MSFT";
    info.sessions = std::string(600, '1'); // a year's holidays pass 255 characters
    Travels(info);
    DepthUpdate row;
    row.row = trade;
    Travels(row);
    Travels(MarketMakerNamesAnswer{{}, KWOMSG_LEVELII_INFO, 7, {{1, "ARCA"}, {2, ""}}});
    Travels(SymbolListAnswer{{}, KWOMSG_SYMBOL_LIST_ZENTRIK, kStockOptions, 0, 7, {"O:IBM 05F80.00", ";C"}});
    Travels(SymbolListAnswer{{}, KWOMSG_SYMBOL_LIST_ZENTRIK, kStockOptions, 1, 7, {}});
    Travels(LogonAnswer{{}, ZTMSG_LOGON_ARKWELL, -2, 9, "Too many", 5});
    Travels(TextMsg{{}, KWOMSG_TEXT_MSG, 11, 0x40, "text", "caption"});
    Travels(FileRequest{{}, ZTMSG_SENDFILE, "MktHours.inf", std::pair(ETime(1), ETime(2)), 99});
    FileChunkMsg chunk;
    chunk.name = "MktHours.inf";
    chunk.data = data;
    Travels(chunk);
}

TEST(Messages, KeepThePlacesThatPeersExpect) {
    EdbRequest history;
    history.eaServerSymbol = 0x800007;
    history.etLast = 2;
    history.pOperator = 0x11223344;
    const auto bytes = history.Bytes();
    ASSERT_EQ(bytes.size(), 24u);
    EXPECT_EQ(Get32le(&bytes[4]), 0x800007u);
    EXPECT_EQ(Get32le(&bytes[8]), 2u);
    EXPECT_EQ(Get32le(&bytes[20]), 0x11223344u);

    LogonRequest logon;
    logon.user = "user";
    logon.password = "hash";
    logon.level = 9;
    EXPECT_EQ(logon.Bytes(), (std::vector<uint8_t>{0, 'u', 's', 'e', 'r', 0, 'h', 'a', 's', 'h', 0, 9, 0, 0, 0, 0, 0, 0}));

    DepthAnswer depth;
    depth.pOperator = 5;
    depth.key = 6;
    EXPECT_EQ(depth.Bytes(), (std::vector<uint8_t>{110, 0, 1, 0, 5, 0, 0, 0, 6, 0, 0, 0}));
}

TEST(Messages, UnpackShortTrades) {
    // Flag byte 0x10: the long exchange and price, no condition, price type 8, size 1
    const std::vector<uint8_t> longForm = {30, 7, 0, 0x80, 0x10, 60, 0, 0, 0, 0x80, 1, 2, 0, 0, 0, 0x90, 1, 0, 0};
    ETradeMsg2 message;
    ASSERT_TRUE(message.Read(std::span<const uint8_t>(longForm)));
    EXPECT_EQ(message.key, 0x800007u);
    EXPECT_EQ(message.trade, (ETrade{2, 0, 8, 0x180, 0, 2, 400, 1}));
    // 0x2F: everything short, hundreds of shares
    const std::vector<uint8_t> shortForm = {30, 7, 0, 0, 0x6F, 61, 0, 0, 0, 0x80, 1, 2, 29, 0x50, 0xC3, 12, 3, 0};
    ASSERT_TRUE(message.Read(std::span<const uint8_t>(shortForm)));
    EXPECT_EQ(message.trade, (ETrade{2, 3, 12, 0x180, 29, 2, 50000, 300}));
    EXPECT_EQ(message.Bytes(), shortForm);

    message.SetFromQuote(61, 1135506605, false, 9, 2, 100, 12, 5);
    EXPECT_EQ(message.trade, (ETrade{2, 5, 12, 0x8100, 29, 2, 100, 5}));
}

TEST(Messages, KnowTheirTwins) {
    const std::pair<int, int> twins[] = {{90, 10}, {101, 4}, {102, 5}, {93, 28}, {110, 43}, {98, 3},
                                         {89, 6},  {10, 90}, {4, 101}, {11, 94}, {34, 114}};
    for (const auto& [type, twin] : twins) EXPECT_EQ(FindMessage(uint8_t(type))->twin, twin) << type;
    EXPECT_EQ(FindMessage(70), nullptr);
    std::vector<uint8_t> wrapped = {87, 5, 0, 88, 1};
    std::span<const uint8_t> packet = wrapped;
    EXPECT_TRUE(UnpackGuardablePacket(packet));
    EXPECT_EQ(packet[0], 88);
    wrapped[1] = 6;
    packet = wrapped;
    EXPECT_FALSE(UnpackGuardablePacket(packet));
}
