#include "client/refdata/MarketTime.h"

#include "ECommon/Globals.h"

#include <gtest/gtest.h>

TEST(MarketTime, ConvertsBothWaysAroundTheChangesOfSummerTime) {
    const CGlobals globals;
    const struct {
        int64_t utc;
        const char* market;
    } cases[] = {
        {1135506600, "12/25/2005 05:30:00"}, // 25 December 2005 10:30
        {1117621800, "06/01/2005 06:30:00"},
        {1112511599, "04/03/2005 01:59:58"}, // the change to summer time
        {1112511600, "04/03/2005 03:00:00"},
    };
    for (const auto& c : cases) {
        bool odd;
        const ETime time = UtcToMarket(c.utc, &odd);
        EXPECT_EQ(time.Format(), c.market);
        EXPECT_EQ(odd, c.utc & 1);
        EXPECT_EQ(MarketToUtc(time) + odd, c.utc);
    }
    for (int64_t utc = 1104537600; utc < 1104537600 + 366 * 86400; utc += 1800) {
        const bool twice = utc >= 1130652000 && utc < 1130659200; // the hour that has only one reading
        ASSERT_TRUE(twice || MarketToUtc(UtcToMarket(utc)) == utc) << utc;
    }
}

// Wrapped around, they would make a request that nobody can answer.
TEST(MarketTime, TimesBeyondTheDataManagersStayAtItsEnds) {
    const CGlobals globals;
    for (const auto convert : {MarketToUtc, MarketDateToUtc}) {
        EXPECT_EQ(convert(ETime()), 86400);
        EXPECT_EQ(convert(ETime::MaxValue()), INT32_MAX - 1);
    }
}

TEST(MarketTime, DatesStandAtNoon) {
    for (int64_t utc : {1135468800, 1135468801, 1135555199}) EXPECT_EQ(UtcDateToMarket(utc).Format(), "12/25/2005 12:00:00");
    EXPECT_EQ(UtcDateToMarket(-1).Format(), "12/31/1969 12:00:00");
    EXPECT_EQ(MarketDateToUtc(UtcDateToMarket(1135506600)), 1135468800);
}
