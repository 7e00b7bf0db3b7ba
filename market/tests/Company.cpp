#include "market/rules/Company.h"
#include "market/rules/History.h"
#include "market/rules/Listings.h"
#include "platform/core/include/Calendar.h"

#include <gtest/gtest.h>

TEST(Company, AgreesWithTheStocksHistory) {
    constexpr int64_t kNow = 1331136090;
    const Listing stock = *Listings(1).Find("IBM", kNow);
    const int today = stock.exchange->DayAt(kNow);
    const std::vector<Bar> days = History(stock, kNow).Days(Period::Day, today - 40, today - 1, {}).rows;
    const Company company(stock, today);
    double volume = 0;
    for (const Bar& day : std::span(days).last(20)) volume += double(day.volume) / 20;
    EXPECT_NEAR(double(company.averageVolume), volume, volume * 0.02);
    EXPECT_EQ(NumberOfDay(company.reportDay), 20111231);
}

TEST(Company, ASplitDoublesTheSharesAndHalvesThePast) {
    const Listing stock = *Listings(1).Find("SPL", 1331136090);
    const Company before(stock, TradingDayBefore(stock.price.splitDay)), after(stock, stock.price.splitDay);
    EXPECT_EQ(after.shares, 2 * before.shares);
    EXPECT_NEAR(after.earnings, before.earnings / 2, 0.011);
}

TEST(YearRange, IsThatOfTheDailyBars) {
    constexpr int64_t kNow = 1331136090;
    for (const char* symbol : {"IBM", "XYZ", "CXA", "SPL", "ABC", "QRST"}) {
        const Listing stock = *Listings(1).Find(symbol, kNow);
        const int today = stock.price.splitDay ? stock.price.splitDay + 100 : stock.exchange->DayAt(kNow);
        std::vector<Bar> days = History(stock, stock.exchange->TimeAt(today, 0)).Days(Period::Day, today - 52 * 7, today - 1, {}).rows;
        for (Bar& day : days)
            if (day.start < NumberOfDay(stock.price.splitDay)) day = {.high = (day.high + 1) / 2, .low = (day.low + 1) / 2};
        const YearRange year(stock, today);
        EXPECT_EQ(year.high, std::ranges::max(days, {}, &Bar::high).high) << symbol;
        EXPECT_EQ(year.low, std::ranges::min(days, {}, &Bar::low).low) << symbol;
    }
}
