#include "client/operators/quotes/ComputedFields.h"

#include "ECommon/EPrice.h"
#include "client/include/Categories.h"

#include <algorithm>
#include <array>

namespace {

using Value = ComputedField::Value;
constexpr int64_t kPercent = 10000; // hundredths of a percent

// The number at a place; with a second argument that one where there is none.
Value Get(const QuoteState& quote, uint8_t index) {
    int32_t value;
    return quote.summary.GetField(index, &value) ? Value(value) : std::nullopt;
}
int64_t Get(const QuoteState& quote, uint8_t index, int64_t otherwise) { return Get(quote, index).value_or(otherwise); }

// The result of a function of several numbers, when all of them are there.
template <class F, class... Index> Value With(const QuoteState& quote, F f, Index... index) {
    int32_t values[sizeof...(index)], *next = values;
    if (!(quote.summary.GetField(uint8_t(index), next++) && ...)) return std::nullopt;
    return std::apply(f, std::to_array(values));
}
Value Share(int64_t part, int64_t whole, int64_t unit = kPercent) { return whole ? Value(part * unit / whole) : std::nullopt; }
Value ShareOfPrice(int64_t part, int64_t price) { return Share(part, std::abs(price)); } // a spread's price may lie below zero

double Price(const QuoteState& quote) {
    const int64_t price = Get(quote, Sum::Last, Get(quote, Sum::PreviousClose, 0));
    return PriceToDouble(int32_t(price), quote.summary.GetPriceType());
}
Value Rounded(double value) { return int64_t(std::clamp(value + 0.5, double(INT32_MIN), double(INT32_MAX))); }

// Values are limited to signed 32 bits, and the oldest of sixteen ticks takes the sign bit.
Value TickHistory(const QuoteState& quote) { return quote.tickHistory ? Value(int32_t(quote.tickHistory)) : std::nullopt; }

// A fund has one value a day, and no open.
bool HasOpened(const QuoteState& quote) {
    const Value category = Get(quote, Sum::Category);
    return quote.summary.HasField(Sum::Open) || (category && IsFund(uint32_t(*category)));
}

// Changes since a reference price; some are told only once the day has opened.
template <uint8_t reference, bool opened = false> Value Net(const QuoteState& quote) {
    if (opened && !HasOpened(quote)) return std::nullopt;
    return With(
        quote, [](int64_t last, int64_t before) { return Value(last - before); }, Sum::Last, reference);
}
template <uint8_t reference, bool opened = false> Value NetPercent(const QuoteState& quote) {
    const Value net = Net<reference, opened>(quote);
    return net ? ShareOfPrice(*net, Get(quote, reference, 0)) : std::nullopt;
}

// The mean of the day's prices; what is missing counts as the last one.
template <uint8_t... index> Value Average(const QuoteState& quote) {
    const Value last = Get(quote, Sum::Last);
    return last ? Value((Get(quote, index, *last) + ...) / int64_t(sizeof...(index))) : std::nullopt;
}

template <uint8_t a, uint8_t b> Value Difference(const QuoteState& quote) {
    return With(
        quote, [](int64_t x, int64_t y) { return Value(x - y); }, a, b);
}
template <uint8_t a, uint8_t b, int64_t unit> Value Ratio(const QuoteState& quote) {
    return With(
        quote, [](int64_t x, int64_t y) { return Share(x, y, unit); }, a, b);
}

Value Range(const QuoteState& quote) { return Difference<Sum::High, Sum::Low>(quote); }
Value TrueRange(const QuoteState& quote) {
    return With(
        quote, [](int64_t high, int64_t low, int64_t before) { return Value(std::abs(std::max(before, high) - std::min(low, before))); },
        Sum::High, Sum::Low, Sum::PreviousClose);
}
template <Value (*part)(const QuoteState&), uint8_t whole> Value PercentOf(const QuoteState& quote) {
    const Value value = part(quote);
    return value ? ShareOfPrice(*value, Get(quote, whole, 0)) : std::nullopt;
}

// Where the last price stands between two others; 0 is the lower one.
Value InRange(const QuoteState& quote, uint8_t high, uint8_t low) {
    return With(
        quote, [](int64_t last, int64_t top, int64_t bottom) { return top == 0 ? std::nullopt : Share(last - bottom, top - bottom); },
        Sum::Last, high, low);
}
Value InDayRange(const QuoteState& quote) {
    const Value place = InRange(quote, Sum::High, Sum::Low);
    return place && *place >= 0 && *place <= kPercent ? place : std::nullopt;
}

Value Gap(const QuoteState& quote) {
    return With(
        quote, [](int64_t open, int64_t before) { return before ? Value(open - before) : std::nullopt; }, Sum::Open, Sum::PreviousClose);
}
// How much of the gap no price of the day has closed yet.
Value UnfilledGap(const QuoteState& quote) {
    return With(
        quote,
        [](int64_t open, int64_t before, int64_t high, int64_t low) {
            if (open == before) return Value(0);
            return open > before ? Share(std::max(before, low) - before, open - before)
                                 : Share(before - std::min(before, high), before - open);
        },
        Sum::Open, Sum::PreviousClose, Sum::High, Sum::Low);
}

Value AverageTradeSize(const QuoteState& quote) {
    return With(
        quote, [](int64_t volume, int64_t ticks) { return Value(ticks ? (2 * volume + ticks) / (2 * ticks) : 0); }, Sum::Volume,
        Sum::Ticks);
}
Value UnusualVolume(const QuoteState& quote) {
    return With(
        quote, [](int64_t volume, int64_t usual) { return usual ? Rounded(double(volume) / double(usual) * 100) : Value(0); }, Sum::Volume,
        Sum::AverageVolume);
}
Value SidesOfVolume(const QuoteState& quote) {
    return quote.countsSides ? Ratio<Sum::VolumeAtAsk, Sum::VolumeAtBid, 100>(quote) : std::nullopt;
}
Value TickIndex(const QuoteState& quote) {
    return With(
        quote,
        [](int64_t bid, int64_t ask, int64_t bidTicks, int64_t askTicks) {
            if (bid <= 0 || ask <= 0 || bidTicks <= 0 || askTicks <= 0) return Value();
            return Value(int64_t(double(askTicks) * double(bid) / (double(bidTicks) * double(ask)) * 100));
        },
        Sum::VolumeAtBid, Sum::VolumeAtAsk, Sum::TicksAtBid, Sum::TicksAtAsk);
}
Value MoneyFlow(const QuoteState& quote) {
    const int64_t ask = Get(quote, Sum::ValueAtAsk, 0) / 10,
                  bid = Get(quote, Sum::ValueAtBid, 0) / (quote.summary.HasWholeUnits() ? 1 : 10);
    return ask || bid ? Value(ask - bid) : std::nullopt;
}

// The part of the float that changes hands on an average day.
double FloatRate(const QuoteState& quote) {
    const double shares = PriceToDouble(int32_t(Get(quote, Sum::Float, 0)), kPriceDecimal3) * 1e6;
    return shares != 0 ? double(Get(quote, Sum::AverageVolume, 0)) / shares : 0;
}

constexpr uint8_t x = kNoIndex;
constexpr ComputedField kFields[] = {
    // id, inputs, formula
    {Snap::TickHistory, {x, x, x, x, x}, TickHistory},
    {Snap::Net, {Sum::Last, Sum::PreviousClose, Sum::Open, Sum::Category, x}, Net<Sum::PreviousClose, true>},
    {Snap::NetPercent, {Sum::Last, Sum::PreviousClose, Sum::Open, Sum::Category, x}, NetPercent<Sum::PreviousClose, true>},
    {Snap::InRange, {Sum::Last, Sum::High, Sum::Low, x, x}, InDayRange},
    {Snap::TickMagnitude, {x, x, x, x, x}, [](const QuoteState& q) { return q.tickHistory ? Value(q.tickMagnitude) : std::nullopt; }},
    {Snap::InYearRange,
     {Sum::Last, Sum::YearHigh, Sum::YearLow, x, x},
     [](const QuoteState& q) { return InRange(q, Sum::YearHigh, Sum::YearLow); }},
    {Snap::TickIndex, {Sum::VolumeAtBid, Sum::VolumeAtAsk, Sum::TicksAtBid, Sum::TicksAtAsk, x}, TickIndex},
    {Snap::MoneyFlow, {Sum::ValueAtAsk, Sum::ValueAtBid, x, x, x}, MoneyFlow},
    {Snap::Spread, {Sum::BestAsk, Sum::BestBid, x, x, x}, Difference<Sum::BestAsk, Sum::BestBid>},
    {Snap::MarketCapitalization,
     {Sum::Last, Sum::PreviousClose, Sum::SharesOut, x, x},
     [](const QuoteState& q) {
         const Value shares = Get(q, Sum::SharesOut);
         return shares ? Rounded(double(*shares) / 100 * Price(q)) : std::nullopt;
     }},
    {Snap::PriceEarnings,
     {Sum::Last, Sum::PreviousClose, Sum::EarningsPerShare, x, x},
     [](const QuoteState& q) {
         const int64_t earnings = Get(q, Sum::EarningsPerShare, 0);
         return earnings ? Rounded(Price(q) * 10000 / double(earnings)) : std::nullopt;
     }},
    {Snap::DividendYield,
     {Sum::Last, Sum::PreviousClose, Sum::Dividend, x, x},
     [](const QuoteState& q) {
         const Value dividend = Get(q, Sum::Dividend);
         return dividend && Price(q) != 0 ? Rounded(double(*dividend) * 100 / Price(q)) : std::nullopt;
     }},
    {Snap::YearNet, {Sum::Last, Sum::LastYear, x, x, x}, Net<Sum::LastYear>},
    {Snap::YearNetPercent, {Sum::Last, Sum::LastYear, x, x, x}, NetPercent<Sum::LastYear>},
    {Snap::TwentyDayNet, {Sum::Last, Sum::TwentyDaysAgo, x, x, x}, Net<Sum::TwentyDaysAgo>},
    {Snap::TwentyDayNetPercent, {Sum::Last, Sum::TwentyDaysAgo, x, x, x}, NetPercent<Sum::TwentyDaysAgo>},
    {Snap::FiveDayNet, {Sum::Last, Sum::FiveDaysAgo, x, x, x}, Net<Sum::FiveDaysAgo>},
    {Snap::FiveDayNetPercent, {Sum::Last, Sum::FiveDaysAgo, x, x, x}, NetPercent<Sum::FiveDaysAgo>},
    {Snap::BestBidTick, {Sum::BestBid, x, x, x, x}, [](const QuoteState& q) { return Value(q.bidTick); }},
    {Snap::AverageTradeSize, {Sum::Volume, Sum::Ticks, x, x, x}, AverageTradeSize},
    {Snap::AverageHL, {Sum::High, Sum::Low, Sum::Last, x, x}, Average<Sum::High, Sum::Low>},
    {Snap::AverageHLC, {Sum::High, Sum::Low, Sum::Last, x, x}, Average<Sum::High, Sum::Low, Sum::Last>},
    {Snap::AverageOHLC, {Sum::Open, Sum::High, Sum::Low, Sum::Last, x}, Average<Sum::Open, Sum::High, Sum::Low, Sum::Last>},
    {Snap::UnusualVolume, {Sum::Volume, Sum::AverageVolume, x, x, x}, UnusualVolume},
    {Snap::BestAskTick, {Sum::BestAsk, x, x, x, x}, [](const QuoteState& q) { return Value(q.askTick); }},
    {Snap::AskToBidVolume, {Sum::VolumeAtAsk, Sum::VolumeAtBid, x, x, x}, SidesOfVolume},
    {Snap::AverageOC, {Sum::Open, Sum::Last, x, x, x}, Average<Sum::Open, Sum::Last>},
    {Snap::NetSinceOpen, {Sum::Last, Sum::Open, x, x, x}, Net<Sum::Open>},
    {Snap::NetSinceOpenPercent, {Sum::Last, Sum::Open, x, x, x}, NetPercent<Sum::Open>},
    {Snap::FloatDays,
     {Sum::Float, Sum::AverageVolume, x, x, x},
     [](const QuoteState& q) { return FloatRate(q) != 0 ? Value(int64_t(std::min(100 / FloatRate(q), double(INT32_MAX)))) : Value(0); }},
    {Snap::FloatRate, {Sum::Float, Sum::AverageVolume, x, x, x}, [](const QuoteState& q) { return Value(int64_t(FloatRate(q) * 10000)); }},
    {Snap::BidTime,
     {Sum::BestBid, x, x, x, x},
     [](const QuoteState& q) { return q.bid ? Value(int32_t(q.bid.time.GetValue())) : std::nullopt; }},
    {Snap::AskTime,
     {Sum::BestAsk, x, x, x, x},
     [](const QuoteState& q) { return q.ask ? Value(int32_t(q.ask.time.GetValue())) : std::nullopt; }},
    {Snap::Range, {Sum::High, Sum::Low, x, x, x}, Range},
    {Snap::RangePercent, {Sum::High, Sum::Low, Sum::Open, x, x}, PercentOf<Range, Sum::Open>},
    {Snap::TrueRange, {Sum::High, Sum::Low, Sum::PreviousClose, x, x}, TrueRange},
    {Snap::TrueRangePercent, {Sum::High, Sum::Low, Sum::PreviousClose, x, x}, PercentOf<TrueRange, Sum::PreviousClose>},
    {Snap::UpMinusDownVolume, {Sum::UpVolume, Sum::DownVolume, x, x, x}, Difference<Sum::UpVolume, Sum::DownVolume>},
    {Snap::UpToDownVolume, {Sum::UpVolume, Sum::DownVolume, x, x, x}, Ratio<Sum::UpVolume, Sum::DownVolume, 100>},
    {Snap::ShortInterestToFloat, {Sum::ShortInterest, Sum::Float, x, x, x}, Ratio<Sum::ShortInterest, Sum::Float, kPercent>},
    {Snap::Gap, {Sum::Open, Sum::PreviousClose, x, x, x}, Gap},
    {Snap::GapPercent, {Sum::Open, Sum::PreviousClose, x, x, x}, PercentOf<Gap, Sum::PreviousClose>},
    {Snap::UnfilledGap, {Sum::Open, Sum::PreviousClose, Sum::High, Sum::Low, x}, UnfilledGap},
};
static_assert(std::ranges::is_sorted(kFields, {}, &ComputedField::id)); // they are found by halving

constexpr auto kFieldOfId = [] {
    std::array<const ComputedField*, 256> fields{};
    for (const ComputedField& field : kFields) fields[field.id] = &field;
    return fields;
}();

} // namespace

const ComputedField* FindComputedField(int16_t id) { return id >= 0 && id < 256 ? kFieldOfId[size_t(id)] : nullptr; }

const FieldSet& ComputedFieldsOfIndex(uint8_t index) {
    static const auto table = [] {
        std::array<FieldSet, 256> fields;
        for (const ComputedField& field : kFields)
            for (const uint8_t input : field.inputs)
                if (input != kNoIndex) fields[input].set(field.id);
        for (const uint8_t size : {Sum::BestBidSize, Sum::BestAskSize}) fields[size].set(Snap::Sizes);
        return fields;
    }();
    return table[index];
}
