// The summary of a quote: how trades and quotes move it, how it rolls into the next day and how it travels.
#include "client/operators/quotes/ESummary.h"
#include "client/operators/quotes/SnapshotFields.h"

#include <gmock/gmock.h>

#include <map>

namespace {

using Values = std::map<int, int>;

ETrade Trade(int flags, int price, uint32_t size, uint8_t indicator = 0) {
    ETrade trade;
    trade.SetETime(3234316500u);
    trade.yPriceType = 12;
    trade.wFlags = uint16_t(flags);
    trade.dwIndcs_Container = indicator;
    trade.dwCoExg = 5;
    trade.lPrice = price;
    trade.dwSize = size;
    return trade;
}
Values Read(const ESummary& summary, std::initializer_list<int> indexes) { // without what isn't there
    Values values;
    for (const int index : indexes)
        if (int32_t value; summary.GetField(uint8_t(index), &value)) values[index] = value;
    return values;
}
ESummary Day(uint32_t date = 74861) { // a stock at 10.00 with counters
    ESummary summary;
    SummaryChanges changed;
    summary.SetPriceType(12);
    summary.StartNewDay(date, changed);
    summary.SetValue(Sum::Last, 1000);
    summary.SetValue(Sum::Volume, 500);
    summary.SetValue(Sum::AverageVolume, 9000);
    return summary;
}

} // namespace

TEST(ESummary, RecordsMoveOnlyWhatTheySay) {
    constexpr int kTrade = kTradeLast | kTradeVolume;
    const struct {
        const char* name;
        ETrade record;
        Values expected; // of those that changed
    } cases[] = {
        {"an up tick at the ask",
         Trade(kTrade | kTradeAtAsk | kTradeHigh, 1010, 100),
         {{Sum::High, 1010},
          {Sum::Last, 1010},
          {Sum::Volume, 600},
          {Sum::TradeSize, 100},
          {Sum::TradeExchange, 5},
          {Sum::Trade2, 1000},
          {Sum::Ticks, 1},
          {Sum::DayValue, 10},
          {Sum::VolumeAtAsk, 100},
          {Sum::TicksAtAsk, 1},
          {Sum::ValueAtAsk, 10},
          {Sum::UpVolume, 100},
          {Sum::UpTicks, 1},
          {Sum::UpValue, 10}}},
        {"a block at the same price",
         Trade(kTrade, 1000, 10000),
         {{Sum::Volume, 10500},
          {Sum::TradeSize, 10000},
          {Sum::TradeExchange, 5},
          {Sum::Trade2, 1000},
          {Sum::Ticks, 1},
          {Sum::DayValue, 1000},
          {Sum::BlockVolume, 10000},
          {Sum::BlockTrades, 1},
          {Sum::BlockValue, 1000}}},
        {"one that is taken back",
         Trade(kTradeVolume | kTradeTakenBack, 990, 100),
         {{Sum::Volume, 400}, {Sum::Ticks, -1}, {Sum::DayValue, -9}}},
        {"one that only sets the last price",
         Trade(kTrade | kTradeNoTrace, 990, 100),
         {{Sum::Last, 990}, {Sum::Volume, 600}, {Sum::DayValue, 9}}},
        {"extended hours",
         Trade(kTradeVolume | kTradeExtended | kTradeHigh, 1200, 100),
         {{Sum::Volume, 600}, {Sum::Ticks, 1}, {Sum::DayValue, 12}}},
        {"a best bid in another price type",
         [] {
             ETrade quote = Trade(kTradeBid | kTradeBest, 99900, 7);
             quote.yPriceType = 14;
             return quote;
         }(),
         {{Sum::Last, 100000},
          {Sum::Bid, 99900},
          {Sum::BidSize, 7},
          {Sum::BidExchange, 5},
          {Sum::BestBid, 99900},
          {Sum::BestBidSize, 7},
          {Sum::BestBidExchange, 5}}},
        {"neither trade nor quote", Trade(kTradeKind | kTradeVolume, 1, 1), {}},
    };
    for (const auto& row : cases) {
        ESummary summary = Day();
        const ESummary before = summary;
        SummaryChanges marked;
        summary.Update(row.record, marked);
        Values changed;
        for (int i = 0; i < 256; ++i) {
            int32_t old = 0, now = 0;
            const bool had = before.GetField(uint8_t(i), &old), has = summary.GetField(uint8_t(i), &now);
            if (i != Sum::TradeTime && (had != has || old != now)) changed[i] = now;
            const bool silent = had == has && old == now && i != Sum::DayValue;
            EXPECT_FALSE(silent && marked[size_t(i)]) << row.name << " marks " << i;
        }
        EXPECT_EQ(changed, row.expected) << row.name;
    }
}

TEST(ESummary, ANewDayBeginsWithYesterdaysClose) {
    ESummary summary = Day();
    SummaryChanges changed;
    summary.Update(Trade(kTradeLast | kTradeVolume | kTradeOpen, 1010, 20000), changed);
    summary.SetValue(Sum::LastYear, 700);
    summary.StartNewDay(74862, changed);
    EXPECT_EQ(Read(summary, {Sum::Open, Sum::Last, Sum::PreviousClose, Sum::Volume, Sum::AverageVolume, Sum::BlockVolume, Sum::LastYear}),
              (Values{{Sum::Last, 1010}, {Sum::PreviousClose, 1010}, {Sum::Volume, 0}, {Sum::AverageVolume, 9000}, {Sum::BlockVolume, 0}}));
    EXPECT_TRUE(summary.HasField(Sum::TradeTime));

    // A newer summary of another day rolls first, so counters don't go on.
    summary.SetValue(Sum::Open, 5);
    summary.Merge(Day(74863), changed);
    EXPECT_EQ(Read(summary, {Sum::Open, Sum::Last, Sum::PreviousClose}), (Values{{Sum::Last, 1000}, {Sum::PreviousClose, 1010}}));
}

TEST(ESummary, ThePriceOfAnIndexHasNoSize) {
    ESummary summary;
    SummaryChanges changed;
    summary.Update(Trade(kTradeLast, 1010, 0), changed);
    EXPECT_TRUE(summary.HasField(Sum::Last));
    EXPECT_FALSE(summary.HasField(Sum::TradeSize));
}

TEST(ESummary, TravelsInPartsAndRefusesDamage) {
    ESummary summary = Day();
    summary.SetValue(Sum::LastYear, -700);
    ByteWriter out;
    summary.Save(out, 0b1011);
    const std::vector<uint8_t> bytes = out.Release();

    ESummary copy;
    ByteReader in{std::span<const uint8_t>(bytes)};
    ASSERT_TRUE(copy.Load(in));
    EXPECT_EQ(in.Left(), 0u);
    EXPECT_EQ(copy.GetChunkMap(), 0b1011);
    EXPECT_EQ(copy.GetDate(), 74861u);
    EXPECT_EQ(Read(copy, {Sum::Last, Sum::Volume, Sum::AverageVolume, Sum::LastYear, Sum::High}),
              (Values{{Sum::Last, 1000}, {Sum::Volume, 500}, {Sum::AverageVolume, 9000}, {Sum::LastYear, -700}}));
    for (size_t length = 0; length < bytes.size(); ++length) {
        ByteReader cut(bytes.data(), length);
        EXPECT_FALSE(copy.Load(cut)) << length;
    }
}
