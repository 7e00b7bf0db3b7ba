#include "ravolt/statistics/FeedTraffic.h"

#include "platform/core/include/Bytes.h"

#include <gtest/gtest.h>

TEST(FeedTraffic, SumsOverConnections) {
    const struct {
        int32_t connected;
        uint32_t bytes;
        int64_t sum, reconnects;
    } looks[] = {{0, 5, 5, 0}, {100, 10, 10, 0}, {100, 25, 25, 0}, {100, 20, 25, 0}, {0, 0, 25, 0}, {200, 7, 32, 1}, {300, 1, 33, 2}};
    RavoltStatistics::FeedTraffic traffic;
    for (const auto& look : looks) {
        std::array<uint8_t, RavoltStatistics::FeedTraffic::kBlockSize> block{};
        ByteWriter out(block.data(), block.size());
        out.Text("Market", 64);
        out.I32(look.connected);
        out.U32(look.bytes);
        traffic.Add(block);
        statlib::CounterMap counters;
        statlib::PropertyMap properties;
        traffic.Report("History", counters, properties);
        EXPECT_EQ(counters["TOLBRIN.History.bytesReceived"], look.sum);
        EXPECT_EQ(counters["TOLBRIN.History.reconnects"], look.reconnects);
        EXPECT_EQ(properties["TOLBRIN.History.serverVersion"], "Market");
    }
}
