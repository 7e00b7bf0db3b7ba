#include "client/refdata/BASFilter.h"

#include "ECommon/Globals.h"

#include <gtest/gtest.h>

TEST(BASFilter, DropsWhatARequestDoesNotWant) {
    CGlobals globals;
    enum : uint16_t { trade = 0x8100, last = 0x80, bid = 2, ask = 1, info = 0x100 };
    const struct {
        const char* parameters;
        uint16_t flags;
        uint32_t size, exchange;
        int32_t price;
        bool dropped;
    } cases[] = {
        {"", bid, 0, 0, 0, false},
        {"&FilterTrade=1", trade, 100, 1, 1000, false},
        {"&FilterTrade=1", bid, 100, 1, 1000, true},
        {"&FilterTrade=1", info, 100, 1, 1000, true},
        {"&FilterBid=1&FilterInfo=1", bid, 100, 1, 1000, false},
        {"&FilterBid=1&FilterInfo=1", last, 100, 1, 1000, true},
        {"&FilterBid=1&FilterInfo=1", info, 100, 1, 1000, false},
        {"&FilterVolume=200", trade, 199, 1, 1000, true},
        {"&FilterVolume=200", trade, 200, 1, 1000, false},
        {"&FilterExg=nyse,AMEX,NASD", trade, 100, 1, 1000, false},
        {"&FilterExg=nyse,AMEX,NASD", trade, 100, 2, 1000, true}, // only two take part
        {"&FilterExg=AMEX, NYSE", trade, 100, 1, 1000, false},
        {"&FilterExg=,&EndETime=1", trade, 100, 1, 1000, false},
        {"&FilterMinPrice=9&FilterMaxPrice=10.5", trade, 100, 1, 1050, false},
        {"&FilterMinPrice=9&FilterMaxPrice=10.5", trade, 100, 1, 1051, true},
        {"&FilterMinPrice=52.58&FilterMaxPrice=52.58", trade, 100, 1, 5258, false},
        {"&FilterMinPrice=52.57&FilterMaxPrice=52.57", trade, 100, 1, 5257, false},
    };
    for (const auto& test : cases) {
        BASFilter filter;
        filter.Parse(test.parameters);
        EXPECT_EQ(filter.IsFilteredOut(test.flags, test.size, test.exchange, test.price, 12), test.dropped)
            << test.parameters << test.flags;
    }
    globals.m_LogonSettings.UseZentrik = 0;
    BASFilter filter;
    filter.Parse("&FilterExg=N,Q");
    EXPECT_FALSE(filter.IsExchangeExcluded('N'));
    EXPECT_TRUE(filter.IsExchangeExcluded('P'));
}

TEST(BASFilter, TravelsInARequest) {
    BASFilter filter, read;
    filter.Parse("&FilterTrade=1&FilterVolume=300&FilterMinPrice=1.5&FilterMaxPrice=2&FilterExg=NYSE,Q");
    ByteWriter out;
    filter.WriteMsg(out);
    std::vector<uint8_t> bytes = out.Release();
    EXPECT_EQ(bytes.size(), 27u);
    EXPECT_EQ(bytes[0], 26);
    ByteReader in(bytes);
    ASSERT_TRUE(read.ReadMsg(in));
    EXPECT_EQ(read.GetKeyText(), filter.GetKeyText());
    EXPECT_EQ(read.GetDescription(), "FilterByType=1;FilterBids=0;FilterAsks=0;FilterTrades=1;FilterInfo=0;FilterExchanges={NYSE-Q}"
                                     "FilterPrice={Filtered=1;MinPrice=1.500000;MaxPrice=2.000000;}");
    read.MinVolume = 301;
    EXPECT_NE(read.GetKeyText(), filter.GetKeyText());
    for (const auto& [place, value] : {std::pair<size_t, uint8_t>{10, 21}, {10, 20}, {0, 27}, {0, 3}}) {
        std::vector<uint8_t> damaged = bytes;
        damaged[place] = value;
        ByteReader bad(damaged);
        EXPECT_FALSE(read.ReadMsg(bad)) << place;
    }
}
