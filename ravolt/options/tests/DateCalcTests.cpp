#include "ravolt/options/DateCalc.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/OptionSymbols.h"

#include <gtest/gtest.h>

TEST(DateCalc, CountsToTheThirdFriday) {
    const struct {
        const char* code;
        int year, month, day, days;
        const char* friday;
    } cases[] = {{"JAN", 2009, 1, 14, 2, "2009-01-16"},     {"jan", 2009, 1, 17, -1, "2009-01-16"},
                 {"DEC", 2009, 1, 14, 338, "2009-12-18"},   {"JAN", 2009, 12, 20, 26, "2010-01-15"},
                 {"JAN10", 2009, 1, 14, 366, "2010-01-15"}, {"AUG9", 2009, 8, 1, 20, "2009-08-21"}};
    for (const auto& row : cases) {
        std::string friday;
        EXPECT_EQ(DateCalc_DaysToOptionExpirationFrom(row.code, &friday, row.year, row.month, row.day), row.days) << row.code;
        EXPECT_EQ(friday, row.friday);
    }
    EXPECT_EQ(DateCalc_OptionExpiration(2009, 0), 0);
}

TEST(DateCalc, AnOptionLivesThroughItsLastDayInTheMarket) {
    const CGlobals hoursFromUtc;
    SetTestClock(1356145200); // 22 December 2012, 3:00 in Europe; Friday evening in New York
    EXPECT_EQ(DateCalc_Today(), DateCalc_OptionExpiration(2012, 12));
    ClearTestClock();
}

TEST(DateCalc, KnowsTheCalendar) {
    EXPECT_EQ(DateCalc_DateToDays(1, 1, 1), 1);
    EXPECT_EQ(DateCalc_DayOfWeek(2001, 1, 1), 1);
    EXPECT_EQ(DateCalc_YearToDays(400), 146097);
    EXPECT_FALSE(DateCalc_IsLeapYear(1900) || DateCalc_CheckDate(1900, 2, 29) || DateCalc_CheckDate(2000, 1, 257));
    int year = 2009, month = 2, day = 9;
    EXPECT_FALSE(DateCalc_NthWeekdayOfMonth(year, month, day, 1, 5));
    EXPECT_EQ(std::tie(month, day), std::tuple(3, 2));
    EXPECT_FALSE(DateCalc_AddDeltaDays(year, month, day, -800000));
}

TEST(DateCalc, DecodesDates) {
    const std::pair<const char*, const char*> cases[] = {{"16/1/2009", "2009-1-16"},
                                                         {"on 16 Jan 09.", "1909-1-16"},
                                                         {"160109", "1909-1-16"},
                                                         {"1122009", "2009-12-1"},
                                                         {"119", "1909-1-1"},
                                                         {"16 Ju 09", ""},
                                                         {"30.2.2009", ""},
                                                         {"16 2009", ""},
                                                         {"today", ""}};
    for (const auto& [text, expected] : cases) {
        int year, month, day;
        EXPECT_EQ(DateCalc_DecodeDateDMY(text, year, month, day) ? Format("%d-%d-%d", year, month, day) : "", expected) << text;
    }
}

TEST(OptionSymbols, TellTheirContracts) {
    SetTestClock(1465000000); // June 2016
    EXPECT_EQ(ParseOptionSymbol("O:IBM 09A100.5"), (OptionContract{"IBM", 2019, 1, true, 100.5}));
    EXPECT_EQ(ParseOptionSymbol("O:$INDU 16X12300"), (OptionContract{"$INDU", 2016, 12, false, 12300}));
    for (const char* text : {"IBM AT", "O:IBM", "O:IBM 16", "O:IBM 16Y100"}) EXPECT_EQ(ParseOptionSymbol(text), OptionContract()) << text;
    constexpr std::pair<const char*, const char*> kFutures[] = {
        {"ES H7C85", "ES H7"}, {"CME:ES H17P8.5", "ES H7"}, {"ES H7", ""}, {"ES Z2026C85-CME", "ES Z6-CME"}, {"XYZ LH", ""}};
    for (const auto& [option, future] : kFutures) EXPECT_EQ(FutureOfOption(option), future) << option;
    EXPECT_EQ(ParseOptionTitle("A/B JUN 5 Call"), (OptionContract{"A/B", 2016, 6, true, 5}));
    EXPECT_EQ(ParseOptionTitle("A/B JAN 5 Put"), (OptionContract{"A/B", 2017, 1, false, 5}));
    ClearTestClock();

    EXPECT_EQ(ParseOptionTitle("XYZ jan09 22.25 Call"), (OptionContract{"XYZ", 2009, 1, true, 22.25}));
    EXPECT_EQ(ParseOptionTitle("XYZ DEC12 100.00"), (OptionContract{"XYZ", 2012, 12, false, 100}));
    for (const char* title : {"", "(Not Found!)", "STOCK OPTIONS", "XYZ Common Stock", "XYZ VED09 50 Put", "XYZ JAN09 50 Call (x)"})
        EXPECT_FALSE(ParseOptionTitle(title).IsKnown()) << title;
}
