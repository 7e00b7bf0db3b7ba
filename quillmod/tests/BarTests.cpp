#include "quillmod/history/Bar.h"

#include "platform/core/include/Bytes.h"
#include "platform/core/include/Calendar.h"
#include "quillmod/tests/FakeQuote.h"

#include <gtest/gtest.h>

namespace {

constexpr int32_t kFriday = 1330646400; // 2 March 2012, 00:00

TEST(Bar, StartsWithItsPeriod) {
    const struct {
        int32_t time;
        IBar::EINTERVAL interval;
        int32_t start;
    } kCases[] = {
        {kFriday + 100, IBar::kDaily, kFriday},
        {kFriday + 100, IBar::kWeekly, kFriday - 4 * kSecondsPerDay},
        {kFriday + 2 * kSecondsPerDay - 1, IBar::kWeekly, kFriday - 4 * kSecondsPerDay}, // the Saturday
        {kFriday + 2 * kSecondsPerDay, IBar::kWeekly, kFriday + 3 * kSecondsPerDay},     // the Sunday
        {kFriday + 3 * kSecondsPerDay, IBar::kWeekly, kFriday + 3 * kSecondsPerDay},
        {kFriday + 100, IBar::kMonthly, kFriday - kSecondsPerDay},
        {kFriday - kSecondsPerDay - 1, IBar::kMonthly, kFriday - 30 * kSecondsPerDay}, // 29 February
        {kFriday + 100, IBar::EINTERVAL(5), kFriday + 100},
        {kFriday + 100, IBar::kTicks, kFriday + 100},
        {INT32_MAX, IBar::kWeekly, 2147385600},
    };
    for (const auto& c : kCases) EXPECT_EQ(NormalizeBarTime(c.time, c.interval), c.start) << c.time << " " << c.interval;
}

TEST(Bar, ReadsARecordOfTheTickFeed) {
    uint8_t record[CTolbrinBar::kRecordSize] = {};
    Put32le(record, 1000000000);
    Put32le(record + 4, 5);
    for (int i = 0; i < 4; ++i) PutDoubleLe(record + 16 + 8 * i, 10.5 + i);
    Put32le(record + 48, 3000000000u);
    CTolbrinBar view{std::span<const uint8_t, CTolbrinBar::kRecordSize>(record)};
    view.setComplete(true);
    const CGenericBar bar(view);
    EXPECT_EQ(bar.GetStartTime(), 1000000000);
    EXPECT_EQ(bar.GetEndTime(), 1000000300);
    EXPECT_EQ(bar.GetOpen(), 10.5);
    EXPECT_EQ(bar.GetHigh(), 11.5);
    EXPECT_EQ(bar.GetLow(), 12.5);
    EXPECT_EQ(bar.GetLast(), 13.5);
    EXPECT_EQ(bar.GetVolume(), 3000000000u);
    EXPECT_TRUE(bar.isComplete() && !bar.isAuthoritative() && bar.IsValid());
}

TEST(Bar, VolumesSaturate) {
    CGenericBar bar;
    const IBar& seen = bar;
    const std::pair<double, uint32_t> kCases[] = {{12345.9, 12345}, {5e9, UINT32_MAX}, {-1, 0}};
    for (const auto& [volume, got] : kCases) {
        bar.SetVolume(volume);
        EXPECT_EQ(seen.GetVolume(), got);
        EXPECT_EQ(seen.GetFullVolume(), volume);
        EXPECT_EQ(CGenericBar(seen).GetFullVolume(), volume);
    }
}

class BarOfQuote : public testing::Test {
protected:
    BarOfQuote() {
        quote.numbers = {{IQuote::FIELD_HAS_LAST, 1},       {IQuote::FIELD_CATEGORY, 'B'},
                         {IQuote::FIELD_LAST, 43.5},        {IQuote::FIELD_OPEN, 43},
                         {IQuote::FIELD_HIGH, 44},          {IQuote::FIELD_LOW, 42},
                         {IQuote::FIELD_TOTAL_VOLUME, 5e9}, {IQuote::FIELD_TRADING_DAY, 20120302}};
    }
    CGenericBar Make(IBar::EINTERVAL interval = IBar::kDaily, bool settlement = false) { return CGenericBar(quote, interval, settlement); }
    FakeQuote quote{"XYZ"};
};

TEST_F(BarOfQuote, TakesTheDay) {
    const CGenericBar bar = Make();
    ASSERT_TRUE(bar.IsValid());
    EXPECT_EQ(bar.GetStartTime(), kFriday);
    EXPECT_EQ(bar.GetOpen(), 43);
    EXPECT_EQ(bar.GetHigh(), 44);
    EXPECT_EQ(bar.GetLow(), 42);
    EXPECT_EQ(bar.GetLast(), 43.5);
    EXPECT_EQ(bar.GetFullVolume(), 5e9);
    EXPECT_FALSE(bar.isComplete() || bar.isAuthoritative() || bar.GetFlags());
    EXPECT_EQ(Make(IBar::kWeekly).GetStartTime(), kFriday - 4 * kSecondsPerDay);
}

TEST_F(BarOfQuote, CountsTradesWithoutSizes) {
    quote.numbers[IQuote::FIELD_TICK_VOLUME] = 700;
    EXPECT_EQ(Make().GetFullVolume(), 5e9);
    quote.numbers[IQuote::FIELD_TOTAL_VOLUME] = 0;
    EXPECT_EQ(Make().GetFullVolume(), 700);
    quote.numbers[IQuote::FIELD_TRADE_SIZE] = 5; // a new day, whose counts are still the old one's
    EXPECT_EQ(Make().GetFullVolume(), 0);
}

TEST_F(BarOfQuote, NeedsItsPrices) {
    for (int32_t field : {IQuote::FIELD_HAS_LAST, IQuote::FIELD_LAST, IQuote::FIELD_HIGH, IQuote::FIELD_TRADING_DAY}) {
        const FakeQuote whole = quote;
        quote.numbers.erase(field);
        const CGenericBar bar = Make();
        EXPECT_FALSE(bar.IsValid()) << field;
        EXPECT_EQ(bar.GetInterval(), 0);
        quote.numbers = whole.numbers;
    }
    for (int32_t field : {IQuote::FIELD_LAST, IQuote::FIELD_OPEN, IQuote::FIELD_HIGH, IQuote::FIELD_LOW}) quote.numbers[field] = 0;
    EXPECT_FALSE(Make().IsValid());
}

TEST_F(BarOfQuote, SettlesAndFollowsTheLastPriceWhereTheMarketsDo) {
    quote.numbers[IQuote::FIELD_STATUS] = 8;
    quote.numbers[IQuote::FIELD_SETTLEMENT] = 43.25;
    EXPECT_EQ(Make(IBar::kDaily, true).GetLast(), 43.25);
    EXPECT_EQ(Make(IBar::kDaily, false).GetLast(), 43.5);
    EXPECT_EQ(Make(IBar::kWeekly, true).GetLast(), 43.5);
    quote.numbers[IQuote::FIELD_SETTLEMENT] = 0;
    EXPECT_EQ(Make(IBar::kDaily, true).GetLast(), 43.5);

    quote.numbers[IQuote::FIELD_CATEGORY] = 'K';
    quote.numbers.erase(IQuote::FIELD_OPEN);
    const CGenericBar bar = Make();
    EXPECT_EQ(bar.GetHigh(), 43.5);
    EXPECT_EQ(bar.GetLow(), 43.5);
    EXPECT_EQ(bar.GetFlags(), CGenericBar::kFollowsLast);

    quote.numbers[IQuote::FIELD_CATEGORY] = 'B';
    EXPECT_FALSE(Make().IsValid());
    quote.texts[IQuote::FIELD_EXCHANGE] = "lse";
    EXPECT_EQ(Make().GetFlags(), CGenericBar::kFollowsLast);
}

} // namespace
