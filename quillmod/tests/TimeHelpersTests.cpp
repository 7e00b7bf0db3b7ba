#include "quillmod/base/TimeHelpers.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/tables/SessionTimes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

int32_t Utc(int day, int hour, int minute, int second = 0) { return DateTimeToEpochSeconds(2005, 3, day, hour, minute, second); }
int32_t Local(int hour, int minute, int second = 0) {
    std::tm fields{};
    fields.tm_year = 105, fields.tm_mon = 2, fields.tm_mday = 8, fields.tm_hour = hour, fields.tm_min = minute, fields.tm_sec = second;
    return int32_t(MakeLocal(fields));
}

TEST(TimeHelpers, TurnsDatesIntoSeconds) {
    EXPECT_EQ(DateToEpochSeconds(1972, 3, 1), 790 * kSecondsPerDay);
    EXPECT_EQ(DateToEpochSeconds(1969, 12, 31), 0);
    EXPECT_EQ(DateToEpochSeconds(2000, 13, 1), 0);
    EXPECT_EQ(DateToEpochSeconds(2000, 3, 0), DateToEpochSeconds(2000, 2, 29));
    EXPECT_EQ(DateToEpochSeconds(2040, 1, 1), INT32_MAX); // behind every other date
    EXPECT_EQ(DateTimeToEpochSeconds(2000, 1, 1, 24, 0, 0), 0);
    EXPECT_EQ(DateTimeToEpochSeconds(1969, 1, 1, 10, 0, 0), 36000);
    EXPECT_EQ(YyyymmddToEpochSeconds(20000229), DateToEpochSeconds(2000, 2, 29));
    EXPECT_EQ(YyyymmddToEpochSeconds(-1), 0);
    EXPECT_EQ(EpochSecondsToYyyymmdd(Utc(8, 23, 59)), 20050308);
    EXPECT_EQ(FormatGmtTime(Utc(8, 9, 5)), "GMT 2005-03-08 09:05");
    EXPECT_EQ(FormatGmtTime(-1), "INVALID-TIME");
}

TEST(TimeHelpers, FindsTheStartOfAnInterval) {
    EXPECT_EQ(AlignToIntervalStart(Utc(8, 10, 29, 59), 30, 9, 30), Utc(8, 10, 0));
    EXPECT_EQ(AlignToIntervalStart(Utc(8, 9, 15), 30, 9, 30), Utc(8, 9, 0));
    EXPECT_EQ(AlignToIntervalStart(Utc(8, 1, 0), 240, 22, 0), Utc(7, 22, 0));
    const struct {
        int32_t time;
        int minutes;
        int32_t start;
    } kCases[] = {{Local(10, 30), 30, Local(10, 0)},     {Local(10, 31), 30, Local(10, 30)},     {Local(10, 29), 60, Local(9, 30)},
                  {Local(10, 30, 5), 60, Local(10, 30)}, {Local(10, 47, 20), 15, Local(10, 45)}, {Local(10, 47), 0, Local(10, 47)}};
    for (const auto& c : kCases) EXPECT_EQ(BackUpToIntervalStart(c.time, c.minutes), c.start) << c.minutes;
}

TEST(TimeHelpers, WeekendsBelongToFriday) {
    for (int day = 4; day <= 6; ++day) EXPECT_EQ(PreviousWeekday(Utc(day, 15, 0)), Utc(4, 15, 0)); // 4 March 2005 was a Friday
    EXPECT_EQ(PreviousWeekday(Utc(7, 15, 0)), Utc(7, 15, 0));
}

TEST(TimeHelpers, ASessionMayRunOverMidnightOrAllDay) {
    const auto inside = [](int hour, int minute, int open, int close) {
        return IsTimeInSession(Utc(8, hour, minute), "XYZ", open, 0, close, 0, Utc(8, 12, 0), nullptr);
    };
    EXPECT_TRUE(inside(23, 0, 22, 6) && inside(5, 59, 22, 6) && inside(9, 0, 9, 16));
    EXPECT_FALSE(inside(6, 0, 22, 6) || inside(16, 0, 9, 16) || inside(8, 59, 9, 16));
    EXPECT_TRUE(inside(3, 0, 22, 22) && inside(23, 0, 0, 24));
}

TEST(TextSplit, TokensAreTheRunsBetweenDelimiters) {
    std::vector<std::string> tokens{"before"};
    SplitTokens(",,a,b,,", tokens, ",");
    SplitTokens("", tokens, ",");
    SplitTokens("whole", tokens, ",;");
    SplitTokens("c;d,", tokens, ",;");
    EXPECT_THAT(tokens, ElementsAre("before", "a", "b", "whole", "c", "d"));
}

TEST(TextSplit, ASymbolIsRootContractAndEndings) {
    const auto parts = [](const std::string& symbol) {
        const SymbolText text = SplitSymbolText(symbol);
        std::string letters;
        for (char c : {text.first, text.second, text.third}) letters += c ? c : '.';
        return text.root + "|" + text.base + "|" + text.full + "|" + text.dash + "|" + text.equals + "|" + letters
               + (text.hasTwo ? "2" : "") + (text.hasThird ? "3" : "");
    };
    EXPECT_EQ(parts("IBM"), "IBM|IBM|IBM|||...");
    EXPECT_EQ(parts("IBM AB-CME=2"), "IBM|IBM-CME|IBM-CME=2|-CME|=2|AB-23");
    EXPECT_EQ(parts("IBM AB"), "IBM|IBM|IBM|||AB.2");
    EXPECT_EQ(parts("BRK-NYSE"), "BRK|BRK-NYSE|BRK-NYSE|-NYSE||...");
    EXPECT_EQ(parts("BRK=3-X"), "BRK|BRK|BRK=3-X||=3-X|...");
    EXPECT_EQ(parts("IBM "), "IBM|IBM|IBM|||...");
    EXPECT_EQ(parts("IBM A"), "IBM|IBM|IBM|||...");
    EXPECT_EQ(parts(std::string(64, 'X')), "|||||...");
}

} // namespace
