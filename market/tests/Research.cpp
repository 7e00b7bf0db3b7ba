#include "market/rules/Research.h"
#include "market/rules/Listings.h"

#include "market/rules/History.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>

TEST(Research, AgreesWithTheStocksHistory) {
    constexpr int64_t kNow = 1331136090; // 7 March 2012
    const Listing stock = *Listings(1).Find("IBM", kNow);
    std::map<std::string, double> values;
    for (const char* dataset : {"Returns", "Averages"})
        for (const ResearchValue& value : Research(dataset, stock, kNow)) values[value.code] = ParseDouble(value.text);

    const History history(stock, kNow);
    const int yesterday = DayOfDate(2012, 3, 6);
    double closes = 0, volumes = 0;
    for (const Bar& bar : history.Days(Period::Day, history.FirstOf(Period::Day, 50, yesterday), yesterday, {}).rows) {
        closes += double(bar.last) / 100;
        volumes += double(bar.volume);
    }
    EXPECT_NEAR(values["Price50"], closes / 50, 0.006);
    EXPECT_NEAR(values["Volume50"] / (volumes / 50), 1, 0.03);
    const auto yearEnd = double(history.DayBar(DayOfDate(2011, 12, 30)).last);
    EXPECT_NEAR(values["YearEndPrice"], yearEnd / 100, 0.001);
    EXPECT_NEAR(values["YTDReturn1"], 100 * (double(history.DayBar(yesterday).last) / yearEnd - 1), 0.006);
    EXPECT_GT(values["_52WkReturn2"], values["_52WkReturn1"]);
}
