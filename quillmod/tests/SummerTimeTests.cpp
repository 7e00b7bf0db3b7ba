#include "quillmod/tables/SummerTime.h"

#include "platform/core/include/Clock.h"

#include <gtest/gtest.h>

namespace {

int32_t Noon(int year, int month, int day) {
    std::tm fields{};
    fields.tm_year = year - 1900, fields.tm_mon = month - 1, fields.tm_mday = day, fields.tm_hour = 12;
    return int32_t(MakeLocal(fields));
}

constexpr char kRules[] =
    "<Rules><KvrDaylightRule><Key>America</Key><Month>7</Month>"
    "<BeginRule><Type>PastWeekday</Type><Month>3</Month><Weekday>1</Weekday><WeekdayCount>2</WeekdayCount></BeginRule>"
    "<EndRule><type>firstweekday</type><!-- of November "
    "--><Month>11</Month><Weekday>1</Weekday></EndRule><Minutes>60</Minutes></KvrDaylightRule>"
    "<KvrDaylightRule><Key>South</Key><BeginRule><Type>LastWeekday</Type><Month>10</Month><Weekday>1</Weekday></BeginRule>"
    "<EndRule><Type>Day</Type><Month>2</Month><Day>15</Day></EndRule><Minutes>30</Minutes></KvrDaylightRule>"
    "<KvrDaylightRule><Key>Short</Key><BeginRule><Type>Day</Type><Month>5</Month><Day>10</Day></BeginRule>"
    "<EndRule><Type>Day</Type><Month>5</Month><Day>20</Day></EndRule><Minutes>60</Minutes></KvrDaylightRule>"
    "<KvrDaylightRule><Key>None</Key><BeginRule><Month>1</Month></BeginRule><EndRule><Month>12</Month></EndRule><Minutes>60</Minutes>"
    "</KvrDaylightRule></Rules>";

TEST(SummerTime, HoldsFromOneDayToAnother) {
    SummerTimeRules rules;
    ASSERT_TRUE(ReadSummerTimeRules(kRules, rules));
    const struct {
        const char* rule;
        int year, month, day, minutes;
    } kCases[] = {
        {"America", 2016, 3, 12, 0},  {"America", 2016, 3, 13, 60}, {"America", 2016, 3, 31, 60}, {"America", 2016, 7, 1, 60},
        {"America", 2016, 11, 5, 60}, {"America", 2016, 11, 6, 0},  {"America", 2016, 12, 1, 0},  {"South", 2016, 10, 29, 0},
        {"South", 2016, 10, 30, 30},  {"South", 2017, 1, 1, 30},    {"South", 2017, 2, 14, 30},   {"South", 2017, 2, 15, 0},
        {"South", 2017, 6, 1, 0},     {"Short", 2016, 5, 9, 0},     {"Short", 2016, 5, 25, 60},   {"None", 2016, 6, 1, 0},
    };
    for (const auto& c : kCases)
        EXPECT_EQ(rules[c.rule].Evaluate(Noon(c.year, c.month, c.day)), c.minutes) << c.rule << c.month << "/" << c.day;
    SummerTimeRule february;
    february.begin = {SummerTimeRule::kLastWeekday, 2, 5}; // Thursday: 29 February 2024, 23 February 2023
    february.end = {SummerTimeRule::kDay, 12, 0, 0, 1};
    february.m_minutes = 60;
    EXPECT_EQ(february.Evaluate(Noon(2024, 2, 28)), 0);
    EXPECT_EQ(february.Evaluate(Noon(2024, 2, 29)), 60);
    EXPECT_EQ(february.Evaluate(Noon(2023, 2, 23)), 60);
    EXPECT_EQ(february.Evaluate(-1), 0);
}

TEST(SummerTime, ATornTableLeavesTheOldOne) {
    SummerTimeRules rules;
    EXPECT_FALSE(ReadSummerTimeRules(std::string(kRules) + "# a remark", rules));
    EXPECT_EQ(rules.size(), 4u); // better than none
    rules.clear();
    ASSERT_TRUE(ReadSummerTimeRules(kRules, rules));
    EXPECT_FALSE(ReadSummerTimeRules("<KvrDaylightRule><Key>New</Key></KvrDaylightRule><", rules));
    EXPECT_EQ(rules.size(), 4u);

    ExchangeZones byExchange, byTimeZone;
    const std::string map = "<KvrExchange><Exg>NYSE</Exg><ExgTimeZone>Eastern</ExgTimeZone><ExgRules>America</ExgRules>"
                            "<ExgStandardOffset>-300</ExgStandardOffset></KvrExchange>"
                            "<kvrexchange><EXG>AMEX</EXG><ExgTimeZone>Eastern</ExgTimeZone></kvrexchange>"
                            "<KvrExchange><Exg>FAR</Exg><ExgStandardOffset>2147483647</ExgStandardOffset></KvrExchange>";
    EXPECT_FALSE(ReadExchangeMap(map + "<KvrExchange><Exg>NEW</Exg", byExchange, byTimeZone));
    EXPECT_EQ(byExchange.size(), 3u);
    ASSERT_TRUE(ReadExchangeMap(map, byExchange, byTimeZone));
    EXPECT_FALSE(ReadExchangeMap("<KvrExchange></KvrExchange", byExchange, byTimeZone));
    EXPECT_EQ(byExchange["NYSE"].m_standardOffset, -300);
    EXPECT_EQ(byExchange["AMEX"].m_standardOffset, 0);
    EXPECT_EQ(byExchange["FAR"].m_standardOffset, 1440);
    EXPECT_EQ(byTimeZone["Eastern"].m_exchangeCode, "AMEX"); // the later one
}

} // namespace
