#include "client/operators/bars/TimeBins.h"

#include "client/refdata/SessionInfo.h"
#include "client/tests/Times.h"

#include <gtest/gtest.h>

namespace {

std::unique_ptr<TimeBins> Bins(uint32_t interval, ETime anchor, const char* text = SessionInfo::kDefaultSessions, uint8_t kinds = 1) {
    SessionInfo sessions;
    sessions.createSessions(text, kinds);
    return TimeBins::Make(interval, anchor, sessions);
}

std::string Bin(TimeBins& bins, int32_t n) {
    TimeBin bin;
    return bins.GetBin(n, bin) ? bin.open.FormatShort() + " " + bin.close.FormatShort() : "none";
}

constexpr uint32_t Minutes(uint32_t n) { return n * ETime::kMinute; }

} // namespace

TEST(TimeBins, AreCountedFromTheAnchorAcrossSessions) {
    const auto bins = Bins(Minutes(5), At(20051209, 10, 2)); // a Friday
    EXPECT_EQ(Bin(*bins, 0), "12/09/05,10:00 12/09/05,10:05");
    EXPECT_EQ(Bin(*bins, 71), "12/09/05,15:55 12/09/05,16:00");
    EXPECT_EQ(Bin(*bins, 72), "12/12/05,09:30 12/12/05,09:35");
    EXPECT_EQ(Bin(*bins, -6), "12/09/05,09:30 12/09/05,09:35");
    EXPECT_EQ(Bin(*bins, -7), "12/08/05,15:55 12/08/05,16:00");
    TimeBin bin;
    ASSERT_TRUE(bins->GetBin(0, bin));
    EXPECT_EQ(bin.fromOpen, Minutes(30));
    EXPECT_EQ(bin.info, 1);
    EXPECT_EQ(bins->Find(At(20051212, 9, 34)), 72);
    EXPECT_EQ(bins->Find(At(20051210, 12)), 71) << "between two sessions the bin before";
    EXPECT_EQ(bins->Find(At(20051208, 15, 55)), -7);
    EXPECT_EQ(Bin(*Bins(Minutes(5), At(20051209, 20)), 0), "12/09/05,15:55 12/09/05,16:00") << "an anchor after the close";
    EXPECT_EQ(Bin(*Bins(Minutes(5), At(20051209, 16)), 0), "12/09/05,15:55 12/09/05,16:00") << "an anchor just at the close";
}

TEST(TimeBins, TheLastOneOfASessionEndsWithItOrWithAShortBreak) {
    EXPECT_EQ(Bin(*Bins(Minutes(7), At(20051209, 15, 59)), 0), "12/09/05,15:55 12/09/05,16:00");
    const char* breaks = "18010101{62[9:00,12:00,1][12:29,15:00,1][15:30,16:00,1]}\n";
    const auto bins = Bins(Minutes(60), At(20051209, 9), breaks);
    EXPECT_EQ(Bin(*bins, 2), "12/09/05,11:00 12/09/05,12:29");
    EXPECT_EQ(Bin(*bins, 5), "12/09/05,14:29 12/09/05,15:00") << "half an hour is a break of its own";
    EXPECT_EQ(bins->Find(At(20051209, 12, 10)), 2);
    EXPECT_EQ(Bin(*Bins(ETime::kDaily, At(20051209, 12)), 1), "12/12/05,09:30 12/12/05,16:00");
}

TEST(TimeBins, ADayWithABreakIsOneBin) {
    for (const int hour : {10, 14}) {
        const auto days = Bins(ETime::kDaily, At(20051209, hour), "18010101{62[9:00,11:00,1][12:30,15:00,1]}\n");
        EXPECT_EQ(Bin(*days, -1), "12/08/05,09:00 12/08/05,15:00");
        EXPECT_EQ(Bin(*days, 0), "12/09/05,09:00 12/09/05,15:00");
        EXPECT_EQ(Bin(*days, 1), "12/12/05,09:00 12/12/05,15:00");
    }
}

TEST(TimeBins, LongerOnesFollowTheCalendar) {
    const auto weeks = Bins(ETime::kWeekly, At(20160105, 10)); // a Tuesday
    EXPECT_EQ(Bin(*weeks, 0), "01/03/16,00:00 01/09/16,23:59");
    EXPECT_EQ(weeks->Find(At(20160103)), 0);
    EXPECT_EQ(weeks->Find(At(20160102, 23, 59)), -1);
    const auto months = Bins(ETime::kMonthly, At(20160105));
    EXPECT_EQ(Bin(*months, -1), "12/01/15,00:00 12/31/15,23:59");
    EXPECT_EQ(months->Find(At(20140228, 12)), -23);
    const auto quarters = Bins(ETime::kQuarterly, At(20160520));
    EXPECT_EQ(Bin(*quarters, 0), "04/01/16,00:00 06/30/16,23:59");
    EXPECT_EQ(Bin(*quarters, -2), "10/01/15,00:00 12/31/15,23:59");
    const auto years = Bins(ETime::kYearly, At(20160520));
    EXPECT_EQ(Bin(*years, 1), "01/01/17,00:00 12/31/17,23:59");
    for (TimeBins* bins : {weeks.get(), months.get(), quarters.get(), years.get()}) {
        EXPECT_EQ(Bin(*bins, INT32_MAX), "none");
        EXPECT_EQ(Bin(*bins, INT32_MIN), "none");
    }
}

// Whatever the hours are, every bin is found by its own times and begins where the one before has ended, or later.
TEST(TimeBins, FindAndGetBinAgreeEverywhere) {
    const char* const hours[] = {SessionInfo::kDefaultSessions,
                                 "18010101{62[-17:00,09:00,2][09:00,16:00,1][16:00,17:00,2]}\n20051208H\n20051205P{16[9:30,13:00,1]}\n",
                                 "18010101{62[16:00,09:00,1]}\n",
                                 "18010101{127[0:00,24:00,1]}\n",
                                 "20051205P{16[9:30,13:00,1]}\n20060101{62[9:30,16:00,1]}\n",
                                 "18010101{62[12:00,16:00,1][9:30,12:00,1]}\n",
                                 "18010101{0}\n"};
    for (const char* text : hours)
        for (const uint32_t interval : {ETime::kTicks, Minutes(1), Minutes(7), Minutes(240), ETime::kDaily}) {
            SCOPED_TRACE(std::string(text) + std::to_string(interval));
            const auto bins = Bins(interval, At(20051209, 10, 2), text, 3);
            ETime before;
            for (int32_t n = -3000; n < 3000; ++n) {
                TimeBin bin;
                ASSERT_TRUE(bins->GetBin(n, bin));
                ASSERT_GE(bin.open, before);
                before = bin.open + ETime(1);
                ASSERT_EQ(bins->Find(bin.open), n);
                ASSERT_TRUE(bin.close == bin.open || bins->Find(bin.close - ETime(1)) == n);
            }
            if (interval != ETime::kDaily) continue; // the way to both ends of the calendar is long
            EXPECT_EQ(Bin(*bins, INT32_MIN), "none");
            EXPECT_EQ(Bin(*bins, INT32_MAX), "none");
        }
}
