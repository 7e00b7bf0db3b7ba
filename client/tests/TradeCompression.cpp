#include "client/transport/TradeCompression.h"

#include "tests/support/TradeSender.h"

#include <gtest/gtest.h>

#include <random>

namespace {

std::vector<ETrade> RandomTrades(size_t count, int32_t priceUnit, uint32_t sizeUnit) {
    std::mt19937 random(5);
    std::vector<ETrade> trades;
    ETrade trade{116000000, 30, 12, 0x8100, 0, 1, 16000, 100};
    for (size_t i = 0; i < count; ++i) {
        trades.push_back(trade);
        const int64_t seconds =
            int64_t(trade.dwTime) * 60 + trade.ySeconds + (random() % 5 ? int(random() % 20) : int(random() % 8000) - 4000);
        trade.dwTime = uint32_t(seconds / 60);
        trade.ySeconds = uint8_t(seconds % 60);
        trade.lPrice += priceUnit * (int32_t(random() % 9) - 4);
        if (random() % 2) trade.dwSize = sizeUnit * (random() % 12);
        if (random() % 9 == 0) trade.dwCoExg = random() % 20;
        if (random() % 9 == 0) trade.wFlags = uint16_t(random());
        if (random() % 9 == 0) trade.dwIndcs_Container = random() % 20;
    }
    return trades;
}

} // namespace

TEST(TradeCompression, ManyTradesInOneMessage) {
    for (const int32_t priceUnit : {16, 8, 1})
        for (const uint32_t sizeUnit : {100u, 1u}) {
            const std::vector<ETrade> trades = RandomTrades(500, priceUnit, sizeUnit);
            const std::vector<uint8_t> bytes = EncodeTrades(trades);
            EXPECT_LT(bytes.size(), trades.size() * 8) << "a third of the records themselves";
            std::vector<ETrade> decoded;
            ASSERT_TRUE(DecodeTrades(bytes, decoded));
            EXPECT_EQ(decoded, trades);
            EXPECT_FALSE(DecodeTrades(std::span(bytes).first(bytes.size() / 2), decoded));
            EXPECT_TRUE(decoded.empty());
        }
    std::vector<ETrade> decoded;
    EXPECT_TRUE(DecodeTrades(EncodeTrades({}), decoded));
    BitWriter lie;
    lie.VarBits(0x7FFFFFFF); // trades that the message cannot hold
    lie.VarBits(8);
    for (int i = 0; i < 20; ++i) lie.VarBits(1);
    EXPECT_FALSE(DecodeTrades(lie.Release(), decoded));
}

TEST(TradeCompression, AStreamFollowsItsSender) {
    const std::vector<ETrade> trades = RandomTrades(3000, 1, 1);
    TradeSender sender(77, 0x1234, trades[0]);
    const std::vector<uint8_t> begin = sender.Begin();
    ETradeMsgCompressArray streams;
    {
        auto stream = std::make_unique<ETradeMsgCompress>();
        BitReader in(begin);
        ASSERT_TRUE(stream->LoadState(in));
        streams.Set(std::move(stream));
    }
    ASSERT_EQ(streams.Get(78), nullptr);
    size_t bytes = 0;
    for (size_t i = 1; i < trades.size(); ++i) {
        const std::vector<uint8_t> update = sender.Next(trades[i]);
        bytes += update.size();
        BitReader in(update);
        ETradeMsgCompress* stream = streams.Get(in.VarBits());
        ASSERT_NE(stream, nullptr);
        ASSERT_TRUE(stream->DecodeTrade(in));
        ASSERT_EQ(stream->trade, trades[i]) << i;
        ASSERT_EQ(stream->serverKey, 0x1234u);
    }
    EXPECT_LT(bytes, trades.size() * 8);
}

TEST(TradeCompression, TimeStepsCrossMinutesBothWays) {
    const struct {
        uint32_t minutes;
        uint8_t seconds;
        int32_t step;
        uint32_t newMinutes;
        uint8_t newSeconds;
    } cases[] = {{100, 10, -70, 99, 0}, {100, 0, -61, 98, 59}, {100, 50, -300, 95, 50},
                 {100, 59, 1, 101, 0},  {100, 0, 8, 100, 8},   {100, 0, 86400, 1540, 0}};
    for (const auto& test : cases) {
        ETrade before, after;
        before.dwTime = test.minutes;
        before.ySeconds = test.seconds;
        after.dwTime = test.newMinutes;
        after.ySeconds = test.newSeconds;
        TradeSender sender(1, 1, before);
        ETradeMsgCompress stream;
        stream.trade = before;
        const std::vector<uint8_t> update = sender.Next(after);
        BitReader in(update);
        in.VarBits();
        ASSERT_TRUE(stream.DecodeTrade(in));
        EXPECT_EQ(stream.trade, after) << test.step;
    }
    const uint8_t nextSecond[] = {0b10000000, 0b00000000};
    ETradeMsgCompress stream;
    BitReader in(nextSecond);
    EXPECT_TRUE(stream.DecodeTrade(in));
    EXPECT_EQ(stream.trade.ySeconds, 1);
}
