#include "client/indicators/TradingDays.h"

#include "client/refdata/RefData.h"
#include "client/tests/Times.h"

#include <gtest/gtest.h>

TEST(TradingDays, BeginWithTheirFirstSessionAndComeToEachTimeOfDayOnce) {
    constexpr const char *kStock = "18010101{62[4:00,9:30,2][9:30,16:00,1][16:00,20:00,2]}\n",
                         *kNightFuture = "18010101{62[-18:00,17:00,1]}\n", // Monday's opens on Sunday evening
                             *kTokyo = "18010101{62[-19:00,-22:00,1][-23:00,1:00,1]}\n", *kNever = "-";
    const struct {
        const char* hours;
        ETime time;
        const char *date, *begin, *open, *close, *at13, *at20; // when the day comes to these hours
    } cases[] = {
        {kStock, At(20051209, 4), "12/09/05", "12/09/05,04:00", "12/09/05,09:30", "12/09/05,16:00", "12/09/05,13:00", kNever},
        {kStock, At(20051212, 3, 59), "12/09/05", "12/09/05,04:00", "12/09/05,09:30", "12/09/05,16:00", "12/09/05,13:00", kNever},
        {kNightFuture, At(20051211, 18), "12/12/05", "12/11/05,18:00", "12/11/05,18:00", "12/12/05,17:00", "12/12/05,13:00",
         "12/11/05,20:00"},
        {kNightFuture, At(20051212, 16, 59), "12/12/05", "12/11/05,18:00", "12/11/05,18:00", "12/12/05,17:00", "12/12/05,13:00",
         "12/11/05,20:00"},
        {kTokyo, At(20051211, 23, 30), "12/12/05", "12/11/05,19:00", "12/11/05,19:00", "12/12/05,01:00", kNever, "12/11/05,20:00"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.hours + row.time.FormatShort());
        TradingDays days([&] {
            SessionInfo sessions;
            sessions.Init({.sessionId = uint16_t(TheRefData().sessions.AddSessionText(row.hours)), .kindMask = 255});
            return sessions;
        });
        const TradingDay& day = days.Find(row.time);
        EXPECT_EQ(day.date.FormatShort(), std::string(row.date) + ",00:00");
        EXPECT_EQ(day.begin.FormatShort(), row.begin);
        EXPECT_EQ(day.open.FormatShort(), row.open);
        EXPECT_EQ(day.close.FormatShort(), row.close);
        const auto at = [&](uint32_t hour) {
            const ETime reached = day.Reach(hour * ETime::kHour, ETime());
            return reached == ETime() ? kNever : reached.FormatShort();
        };
        EXPECT_EQ(at(13), row.at13);
        EXPECT_EQ(at(20), row.at20);
    }
}
