#include "ECommon/ETime.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Clock.h"

#include <gtest/gtest.h>

static ETime At(int year, int month, int day, int hours = 0, int minutes = 0, int seconds = 0) {
    ETime time;
    time.SetYMD(year, month, day);
    time.SetHMS(hours, minutes, seconds);
    return time;
}

TEST(ETime, CountsTwoSecondUnitsFrom1801) {
    const struct {
        ETime time;
        uint32_t value;
    } cases[] = {
        {At(2000, 1, 1), 3139905600u},
        {At(2005, 12, 25, 10, 30), 3234316500u},
        {At(1801, 6, 1), 15768000u},
        {At(2073, 1, 1), 4291790400u},
        {At(2004, 2, 29), At(2004, 2, 28).GetValue() + ETime::kDay},
        {At(1900, 2, 29), At(1900, 3, 1).GetValue()},
        {At(2001, 2, 29), At(2001, 3, 1).GetValue()},
        {At(2000, 1, 0), At(1999, 12, 31).GetValue()},
        {At(2005, 1, 1, 10, 30, 59), At(2005, 1, 1, 10, 30, 58).GetValue()},
        {At(2005, 1, 1, 24), At(2005, 1, 2).GetValue()},
    };
    for (const auto& c : cases) EXPECT_EQ(c.time.GetValue(), c.value) << c.time.Format();
    EXPECT_EQ(ETime(0).GetDayOfWeek(), 4);
    EXPECT_EQ(At(2005, 12, 25).GetDayOfWeek(), 0);
}

TEST(ETime, EveryDayReadsBackAsItWasSet) {
    int dayNumber = 365;
    for (int year = 1802; year <= 2072; ++year)
        for (int month = 1; month <= 12; ++month) {
            const int length = month == 2 ? 28 + (year % 4 == 0 && year != 1900) : 30 + (month + month / 8) % 2;
            for (int day = 1; day <= length; ++day, ++dayNumber) {
                const ETime time = At(year, month, day, 23, 59, 58);
                int y, m, d, h, min, s;
                time.GetYMD(y, m, d);
                time.GetHMS(h, min, s);
                ASSERT_EQ(time.GetValue() / ETime::kDay, uint32_t(dayNumber));
                ASSERT_TRUE(y == year && m == month && d == day && h == 23 && min == 59 && s == 58) << time.Format();
            }
        }
    int y, m, d;
    ETime(UINT32_MAX).GetYMD(y, m, d);
    EXPECT_EQ(y * 10000 + m * 100 + d, 20730315);
}

TEST(ETime, ReadsTypedDatesAndTimes) {
    const ETime start = At(1999, 9, 9, 1, 2, 4);
    const struct {
        const char* text;
        bool date, time;
        ETime result;
        const char* rest;
    } cases[] = {
        {"12/25/2005 10:30:00", true, true, At(2005, 12, 25, 10, 30), ""},
        {"12-25-05", true, true, At(2005, 12, 25, 1, 2, 4), ""},
        {"1/2/05", true, false, At(2005, 1, 2, 1, 2, 4), ""},
        {"1/2/26", true, false, At(2026, 1, 2, 1, 2, 4), ""},
        {"1/2/70", true, false, At(1970, 1, 2, 1, 2, 4), ""},
        {"12/25/5", true, false, At(2005, 12, 25, 1, 2, 4), ""},
        {"12252005", true, false, At(2005, 12, 25, 1, 2, 4), ""},
        {"12/25/2005 1030", true, true, At(2005, 12, 25, 10, 30), ""},
        {"9:30:5", false, true, At(1999, 9, 9, 9, 30, 4), ""},
        {"10:30", false, true, At(1999, 9, 9, 10, 30), ""},
        {"103055", false, true, At(1999, 9, 9, 10, 30, 54), ""},
        {"1/2/5", true, false, start, "1/2/5"},
        {"0/0/2000", true, false, At(1999, 12, 31, 1, 2, 4), ""},
        {"12/25/2005 rest", true, false, At(2005, 12, 25, 1, 2, 4), "rest"},
        {"", true, true, start, ""},
    };
    for (const auto& c : cases) {
        ETime time = start;
        EXPECT_STREQ(time.Parse(c.text, c.date, c.time), c.rest) << c.text;
        EXPECT_EQ(time.Format(), c.result.Format()) << c.text;
    }
    ETime time = start;
    EXPECT_FALSE(time.ParseYYYYMMDD("2005122"));
    EXPECT_EQ(time, start);
    EXPECT_TRUE(time.ParseYYYYMMDD("20051225"));
    EXPECT_EQ(time, At(2005, 12, 25));
}

TEST(ETime, WritesItselfAndIntervals) {
    const ETime time = At(2005, 12, 25, 10, 30);
    EXPECT_EQ(time.Format(), "12/25/2005 10:30:00");
    EXPECT_EQ(time.Format(true, true, true), "12252005103000");
    EXPECT_EQ(time.Format(true, false), "12/25/2005");
    EXPECT_EQ(time.Format(false, true, true), "103000");
    EXPECT_EQ(time.Format(false, false), "");
    EXPECT_EQ(time.FormatShort(), "12/25/05,10:30");
    EXPECT_EQ(time.Dump(), "[12/25/2005 10:30:00 (C0C7C0D4) <ETime>]");
    EXPECT_EQ(ETime(150).GetIntervalName(), "5 minute");
    EXPECT_EQ(ETime(216000).GetIntervalName(), "Weekly");
}

TEST(ETime, StepsThroughTheCalendar) {
    ETime time = At(2004, 2, 29, 9);
    EXPECT_EQ(time.AddYears(1), 1);
    EXPECT_EQ(time, At(2005, 3, 1, 9));
    time = At(2005, 1, 31, 9);
    time.AddMonths(1);
    EXPECT_EQ(time, At(2005, 3, 3, 9));
    time.AddMonths(-15);
    EXPECT_EQ(time, At(2003, 12, 3, 9));
    time.SetToStartOfQuarter();
    EXPECT_EQ(time, At(2003, 10, 1));
    time = ETime::MaxValue();
    EXPECT_EQ(time.AddYears(1), 0);
}

TEST(ETime, ConvertsToAndFromSystemTimes) {
    FILETIME file;
    ASSERT_TRUE(At(2005, 12, 25, 10, 30).ToFileTime(file));
    EXPECT_EQ(uint64_t(file.dwHighDateTime) << 32 | file.dwLowDateTime, 127799802000000000u);
    EXPECT_EQ(ETime(file), At(2005, 12, 25, 10, 30));
    SetTestClock(1135506600); // 25 December 2005 10:30 UTC
    EXPECT_TRUE(At(2005, 12, 25, 23).IsToday());
    EXPECT_FALSE(At(2005, 12, 24).IsToday());
    ClearTestClock();
}

TEST(ETime, KnowsSummerTimeToTheHour) {
    const struct {
        ETime first, last;
    } summers[] = {
        {At(2006, 4, 2, 2), At(2006, 10, 29, 1, 59, 58)},
        {At(2007, 3, 11, 2), At(2007, 11, 4, 1, 59, 58)},
        {At(1989, 4, 2, 2), At(1989, 10, 29, 1, 59, 58)},
    };
    for (const auto& s : summers) {
        EXPECT_TRUE(s.first.IsSummerTime() && s.last.IsSummerTime()) << s.first.Format();
        EXPECT_FALSE((s.first - 1u).IsSummerTime() || (s.last + 1u).IsSummerTime()) << s.first.Format();
    }
    const MyDstAdjust rules;
    EXPECT_EQ(rules.GetItem(1700), rules.GetItem(1801));
    EXPECT_EQ(rules.GetItem(1801)->startDay, 5);
    EXPECT_EQ(rules.GetItem(1801)->endDay, 25);
    EXPECT_EQ(rules.GetItem(2040)->startDay, 11); // also of years that are still to come
    EXPECT_EQ(rules.GetItem(2040)->endDay, 4);
    EXPECT_EQ(rules.GetItem(9999)->startMonth, 3);
}

TEST(ETimer, ExpiresOnceAPeriodAndSurvivesTheClock) {
    ETimer timer;
    EXPECT_FALSE(timer.IsActive());
    timer.Start(1000);
    const uint32_t now = ClockMs();
    EXPECT_FALSE(timer.IsExpired(now, true));
    EXPECT_GT(timer.Remaining(now), 900u);
    EXPECT_TRUE(timer.IsExpired(now + 2500, true)); // moves on by one period only
    EXPECT_TRUE(timer.IsExpired(now + 2500, true));
    EXPECT_FALSE(timer.IsExpired(now + 2500, true));
    EXPECT_TRUE(timer.IsExpired(0, false));
    EXPECT_TRUE(timer.IsExpired(now - 60000, true)); // the clock went back: a new period from there
    EXPECT_FALSE(timer.IsExpired(now - 59500, true));
    EXPECT_TRUE(timer.IsExpired(now - 59000, true));
    timer.Restart();
    timer.ExpireNow();
    EXPECT_TRUE(timer.IsExpiredNow(false));
}
