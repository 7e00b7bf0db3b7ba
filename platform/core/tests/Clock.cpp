#include "platform/core/include/Clock.h"

#include "platform/core/include/Text.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

// The tests of this file choose their zone and leave the user's behind.
class Clock : public testing::Test {
protected:
    void TearDown() override {
        ClearTestClock();
        unsetenv("TZ");
        tzset();
    }
    void Zone(const char* name) {
        setenv("TZ", name, 1);
        tzset();
    }
    static std::tm Day(int year, int month, int day, int hour = 0) {
        std::tm fields{};
        fields.tm_year = year - 1900;
        fields.tm_mon = month - 1;
        fields.tm_mday = day;
        fields.tm_hour = hour;
        return fields;
    }
};

TEST_F(Clock, RunsFromTheTestTime) {
    SetTestClock(1000000000, 0);
    EXPECT_EQ(Now(), 1000000000);
    SetTestClock(1000000000, 3600);
    const uint64_t ticks = TickCount64();
    Sleep(20);
    const int64_t real = int64_t(TickCount64() - ticks) / 1000, hurried = Now() - 1000000000;
    EXPECT_GE(hurried, 60);
    EXPECT_LT(real * 100, hurried); // ticks stay real
    EXPECT_GT(ClockMs(), 0u);
}

TEST_F(Clock, NormalisesDatesInLocalTime) {
    Zone("America/New_York");
    EXPECT_EQ(MakeLocal(Day(2012, 7, 1)), 1341115200); // summer, though the fields don't say so
    EXPECT_EQ(MakeLocal(Day(2012, 3, 0)), MakeLocal(Day(2012, 2, 29)));
    EXPECT_EQ(MakeLocal(Day(2012, 13, 35)), MakeLocal(Day(2013, 2, 4)));
    EXPECT_EQ(MakeLocal(Day(1960, 1, 1)), -1);
    EXPECT_EQ(MakeUtc(Day(1970, 1, 2)), 86400);

    std::tm fields{};
    const int64_t secondOneOClock = 1352010600; // 4 November 2012, 01:30 for the second time
    for (int64_t time : {secondOneOClock - 3600, secondOneOClock}) {
        ASSERT_TRUE(LocalTime(time, fields));
        EXPECT_EQ(fields.tm_hour, 1);
        EXPECT_EQ(MakeLocal(fields), time);
    }
    EXPECT_FALSE(LocalTime(-1, fields));
    EXPECT_FALSE(UtcTime(-1, fields));
}

TEST_F(Clock, WritesTimesTheSameEverywhere) {
    std::tm fields = Day(2012, 3, 7, 9);
    fields.tm_min = 5;
    EXPECT_EQ(FormatTime("%x %X|%c|%#m/%#d %#I:%M %p %#H%%", fields), "03/07/12 09:05:00|03/07/12 09:05:00|3/7 9:05 AM 9%");
    EXPECT_EQ(FormatTime("%#M", Day(2012, 1, 1)), "0");
}

TEST_F(Clock, TellsTheRulesOfTheZone) {
    struct Case {
        const char* zone;
        int bias, summerBias;
        int toSummer[4], toStandard[4]; // month, week, weekday, hour
    };
    const Case cases[] = {
        {"America/New_York", 300, -60, {3, 2, 0, 2}, {11, 1, 0, 2}},
        {"Europe/Berlin", -60, -60, {3, 5, 0, 2}, {10, 5, 0, 3}},
        {"Australia/Sydney", -600, -60, {10, 1, 0, 2}, {4, 1, 0, 3}},
        {"Asia/Tokyo", -540, 0, {}, {}},
    };
    SetTestClock(1340000000, 0); // June 2012
    for (const Case& c : cases) {
        Zone(c.zone);
        TimeZone zone;
        GetTimeZone(zone);
        const auto same = [](const TimeZoneRule& rule, const int(&e)[4]) {
            return rule.month == e[0] && rule.week == e[1] && rule.weekday == e[2] && rule.hour == e[3];
        };
        EXPECT_EQ(zone.bias, c.bias) << c.zone;
        EXPECT_EQ(zone.summerBias, c.summerBias) << c.zone;
        EXPECT_TRUE(same(zone.toSummer, c.toSummer)) << c.zone;
        EXPECT_TRUE(same(zone.toStandard, c.toStandard)) << c.zone;
    }
}

} // namespace
