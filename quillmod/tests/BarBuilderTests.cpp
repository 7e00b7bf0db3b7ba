#include "quillmod/bars/BarBuilder.h"

#include "quillmod/manager/InternalManager.h"
#include "quillmod/tests/FakeQuote.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

using Quote = IQuote;
constexpr int32_t kMorning = 1331113200; // 7 March 2012, 9:40

class BarBuilder : public testing::Test, public IBarBuilder {
protected:
    BarBuilder() {
        quote.numbers = {{Quote::FIELD_TRADE_CHANGED, 1}, {Quote::FIELD_TRADE, 43.5},
                         {Quote::FIELD_TRADE_SIZE, 200},  {Quote::FIELD_LAST, 43.5},
                         {Quote::FIELD_BID, 43.25},       {Quote::FIELD_TOTAL_VOLUME, 9e9},
                         {Quote::FIELD_TICK_VOLUME, 77},  {Quote::FIELD_RECORD_TIME, kMorning + 130}};
    }
    void OnBarUpdate(CGenericBar* made) override { bar = *made; }
    // The bar that the update makes, if it makes one.
    std::optional<CGenericBar> Update(int interval = 5) {
        bar.reset();
        CAutoBarBuilder builder(&manager, "XYZ", IBar::EINTERVAL(interval), 1, 9, 30);
        builder.AddListener(this);
        builder.OnQuoteUpdate(&quote);
        return bar;
    }
    CInternalManager manager;
    FakeQuote quote{"XYZ"};
    std::optional<CGenericBar> bar;
};

TEST_F(BarBuilder, LaysMinutesFromTheSessionsStart) {
    const CGenericBar made = *Update();
    EXPECT_EQ(made.GetStartTime(), kMorning);
    EXPECT_EQ(made.GetEndTime(), kMorning + 300);
    EXPECT_EQ(made.GetOpen(), 43.5);
    EXPECT_EQ(made.GetVolume(), 200u);
    EXPECT_FALSE(made.isAuthoritative() || made.isComplete());
    quote.numbers[Quote::FIELD_RECORD_TIME] = kMorning - 8 * 3600; // 1:40, counted from 9:30 the day before
    EXPECT_EQ(Update(60)->GetStartTime(), kMorning - 8 * 3600 - 600);
}

TEST_F(BarBuilder, DaysCarryTheirTotal) {
    quote.numbers[Quote::FIELD_TRADING_DAY] = 20091231;
    EXPECT_EQ(Update(IBar::kDaily)->GetStartTime(), 1262217600);
    EXPECT_EQ(Update(IBar::kDaily)->GetFullVolume(), 9e9);
    EXPECT_EQ(Update(IBar::kWeekly)->GetVolume(), 200u);
    quote.numbers.erase(Quote::FIELD_TRADING_DAY);
    EXPECT_EQ(Update(IBar::kDaily)->GetStartTime(), kMorning / 86400 * 86400);
    quote.numbers.erase(Quote::FIELD_RECORD_TIME);
    EXPECT_FALSE(Update(IBar::kDaily));
}

TEST_F(BarBuilder, WeeksTakeInTheTradesOfAnOutage) {
    quote.numbers[Quote::FIELD_TRADING_DAY] = 20120307;
    CAutoBarBuilder builder(&manager, "XYZ", IBar::kWeekly, 1, 9, 30);
    builder.AddListener(this);
    const struct {
        double total, high, low;
        uint32_t wantedVolume;
        double wantedHigh, wantedLow;
    } kCases[] = {
        {1000, 50, 40, 200, 43.5, 43.5}, // what was before belongs to the history
        {1200, 50, 40, 200, 43.5, 43.5}, {9000, 51, 40, 7800, 51, 40}, {8500, 51, 40, 0, 43.5, 43.5}, // one was taken back
        {9100, 51, 40, 100, 43.5, 43.5},
    };
    for (const auto& c : kCases) {
        quote.numbers[Quote::FIELD_TOTAL_VOLUME] = c.total;
        quote.numbers[Quote::FIELD_HIGH] = c.high;
        quote.numbers[Quote::FIELD_LOW] = c.low;
        builder.OnQuoteUpdate(&quote);
        EXPECT_EQ(bar->GetVolume(), c.wantedVolume) << c.total;
        EXPECT_EQ(bar->GetHigh(), c.wantedHigh) << c.total;
        EXPECT_EQ(bar->GetLow(), c.wantedLow) << c.total;
    }
}

TEST_F(BarBuilder, PassesOverWhatIsNoTradeOfTheSeries) {
    const struct {
        int32_t field;
        double value;
        bool minutes, days;
    } kCases[] = {
        {Quote::FIELD_ENTITLED, 0, false, false},
        {Quote::FIELD_ENTITLED, 1, true, true},
        {Quote::FIELD_FORMT, 1, true, false},
        {Quote::FIELD_TRADE_CHANGED, 0, false, false},
    };
    for (const auto& c : kCases) {
        const auto before = quote.numbers;
        quote.numbers[c.field] = c.value;
        EXPECT_EQ(Update().has_value(), c.minutes) << c.field;
        EXPECT_EQ(Update(IBar::kDaily).has_value(), c.days) << c.field;
        quote.numbers = before;
    }
    FakeQuote other("xyz");
    other.numbers = quote.numbers;
    bar.reset();
    CAutoBarBuilder builder(&manager, "XYZ", IBar::EINTERVAL(5), 1, 0, 0);
    builder.AddListener(this);
    builder.OnQuoteUpdate(&other);
    EXPECT_FALSE(bar);
}

TEST_F(BarBuilder, QuoteOnlySymbolsLiveFromTheirBid) {
    quote.numbers[Quote::FIELD_TRADE_CHANGED] = 0;
    quote.numbers[Quote::FIELD_QUOTE_ONLY] = 1;
    EXPECT_EQ(Update()->GetLast(), 43.25);
    for (const auto field : {Quote::FIELD_TRADE, Quote::FIELD_LAST}) quote.numbers.erase(field);
    for (const int asTrade : {0, 1}) {
        quote.numbers[Quote::FIELD_TRADE_CHANGED] = asTrade;
        EXPECT_EQ(Update()->GetLast(), 43.25);
        EXPECT_EQ(Update(IBar::kDaily)->GetLow(), 43.25);
    }
    quote.numbers.erase(Quote::FIELD_BID);
    EXPECT_FALSE(Update());
}

TEST_F(BarBuilder, CountsTradesWhereSizesAreMissing) {
    const struct {
        double total, size;
        char category, subcategory;
        int setting;
        double wantedTotal, wantedSize;
    } kCases[] = {
        {1000, 200, 'B', 0, 0, 1000, 200}, {1000, 0, 'B', 0, 0, 1000, 1},  {0, 200, 'B', 0, 0, 0, 200},     {0, -1, 'A', 0, 0, 77, 1},
        {1000, -1, 'B', 0, 0, 1000, 0},    {1000, -1, 'B', 0, 1, 1000, 1}, {1000, 200, 'H', 'F', 0, 77, 1},
    };
    for (const auto& c : kCases) {
        quote.numbers[Quote::FIELD_TOTAL_VOLUME] = c.total;
        quote.numbers[Quote::FIELD_CATEGORY] = c.category;
        quote.numbers[Quote::FIELD_SUBCATEGORY] = c.subcategory;
        if (c.size < 0)
            quote.numbers.erase(Quote::FIELD_TRADE_SIZE);
        else
            quote.numbers[Quote::FIELD_TRADE_SIZE] = c.size;
        manager.SetIntSetting(kSettingCountSizelessTrades, c.setting);
        const QuoteSample sample(&manager, &quote);
        EXPECT_EQ(sample.totalVolume, c.wantedTotal) << c.total << " " << c.size << " " << c.category;
        EXPECT_EQ(sample.tradeSize, c.wantedSize) << c.total << " " << c.size << " " << c.category;
    }
}

} // namespace
