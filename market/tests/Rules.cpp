#include "market/rules/History.h"

#include <gtest/gtest.h>
#include <random>

constexpr int64_t kOpen = 1331130600; // 7 March 2012, 9:30 in New York
constexpr int64_t kLater = 1400000000;

static const Listings s_listings(1);

static Listing Get(std::string_view symbol, int64_t now = kLater) {
    auto found = s_listings.Find(symbol, now);
    if (!found) throw std::runtime_error("unknown " + std::string(symbol));
    return *found;
}

static Bar BarOf(const Listing& listing, int minutes, int64_t start) {
    const auto part = History(listing, kLater).Bars(minutes, start, start, {});
    return part.rows.size() == 1 ? part.rows[0] : Bar{};
}

#define EXPECT_BAR(bar, o, h, l, c, v, n)                                                                                                  \
    {                                                                                                                                      \
        const Bar b = bar;                                                                                                                 \
        EXPECT_EQ((std::array<int64_t, 6>{b.open, b.high, b.low, b.last, b.volume, b.trades}), (std::array<int64_t, 6>{o, h, l, c, v, n})); \
    }

// Charts, tests and saved pictures rely on these very numbers.
TEST(Prices, KeepTheirNumbers) {
    const Listing xyz = Get("XYZ");
    const auto ticks = History(xyz, kLater).Ticks(kOpen, kOpen + 6, HistoryOptions::Parse("TRADESONLY=T")).rows;
    ASSERT_EQ(ticks.size(), 3u);
    const int64_t expected[3][3] = {{6, 4331, 900}, {5, 4333, 400}, {0, 4331, 12000}};
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(ticks[i].trade.time, kOpen + expected[i][0]);
        EXPECT_EQ(ticks[i].trade.price, expected[i][1]);
        EXPECT_EQ(ticks[i].trade.size, expected[i][2]);
    }
    EXPECT_BAR(BarOf(xyz, 1, kOpen), 4331, 4336, 4331, 4335, 29800, 13);
    EXPECT_BAR(BarOf(xyz, 5, kOpen + 3600), 4392, 4394, 4381, 4382, 48200, 47);
    EXPECT_BAR(History(xyz, kLater).DayBar(15406), 4331, 4441, 4328, 4375, 4150300, 4317);
    const Bar ibm = History(Get("IBM"), kLater).DayBar(15406);
    EXPECT_BAR(ibm, 9239, 9355, 9220, 9306, 2902800, ibm.trades);
    const Listing index = Get("$INDU");
    EXPECT_EQ(TradingDay(index, 15406).PriceAt(kOpen), 1629756);
}
