// The fields of a quote: which number hosts read them by, where the summary keeps them, how they are written and what the data manager
// calls them. Whoever adds a field adds a row.
#pragma once
#include "client/include/SnapshotIds.h"
#include "quillmod/include/IQuote.h"

#include <bitset>
#include <cstdint>
#include <span>

using FieldSet = std::bitset<256>; // by field id

// Places in the summary.
namespace Sum {
enum : uint8_t {
    Open = 0,
    High = 1,
    Low = 2,
    Last = 3,
    PreviousClose = 4,
    LastClose = 5,
    Bid = 6,
    Ask = 7,
    BestBid = 8,
    BestAsk = 9,
    Volume = 10,
    OpenInterest = 11,
    TradeSize = 12,
    BidSize = 13,
    AskSize = 14,
    BestBidSize = 15,
    BestAskSize = 16,
    TradeExchange = 17,
    BidExchange = 18,
    AskExchange = 19,
    BestBidExchange = 20,
    BestAskExchange = 21,
    Trade2 = 22,
    Trade3 = 23,
    Trade4 = 24,
    Trade5 = 25,
    Ticks = 26,
    YearHigh = 27,
    YearLow = 28,
    Settlement = 29,
    TradeTime = 30,
    Vwap = 31,
    AverageVolume = 33,
    BlockVolume = 36,
    BlockTrades = 37,
    VolumeAtAsk = 38,
    TicksAtAsk = 39,
    ValueAtAsk = 40,
    VolumeAtBid = 41,
    TicksAtBid = 42,
    ValueAtBid = 43,
    DayValue = 44,
    BlockValue = 45,
    UpVolume = 46,
    DownVolume = 47,
    UpTicks = 48,
    DownTicks = 49,
    UpValue = 50,
    DownValue = 51,
    FinancialsDate = 64,
    Beta = 65,
    SharesOut = 66,
    Float = 67,
    Dividend = 68,
    InsiderPercent = 69,
    InstitutionalPercent = 70,
    ShortInterest = 71,
    PreviousShortInterest = 72,
    ShortInterestRatio = 73,
    CashFlowPerShare = 74,
    ReturnOnEquity = 76,
    ReturnOnAssets = 77,
    IndustryCode = 81,
    AssetTurnover = 83,
    EarningsPerShare = 86,
    RevenueGrowth = 87,
    EarningsGrowth = 88,
    DebtToEquity = 89,
    LongDebtToEquity = 90,
    CurrentRatio = 91,
    InsiderPurchased = 93,
    InsiderSold = 94,
    BookValuePerShare = 95,
    LastYear = 102,
    FiveDaysAgo = 103,
    TwentyDaysAgo = 104,
    OpenTime = 105,
    CloseTime = 106,
    ClearDown = 107,
    TradingDay = 108,
    MarketStatus = 109,
    Status = 110,
    InPreMarket = 111,
    IsOpen = 112,
    CurrentDay = 113,
    NextDay = 114,
    RollTime = 115,
    NoticeCount = 118,
    ExtendedLast = 119,
    Category = 120,
    Subcategory = 121,
    PointValue = 122,
    ContractHigh = 123,
    ContractLow = 124,
};
constexpr uint8_t Carried(uint8_t place) { return place; } // of a field without a known meaning
} // namespace Sum

// How a value of the data manager becomes a number of the summary.
enum class QuoteValue : uint8_t {
    None, // it has none: computed here, or counted from the trades
    Number,
    Average, // of prices, to the nearest one that can be written
    Time,
    Exchange,
    Day,
    Shares, // told in pieces, kept in millions
    Character,
    Integer,
    TimeOfDay // hhmmss
};

constexpr uint8_t kNoIndex = 255, kOwnPriceType = 255; // the price type of the quote itself

// The servers send a summary in parts of 32 places.
constexpr uint8_t kPricePart = 1, kTurnoverPart = 2, kCompanyPart = 4, kStatePart = 8;

struct SnapshotField {
    Snap::Id id;
    uint8_t index; // in the summary; kNoIndex: computed
    uint8_t priceType;
    uint8_t chunks; // a bit for each part of the summary whose arrival renews the field
    IQuote::EFIELD quoteField = IQuote::FIELD_NONE;
    QuoteValue value = QuoteValue::None;
};

std::span<const SnapshotField> SnapshotFields();
const SnapshotField* FindSnapshotField(int16_t id);                      // null for ids without a row
std::span<const uint8_t> SnapshotFieldsOfQuoteField(int32_t quoteField); // places in SnapshotFields()
const FieldSet& SnapshotFieldsOfIndex(uint8_t index);                    // that read this place of the summary themselves
