#include "client/operators/quotes/SnapshotFields.h"

#include "ECommon/EPrice.h"

#include <algorithm>
#include <array>

namespace {

using Q = IQuote;
using enum QuoteValue;

constexpr SnapshotField kFields[] = {
    // id, place in the summary, price type, part, data-manager field, conversion
    {Snap::Open, Sum::Open, kOwnPriceType, kPricePart, Q::FIELD_OPEN, Number},
    {Snap::High, Sum::High, kOwnPriceType, kPricePart, Q::FIELD_HIGH, Number},
    {Snap::Low, Sum::Low, kOwnPriceType, kPricePart, Q::FIELD_LOW, Number},
    {Snap::Last, Sum::Last, kOwnPriceType, kPricePart, Q::FIELD_LAST, Number},
    {Snap::PreviousClose, Sum::PreviousClose, kOwnPriceType, kPricePart, Q::FIELD_PREVIOUS_CLOSE, Number},
    {Snap::Bid, Sum::Bid, kOwnPriceType, kPricePart, Q::FIELD_BID, Number},
    {Snap::Ask, Sum::Ask, kOwnPriceType, kPricePart, Q::FIELD_ASK, Number},
    {Snap::BestBid, Sum::BestBid, kOwnPriceType, kPricePart, Q::FIELD_BID, Number},
    {Snap::BestAsk, Sum::BestAsk, kOwnPriceType, kPricePart, Q::FIELD_ASK, Number},
    {Snap::Volume, Sum::Volume, kPriceCommas, kPricePart, Q::FIELD_TOTAL_VOLUME, Number},
    {Snap::OpenInterest, Sum::OpenInterest, kPriceCommas, kPricePart, Q::FIELD_OPEN_INTEREST, Number},
    {Snap::TradeSize, Sum::TradeSize, kPriceWhole, kPricePart, Q::FIELD_LAST_SIZE, Number},
    {Snap::BidSize, Sum::BidSize, kPriceWhole, kPricePart, Q::FIELD_BID_SIZE, Number},
    {Snap::AskSize, Sum::AskSize, kPriceWhole, kPricePart, Q::FIELD_ASK_SIZE, Number},
    {Snap::BestBidSize, Sum::BestBidSize, kPriceWhole, kPricePart, Q::FIELD_BID_SIZE, Number},
    {Snap::BestAskSize, Sum::BestAskSize, kPriceWhole, kPricePart, Q::FIELD_ASK_SIZE, Number},
    {Snap::TradeExchange, Sum::TradeExchange, kPriceAscii, kPricePart, Q::FIELD_TRADE_EXCHANGE, Exchange},
    {Snap::BidExchange, Sum::BidExchange, kPriceAscii, kPricePart, Q::FIELD_BID_EXCHANGE, Exchange},
    {Snap::AskExchange, Sum::AskExchange, kPriceAscii, kPricePart, Q::FIELD_ASK_EXCHANGE, Exchange},
    {Snap::BestBidExchange, Sum::BestBidExchange, kPriceAscii, kPricePart, Q::FIELD_BID_EXCHANGE, Exchange},
    {Snap::BestAskExchange, Sum::BestAskExchange, kPriceAscii, kPricePart, Q::FIELD_ASK_EXCHANGE, Exchange},
    {Snap::Trade2, Sum::Trade2, kOwnPriceType, kPricePart},
    {Snap::Trade3, Sum::Trade3, kOwnPriceType, kPricePart},
    {Snap::Trade4, Sum::Trade4, kOwnPriceType, kPricePart},
    {Snap::Trade5, Sum::Trade5, kOwnPriceType, kPricePart},
    {Snap::Settlement, Sum::Settlement, kOwnPriceType, kPricePart, Q::FIELD_SETTLEMENT, Number},
    {Snap::TradeTime, Sum::TradeTime, kPriceWhole, kPricePart, Q::FIELD_TRADE_TIME, Time},
    {Snap::Ticks, Sum::Ticks, kPriceCommas, kPricePart, Q::FIELD_TICK_VOLUME, Number},
    {Snap::YearHigh, Sum::YearHigh, kOwnPriceType, kPricePart, Q::FIELD_YEAR_HIGH, Number},
    {Snap::YearLow, Sum::YearLow, kOwnPriceType, kPricePart, Q::FIELD_YEAR_LOW, Number},
    {Snap::Carried(30), Sum::Carried(32), kOwnPriceType, kTurnoverPart},
    {Snap::AverageVolume, Sum::AverageVolume, kPriceCommas, kTurnoverPart, Q::FIELD_AVERAGE_VOLUME, Number},
    {Snap::Title, kNoIndex, kPriceWhole, 0, Q::FIELD_DESCRIPTION, None},
    {Snap::Symbol, kNoIndex, kPriceWhole, 0, Q::FIELD_SYMBOL, None},
    {Snap::TickHistory, kNoIndex, kPriceWhole, kPricePart, Q::FIELD_TICK, None},
    {Snap::TickMagnitude, kNoIndex, kPriceWhole, kPricePart},
    {Snap::Net, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::NetPercent, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::InRange, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::InYearRange, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::BlockVolume, Sum::BlockVolume, kPriceCommas, kTurnoverPart},
    {Snap::BlockTrades, Sum::BlockTrades, kPriceCommas, kTurnoverPart},
    {Snap::VolumeAtAsk, Sum::VolumeAtAsk, kPriceCommas, kTurnoverPart},
    {Snap::TicksAtAsk, Sum::TicksAtAsk, kPriceCommas, kTurnoverPart},
    {Snap::VolumeAtBid, Sum::VolumeAtBid, kPriceCommas, kTurnoverPart},
    {Snap::TicksAtBid, Sum::TicksAtBid, kPriceCommas, kTurnoverPart},
    {Snap::DayValue, Sum::DayValue, kPriceCommas, kTurnoverPart},
    {Snap::ValueAtAsk, Sum::ValueAtAsk, kPriceCommas, kTurnoverPart},
    {Snap::ValueAtBid, Sum::ValueAtBid, kPriceCommas, kTurnoverPart},
    {Snap::MoneyFlow, kNoIndex, kPriceCommas, kTurnoverPart},
    {Snap::Vwap, Sum::Vwap, kOwnPriceType, kPricePart, Q::FIELD_VWAP, Average},
    {Snap::TickIndex, kNoIndex, kPriceDecimal2, kTurnoverPart},
    {Snap::UpVolume, Sum::UpVolume, kPriceCommas, kTurnoverPart},
    {Snap::UpTicks, Sum::UpTicks, kPriceCommas, kTurnoverPart},
    {Snap::UpValue, Sum::UpValue, kPriceCommas, kTurnoverPart},
    {Snap::DownVolume, Sum::DownVolume, kPriceCommas, kTurnoverPart},
    {Snap::DownTicks, Sum::DownTicks, kPriceCommas, kTurnoverPart},
    {Snap::DownValue, Sum::DownValue, kPriceCommas, kTurnoverPart},
    {Snap::Sizes, kNoIndex, kPriceWhole, kPricePart},
    {Snap::Spread, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::FinancialsDate, Sum::FinancialsDate, kPriceDate, kCompanyPart, Q::FIELD_FINANCIALS_DATE, Day},
    {Snap::Beta, Sum::Beta, kPriceDecimal3, kCompanyPart, Q::FIELD_BETA, Number},
    {Snap::SharesOut, Sum::SharesOut, kPriceDecimal3, kCompanyPart, Q::FIELD_SHARES, Shares},
    {Snap::Float, Sum::Float, kPriceDecimal3, kCompanyPart, Q::FIELD_SHARES, Shares},
    {Snap::Dividend, Sum::Dividend, kPriceDecimal2, kCompanyPart, Q::FIELD_ANNUAL_DIVIDEND, Number},
    {Snap::InsiderPercent, Sum::InsiderPercent, kPriceDecimal3, kCompanyPart},
    {Snap::InstitutionalPercent, Sum::InstitutionalPercent, kPriceDecimal3, kCompanyPart},
    {Snap::ShortInterest, Sum::ShortInterest, kPriceDecimal3, kCompanyPart},
    {Snap::PreviousShortInterest, Sum::PreviousShortInterest, kPriceDecimal3, kCompanyPart},
    {Snap::ShortInterestRatio, Sum::ShortInterestRatio, kPriceDecimal3, kCompanyPart},
    {Snap::CashFlowPerShare, Sum::CashFlowPerShare, kPriceDecimal3, kCompanyPart, Q::FIELD_CASH_FLOW_PER_SHARE, Number},
    {Snap::Carried(75), Sum::Carried(75), kPriceDecimal3, kCompanyPart},
    {Snap::ReturnOnEquity, Sum::ReturnOnEquity, kPriceDecimal3, kCompanyPart, Q::FIELD_RETURN_ON_EQUITY, Number},
    {Snap::ReturnOnAssets, Sum::ReturnOnAssets, kPriceDecimal3, kCompanyPart, Q::FIELD_RETURN_ON_ASSETS, Number},
    {Snap::Carried(78), Sum::Carried(78), kPriceDecimal3, kCompanyPart},
    {Snap::Carried(79), Sum::Carried(79), kPriceDecimal3, kCompanyPart},
    {Snap::Carried(80), Sum::Carried(80), kPriceDecimal3, kCompanyPart},
    {Snap::IndustryCode, Sum::IndustryCode, kPriceWhole, kCompanyPart},
    {Snap::Industry, Sum::IndustryCode, kPriceWhole, kCompanyPart},
    {Snap::Sector, Sum::IndustryCode, kPriceWhole, kCompanyPart},
    {Snap::Carried(84), Sum::Carried(82), kPriceDecimal3, kCompanyPart},
    {Snap::AssetTurnover, Sum::AssetTurnover, kPriceDecimal3, kCompanyPart},
    {Snap::Carried(86), Sum::Carried(84), kPriceDecimal3, kCompanyPart},
    {Snap::Carried(87), Sum::Carried(85), kPriceCommas, kCompanyPart},
    {Snap::EarningsPerShare, Sum::EarningsPerShare, kPriceDecimal3, kCompanyPart, Q::FIELD_EARNINGS_PER_SHARE, Number},
    {Snap::RevenueGrowth, Sum::RevenueGrowth, kPriceDecimal3, kCompanyPart, Q::FIELD_REVENUE_GROWTH, Number},
    {Snap::EarningsGrowth, Sum::EarningsGrowth, kPriceDecimal3, kCompanyPart, Q::FIELD_EARNINGS_GROWTH, Number},
    {Snap::DebtToEquity, Sum::DebtToEquity, kPriceDecimal3, kCompanyPart, Q::FIELD_NONE, Number},
    {Snap::LongDebtToEquity, Sum::LongDebtToEquity, kPriceDecimal3, kCompanyPart, Q::FIELD_LONG_DEBT_TO_EQUITY, Number},
    {Snap::CurrentRatio, Sum::CurrentRatio, kPriceDecimal3, kCompanyPart, Q::FIELD_CURRENT_RATIO, Number},
    {Snap::Carried(94), Sum::Carried(92), kPriceDecimal3, kCompanyPart},
    {Snap::InsiderPurchased, Sum::InsiderPurchased, kPriceDecimal3, kCompanyPart},
    {Snap::InsiderSold, Sum::InsiderSold, kPriceDecimal3, kCompanyPart},
    {Snap::BookValuePerShare, Sum::BookValuePerShare, kPriceDecimal3, kCompanyPart, Q::FIELD_PRICE_TO_BOOK, Number},
    {Snap::MarketCapitalization, kNoIndex, kPriceDecimal1, kCompanyPart, Q::FIELD_MARKET_CAPITALIZATION, Number},
    {Snap::PriceEarnings, kNoIndex, kPriceDecimal1, kCompanyPart, Q::FIELD_PRICE_EARNINGS, Number},
    {Snap::DividendYield, kNoIndex, kPriceDecimal2, kCompanyPart, Q::FIELD_DIVIDEND_YIELD, Number},
    {Snap::AnnualDividend, kNoIndex, kPriceDecimal2, kCompanyPart, Q::FIELD_ANNUAL_DIVIDEND, Number},
    {Snap::Carried(110), Sum::Carried(96), kPriceWhole, kStatePart},
    {Snap::Carried(111), Sum::Carried(97), kPriceWhole, kStatePart},
    {Snap::Carried(112), Sum::Carried(98), kPriceDecimal2, kStatePart},
    {Snap::Carried(113), Sum::Carried(99), kPriceWhole, kStatePart},
    {Snap::Carried(114), Sum::Carried(100), kPriceWhole, kStatePart},
    {Snap::Carried(115), Sum::Carried(101), kPriceDecimal2, kStatePart},
    {Snap::LastYear, Sum::LastYear, kOwnPriceType, kStatePart},
    {Snap::FiveDaysAgo, Sum::FiveDaysAgo, kOwnPriceType, kStatePart},
    {Snap::TwentyDaysAgo, Sum::TwentyDaysAgo, kOwnPriceType, kStatePart},
    {Snap::OpenTime, Sum::OpenTime, kPriceWhole, kStatePart, Q::FIELD_OPEN_TIME, Time},
    {Snap::CloseTime, Sum::CloseTime, kPriceWhole, kStatePart, Q::FIELD_CLOSE_TIME, Time},
    {Snap::ClearDown, Sum::ClearDown, kPriceWhole, kStatePart},
    {Snap::TradingDay, Sum::TradingDay, kPriceWhole, kStatePart},
    {Snap::NoticeCount, Sum::NoticeCount, kPriceWhole, kStatePart},
    {Snap::MarketStatus, Sum::MarketStatus, kPriceWhole, kStatePart, Q::FIELD_MARKET_STATUS, Integer},
    {Snap::Status, Sum::Status, kPriceWhole, kStatePart, Q::FIELD_STATUS, Integer},
    {Snap::InPreMarket, Sum::InPreMarket, kPriceWhole, kStatePart},
    {Snap::IsOpen, Sum::IsOpen, kPriceWhole, kStatePart},
    {Snap::CurrentDay, Sum::CurrentDay, kPriceWhole, kStatePart, Q::FIELD_TRADING_DAY, Integer},
    {Snap::NextDay, Sum::NextDay, kPriceWhole, kStatePart, Q::FIELD_NEXT_TRADING_DAY, Integer},
    {Snap::RollTime, Sum::RollTime, kPriceWhole, kStatePart, Q::FIELD_DAY_ROLL_TIME, TimeOfDay},
    {Snap::ContractHigh, Sum::ContractHigh, kOwnPriceType, kStatePart, Q::FIELD_CONTRACT_HIGH, Number},
    {Snap::ContractLow, Sum::ContractLow, kOwnPriceType, kStatePart, Q::FIELD_CONTRACT_LOW, Number},
    {Snap::HotlistRank, kNoIndex, kPriceWhole, kStatePart},
    {Snap::HotlistValue, kNoIndex, kPriceWhole, kStatePart},
    {Snap::YearNet, kNoIndex, kOwnPriceType, kStatePart},
    {Snap::YearNetPercent, kNoIndex, kPriceDecimal2, kStatePart},
    {Snap::TwentyDayNet, kNoIndex, kOwnPriceType, kStatePart},
    {Snap::TwentyDayNetPercent, kNoIndex, kPriceDecimal2, kStatePart},
    {Snap::FiveDayNet, kNoIndex, kOwnPriceType, kStatePart},
    {Snap::FiveDayNetPercent, kNoIndex, kPriceDecimal2, kStatePart},
    {Snap::NetSinceOpen, kNoIndex, kOwnPriceType, kStatePart},
    {Snap::NetSinceOpenPercent, kNoIndex, kPriceDecimal2, kStatePart},
    {Snap::TradeDate, Sum::TradeTime, kPriceWhole, kPricePart, Q::FIELD_TRADE_TIME, Time},
    {Snap::SinceTrade, Sum::TradeTime, kPriceWhole, kPricePart},
    {Snap::BestBidTick, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::BestAskTick, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::AverageTradeSize, kNoIndex, kPriceWhole, kPricePart},
    {Snap::AverageHL, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::AverageHLC, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::AverageOHLC, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::UnusualVolume, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::Currency, kNoIndex, kPriceWhole, kPricePart, Q::FIELD_HISTORY_DETAIL_ALIAS, None},
    {Snap::AverageOC, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::AskToBidVolume, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::UpMinusDownVolume, kNoIndex, kPriceWhole, kTurnoverPart},
    {Snap::UpToDownVolume, kNoIndex, kPriceDecimal2, kTurnoverPart},
    {Snap::FloatDays, kNoIndex, kPriceDecimal2, kCompanyPart},
    {Snap::FloatRate, kNoIndex, kPriceDecimal4, kCompanyPart},
    {Snap::Delay, kNoIndex, kPriceWhole, kPricePart, Q::FIELD_DELAY, Number},
    {Snap::Range, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::RangePercent, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::TrueRange, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::TrueRangePercent, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::ShortInterestToFloat, kNoIndex, kPriceDecimal2, kCompanyPart},
    {Snap::Gap, kNoIndex, kOwnPriceType, kPricePart},
    {Snap::GapPercent, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::UnfilledGap, kNoIndex, kPriceDecimal2, kPricePart},
    {Snap::Category, Sum::Category, kPriceWhole, kStatePart, Q::FIELD_CATEGORY, Character},
    {Snap::Subcategory, Sum::Subcategory, kPriceWhole, kStatePart, Q::FIELD_SUBCATEGORY, Character},
    {Snap::SymbolHandle, kNoIndex, kPriceWhole, kStatePart},
    {Snap::ServerKey, kNoIndex, kPriceWhole, kStatePart},
    {Snap::Serial, kNoIndex, kPriceWhole, kStatePart},
    {Snap::PointValue, Sum::PointValue, kOwnPriceType, kStatePart, Q::FIELD_POINT_VALUE, Number},
    {Snap::ExpirationDate, kNoIndex, kPriceWhole, kStatePart, Q::FIELD_EXPIRATION_DATE, None},
    {Snap::ExtendedLast, Sum::ExtendedLast, kOwnPriceType, kStatePart, Q::FIELD_EXTENDED_LAST, Number},
};
constexpr size_t kCount = std::size(kFields);

constexpr auto kRowOfId = [] {
    std::array<uint8_t, 256> rows{};
    rows.fill(255);
    for (size_t i = 0; i < kCount; ++i) rows[kFields[i].id] = uint8_t(i);
    return rows;
}();

// The rows in the order of their data-manager fields, so that those of one field stand together.
constexpr auto kByQuoteField = [] {
    std::array<uint8_t, kCount> rows{};
    for (size_t i = 0; i < kCount; ++i) rows[i] = uint8_t(i);
    std::sort(rows.begin(), rows.end(), [](uint8_t a, uint8_t b) {
        return kFields[a].quoteField != kFields[b].quoteField ? kFields[a].quoteField < kFields[b].quoteField : a < b;
    });
    return rows;
}();

// Where in that order the rows of each data-manager field begin. It is read for every changed field of every quote.
constexpr int32_t kLastQuoteField = kFields[kByQuoteField.back()].quoteField;
constexpr auto kFirstOfQuoteField = [] {
    std::array<uint8_t, kLastQuoteField + 2> first{};
    first.fill(uint8_t(kCount));
    int32_t done = 0; // filled range by range: compilers limit the steps of a constant
    for (size_t place = 0; place < kCount; ++place) {
        const int32_t end = std::max(kFields[kByQuoteField[place]].quoteField + 1, done);
        std::fill(first.data() + done, first.data() + end, uint8_t(place));
        done = end;
    }
    return first;
}();

} // namespace

std::span<const SnapshotField> SnapshotFields() { return kFields; }

const SnapshotField* FindSnapshotField(int16_t id) {
    const uint8_t row = id >= 0 && id < 256 ? kRowOfId[size_t(id)] : uint8_t(255);
    return row == 255 ? nullptr : &kFields[row];
}

std::span<const uint8_t> SnapshotFieldsOfQuoteField(int32_t quoteField) {
    if (quoteField < 0 || quoteField > kLastQuoteField) return {};
    const uint8_t* rows = kByQuoteField.data();
    return {rows + kFirstOfQuoteField[size_t(quoteField)], rows + kFirstOfQuoteField[size_t(quoteField) + 1]};
}

const FieldSet& SnapshotFieldsOfIndex(uint8_t index) {
    static const auto table = [] {
        std::array<FieldSet, 256> fields;
        for (const SnapshotField& field : kFields)
            if (field.index != kNoIndex) fields[field.index].set(field.id);
        return fields;
    }();
    return table[index];
}
