#include "market/rules/History.h"
#include "market/rules/Listings.h"

#include <array>
#include <gtest/gtest.h>
#include <map>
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
        EXPECT_EQ((std::array<int64_t, 6>{b.open, b.high, b.low, b.last, b.volume, b.trades}),                                             \
                  (std::array<int64_t, 6>{o, h, l, c, v, n}));                                                                             \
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

TEST(History, ABarEndsWhereTheNextDayIsCountedFrom) {
    const Listing xyz = Get("XYZ");
    const History history(xyz, kLater);
    const std::string options = "FORMT=T OPENTIME=" + std::to_string(kOpen);
    for (const int minutes : {7, 13, 50}) {
        const auto bars = history.Bars(minutes, kOpen, kOpen, HistoryOptions::Parse(options)).rows;
        ASSERT_EQ(bars.size(), 1u) << minutes;
        Bar sum;
        for (const Bar& minute : history.Bars(1, kOpen, kOpen + minutes * 60 - 1, HistoryOptions::Parse(options)).rows)
            sum.volume += minute.volume;
        EXPECT_EQ(bars[0].volume, sum.volume) << minutes;
    }
}

// Every bar is the sum of its ticks, however the answers are cut and wherever bars are counted from.
TEST(History, BarsAreTheSumsOfTheirTicks) {
    std::mt19937 random(7);
    const char* const symbols[] = {"XYZ", "QQQ", "ABC-LSE", "IBM=Q", "$INDU", "ES U4", "EUR A0-FX", "CXA", "SPL"};
    for (int round = 0; round < 200; ++round) {
        const Listing listing = Get(symbols[size_t(round) % std::size(symbols)]);
        const History history(listing, kLater);
        const int day = 14700 + int(random() % 1500);
        const int minutes = std::array{1, 3, 5, 30, 60, 240}[random() % 6];
        const bool formT = random() % 2;
        const int64_t from = int64_t(day) * 86400 + int64_t(random() % 86400), to = from + 5000 + int64_t(random() % 90000);
        std::string options = formT ? "FORMT=T" : "";
        if (random() % 2) options += " OPENTIME=" + std::to_string(kOpen);
        if (random() % 2) options += " MAX=7";
        SCOPED_TRACE(listing.symbol + " " + std::to_string(from) + " " + std::to_string(minutes) + " " + options);

        std::vector<Bar> bars;
        HistoryOptions cut = HistoryOptions::Parse(options);
        do {
            const auto part = history.Bars(minutes, from, to, cut);
            bars.insert(bars.end(), part.rows.begin(), part.rows.end());
            cut.key = part.key;
        } while (cut.key);
        if (bars.empty()) continue;

        std::vector<Trade> trades; // newest first, like the bars
        cut = HistoryOptions::Parse("TRADESONLY=T " + options);
        cut.limit = 200;
        do {
            const auto part = history.Ticks(bars.back().start, bars.front().start + minutes * 60 - 1, cut);
            for (const Tick& tick : part.rows) trades.push_back(tick.trade);
            cut.key = part.key;
        } while (cut.key);

        size_t next = 0;
        for (const Bar& bar : bars) {
            Bar sum;
            const size_t first = next;
            while (next < trades.size() && trades[next].time >= bar.start) ++next;
            for (size_t i = next; i-- > first;) sum.Add(trades[i].price, trades[i].size);
            EXPECT_BAR(bar, sum.open, sum.high, sum.low, sum.last, sum.volume, sum.trades);
        }
        EXPECT_EQ(next, trades.size());
    }
}

TEST(History, CountsAndPartsMeetWithoutGapOrRepetition) {
    const Listing xyz = Get("XYZ");
    const History history(xyz, kOpen + 9000);
    const auto whole = history.Ticks(0, kLater, HistoryOptions::Parse("NTICS=100")).rows;
    ASSERT_EQ(whole.size(), 100u);
    std::vector<int64_t> times;
    HistoryOptions cut = HistoryOptions::Parse("NTICS=100 MAX=7");
    do {
        const auto part = history.Ticks(0, kLater, cut);
        for (const Tick& tick : part.rows) times.push_back(tick.Time() * 2 + tick.isTrade);
        cut.key = part.key;
    } while (cut.key);
    ASSERT_EQ(times.size(), 100u);
    for (size_t i = 0; i < 100; ++i) EXPECT_EQ(times[i], whole[i].Time() * 2 + whole[i].isTrade);

    // 250 days, in parts too, end with the day that is still going on.
    const int today = 15406;
    const auto days = history.Days(Period::Day, history.FirstOf(Period::Day, 250, today), today, {}).rows;
    ASSERT_EQ(days.size(), 250u);
    EXPECT_EQ(days.back().start, 20120307);
    EXPECT_LT(days.back().volume, 4150300);
    const auto weeks = history.Days(Period::Week, history.FirstOf(Period::Week, 3, today), today, {}).rows;
    ASSERT_EQ(weeks.size(), 3u);
    EXPECT_EQ(weeks.back().start, 20120305);
    EXPECT_EQ(weeks.back().volume, days[249].volume + days[248].volume + days[247].volume);

    const History early(xyz, kOpen - 3600); // today has no bar yet
    const auto before = early.Days(Period::Day, early.FirstOf(Period::Day, 2, today), today, {}).rows;
    ASSERT_EQ(before.size(), 2u);
    EXPECT_EQ(before.back().start, 20120306);
}

TEST(History, SplitsAndCorrectionsShowFromTheirTimeOn) {
    const Listing split = Get("SPL");
    const History history(split, kLater);
    const Bar before = history.DayBar(DayOfNumber(20120601)), after = history.DayBar(DayOfNumber(20120604));
    EXPECT_NEAR(double(before.last) / double(after.open), 2, 0.1);

    const Listing listing = Get("CXA");
    const auto corrected = [&](int64_t now) {
        std::map<int64_t, int64_t> prices;
        for (const Tick& tick : History(listing, now).Ticks(kOpen, kOpen + 7200, HistoryOptions::Parse("TRADESONLY=T")).rows)
            if (tick.trade.corrected) prices[tick.trade.time] = tick.trade.price;
        return prices;
    };
    const auto found = corrected(kLater);
    ASSERT_FALSE(found.empty());
    const auto [time, price] = *found.begin();
    const auto then = History(listing, time + 59).Ticks(time, time, HistoryOptions::Parse("TRADESONLY=T")).rows;
    ASSERT_EQ(then.size(), 1u);
    EXPECT_EQ(then[0].trade.price, price + 1);
    EXPECT_FALSE(then[0].trade.corrected);
}
