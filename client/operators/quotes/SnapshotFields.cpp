#include "client/operators/quotes/SnapshotFields.h"

#include <algorithm>
#include <array>

namespace {

constexpr SnapshotField kFields[] = {
    // id, summary index, price type, chunks, data-manager field, conversion
    {0, 0, kOwnPriceType, 1, 4, QuoteValue::Number},    // Open
    {1, 1, kOwnPriceType, 1, 5, QuoteValue::Number},    // High
    {2, 2, kOwnPriceType, 1, 6, QuoteValue::Number},    // Low
    {3, 3, kOwnPriceType, 1, 2, QuoteValue::Number},    // Last
    {4, 4, kOwnPriceType, 1, 7, QuoteValue::Number},    // Yest
    {6, 6, kOwnPriceType, 1, 9, QuoteValue::Number},    // Bid
    {7, 7, kOwnPriceType, 1, 8, QuoteValue::Number},    // Ask
    {8, 8, kOwnPriceType, 1, 9, QuoteValue::Number},    // B Bid
    {9, 9, kOwnPriceType, 1, 8, QuoteValue::Number},    // B Ask
    {10, 10, 42, 1, 10001, QuoteValue::Number},         // Volume
    {11, 11, 42, 1, 10004, QuoteValue::Number},         // Open Int
    {12, 12, 0, 1, 10012, QuoteValue::Number},          // Trd Size
    {13, 13, 0, 1, 10006, QuoteValue::Number},          // Bid Size
    {14, 14, 0, 1, 10005, QuoteValue::Number},          // Ask Size
    {15, 15, 0, 1, 10006, QuoteValue::Number},          // BBid Size
    {16, 16, 0, 1, 10005, QuoteValue::Number},          // BAsk Size
    {17, 17, 43, 1, 60010, QuoteValue::Exchange},       // Trd Exg
    {18, 18, 43, 1, 60008, QuoteValue::Exchange},       // Bid Exg
    {19, 19, 43, 1, 60009, QuoteValue::Exchange},       // Ask Exg
    {20, 20, 43, 1, 60008, QuoteValue::Exchange},       // BBid Exg
    {21, 21, 43, 1, 60009, QuoteValue::Exchange},       // BAsk Exg
    {22, 22, kOwnPriceType, 1, -1, QuoteValue::None},   // Trade 2
    {23, 23, kOwnPriceType, 1, -1, QuoteValue::None},   // Trade 3
    {24, 24, kOwnPriceType, 1, -1, QuoteValue::None},   // Trade 4
    {25, 25, kOwnPriceType, 1, -1, QuoteValue::None},   // Trade 5
    {59, 29, kOwnPriceType, 1, 11, QuoteValue::Number}, // Settlement
    {27, 30, 0, 1, 30005, QuoteValue::Time},            // Trade Time
    {26, 26, 42, 1, 60075, QuoteValue::Number},         // Tick Vol
    {28, 27, kOwnPriceType, 1, 18, QuoteValue::Number}, // 1-Year High
    {29, 28, kOwnPriceType, 1, 19, QuoteValue::Number}, // 1-Year Low
    {30, 32, kOwnPriceType, 2, -1, QuoteValue::None},
    {31, 33, 42, 2, 10007, QuoteValue::Number},             // Avg Vol
    {32, kNoIndex, 0, 0, 60016, QuoteValue::None},          // Title
    {33, kNoIndex, 0, 0, 60074, QuoteValue::None},          // Symbol
    {34, kNoIndex, 0, 1, 60011, QuoteValue::None},          // Tick
    {44, kNoIndex, 0, 1, -1, QuoteValue::None},             // Tick Magnitude
    {35, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None}, // Net
    {36, kNoIndex, 12, 1, -1, QuoteValue::None},            // Net%
    {37, kNoIndex, 12, 1, -1, QuoteValue::None},            // % In Range
    {45, kNoIndex, 12, 1, -1, QuoteValue::None},            // % In Yearly Range
    {38, 36, 42, 2, -1, QuoteValue::None},                  // Block Vol
    {39, 37, 42, 2, -1, QuoteValue::None},                  // Block Trades
    {40, 38, 42, 2, -1, QuoteValue::None},                  // Vol@Ask
    {41, 39, 42, 2, -1, QuoteValue::None},                  // TickVol@Ask
    {42, 41, 42, 2, -1, QuoteValue::None},                  // Vol@Bid
    {43, 42, 42, 2, -1, QuoteValue::None},                  // TickVol@Bid
    {49, 44, 42, 2, -1, QuoteValue::None},                  // Day Val.
    {46, 40, 42, 2, -1, QuoteValue::None},                  // Value@Ask
    {47, 43, 42, 2, -1, QuoteValue::None},                  // Value@Bid
    {50, kNoIndex, 42, 2, -1, QuoteValue::None},            // Money Flow
    {51, 31, kOwnPriceType, 1, 17, QuoteValue::Number},     // VWAP
    {48, kNoIndex, 12, 2, -1, QuoteValue::None},            // QTRIN
    {53, 46, 42, 2, -1, QuoteValue::None},                  // UpTickVol
    {54, 48, 42, 2, -1, QuoteValue::None},                  // UpTicks
    {55, 50, 42, 2, -1, QuoteValue::None},                  // UpTickVal
    {56, 47, 42, 2, -1, QuoteValue::None},                  // DnTickVol
    {57, 49, 42, 2, -1, QuoteValue::None},                  // DnTicks
    {58, 51, 42, 2, -1, QuoteValue::None},                  // DnTickVal
    {60, kNoIndex, 0, 1, -1, QuoteValue::None},             // SizeBidxAsk
    {61, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None}, // Bid/Ask Spread
    {64, 64, 40, 4, 30033, QuoteValue::Day},                // Financials Date
    {65, 65, 13, 4, 49, QuoteValue::Number},                // Beta
    {66, 66, 13, 4, 60015, QuoteValue::Shares},             // Shares Out.
    {67, 67, 13, 4, 60015, QuoteValue::Shares},             // Float
    {68, 68, 12, 4, 46, QuoteValue::Number},                // Dividend
    {69, 69, 13, 4, -1, QuoteValue::None},                  // Inside Owned %
    {70, 70, 13, 4, -1, QuoteValue::None},                  // Institutional Owned %
    {71, 71, 13, 4, -1, QuoteValue::None},                  // Short Int
    {72, 72, 13, 4, -1, QuoteValue::None},                  // Short Int Prev
    {73, 73, 13, 4, -1, QuoteValue::None},                  // Short Int Ratio
    {74, 74, 13, 4, 53, QuoteValue::Number},                // Cash Flow/Share
    {75, 75, 13, 4, -1, QuoteValue::None},
    {76, 76, 13, 4, 54, QuoteValue::Number}, // Return On Equity
    {77, 77, 13, 4, 55, QuoteValue::Number}, // Return On Assets
    {78, 78, 13, 4, -1, QuoteValue::None},
    {79, 79, 13, 4, -1, QuoteValue::None},
    {80, 80, 13, 4, -1, QuoteValue::None},
    {81, 81, 0, 4, -1, QuoteValue::None},
    {82, 81, 0, 4, -1, QuoteValue::None},
    {83, 81, 0, 4, -1, QuoteValue::None},
    {84, 82, 13, 4, -1, QuoteValue::None},
    {85, 83, 13, 4, -1, QuoteValue::None}, // Asset Turnover
    {86, 84, 13, 4, -1, QuoteValue::None},
    {87, 85, 42, 4, -1, QuoteValue::None},
    {88, 86, 13, 4, 47, QuoteValue::Number}, // EPS
    {89, 87, 13, 4, 56, QuoteValue::Number}, // Revenue Growth Rate
    {90, 88, 13, 4, 48, QuoteValue::Number}, // E/S Growth Rate
    {91, 89, 13, 4, -1, QuoteValue::Number}, // Debt Equity Ratio (QTR)
    {92, 90, 13, 4, 51, QuoteValue::Number}, // LT Debt Equity Ratio (QTR)
    {93, 91, 13, 4, 50, QuoteValue::Number}, // Current  Ratio (QTR)
    {94, 92, 13, 4, -1, QuoteValue::None},
    {95, 93, 13, 4, -1, QuoteValue::None},             // Insider Purchased
    {96, 94, 13, 4, -1, QuoteValue::None},             // Insider Sold
    {97, 95, 13, 4, 52, QuoteValue::Number},           // Book Val/Share
    {98, kNoIndex, 11, 4, 60032, QuoteValue::Number},  // Market Capitalization
    {99, kNoIndex, 11, 4, 60014, QuoteValue::Number},  // P/E Ratio
    {100, kNoIndex, 12, 4, 60012, QuoteValue::Number}, // Dividend Yield
    {174, kNoIndex, 12, 4, 46, QuoteValue::Number},    // Dividend Annual
    {110, 96, 0, 8, -1, QuoteValue::None},
    {111, 97, 0, 8, -1, QuoteValue::None},
    {112, 98, 12, 8, -1, QuoteValue::None},
    {113, 99, 0, 8, -1, QuoteValue::None},
    {114, 100, 0, 8, -1, QuoteValue::None},
    {115, 101, 12, 8, -1, QuoteValue::None},
    {101, 102, kOwnPriceType, 8, -1, QuoteValue::None},         // LastYr
    {103, 103, kOwnPriceType, 8, -1, QuoteValue::None},         // 5DyAgo
    {102, 104, kOwnPriceType, 8, -1, QuoteValue::None},         // 20DyAgo
    {132, 105, 0, 8, 30007, QuoteValue::Time},                  // OpenTime
    {133, 106, 0, 8, 30008, QuoteValue::Time},                  // CloseTime
    {165, 107, 0, 8, -1, QuoteValue::None},                     // Cleardown
    {166, 108, 0, 8, -1, QuoteValue::None},                     // Eff Trad Day
    {167, 118, 0, 8, -1, QuoteValue::None},                     // LockCt
    {136, 109, 0, 8, 20011, QuoteValue::Integer},               // MStatus
    {138, 110, 0, 8, 20005, QuoteValue::Integer},               // Status0
    {137, 111, 0, 8, -1, QuoteValue::None},                     // InPreMkt
    {139, 112, 0, 8, -1, QuoteValue::None},                     // IsOpen
    {134, 113, 0, 8, 60005, QuoteValue::Integer},               // CurrDay
    {135, 114, 0, 8, 60006, QuoteValue::Integer},               // NextDay
    {164, 115, 0, 8, 30025, QuoteValue::TimeOfDay},             // TradingDayRollTime
    {168, 123, kOwnPriceType, 8, 21, QuoteValue::Number},       // Contr. High
    {169, 124, kOwnPriceType, 8, 22, QuoteValue::Number},       // Contr. Low
    {170, kNoIndex, 0, 8, -1, QuoteValue::None},                // Hotlist Rank
    {171, kNoIndex, 0, 8, -1, QuoteValue::None},                // Hotlist Value
    {104, kNoIndex, kOwnPriceType, 8, -1, QuoteValue::None},    // YrNet
    {105, kNoIndex, 12, 8, -1, QuoteValue::None},               // YrNet%
    {106, kNoIndex, kOwnPriceType, 8, -1, QuoteValue::None},    // 20DyNet
    {107, kNoIndex, 12, 8, -1, QuoteValue::None},               // 20DyNet%
    {108, kNoIndex, kOwnPriceType, 8, -1, QuoteValue::None},    // 5DyNet
    {109, kNoIndex, 12, 8, -1, QuoteValue::None},               // 5DyNet%
    {127, kNoIndex, kOwnPriceType, 8, -1, QuoteValue::None},    // NetSinceOpen
    {128, kNoIndex, 12, 8, -1, QuoteValue::None},               // NetSinceOpen%
    {129, 30, 0, 1, 30005, QuoteValue::Time},                   // Trade Date
    {156, 30, 0, 1, -1, QuoteValue::None},                      // Time Since Trade
    {116, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // BBid Tick
    {122, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // BAsk Tick
    {117, kNoIndex, 0, 1, -1, QuoteValue::None},                // Av Trd Siz
    {118, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // AvgHL
    {119, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // AvgHLC
    {120, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // AvgOHLC
    {121, kNoIndex, 12, 1, -1, QuoteValue::None},               // Unusual Volume
    {125, kNoIndex, kOwnPriceType, 1, 60022, QuoteValue::None}, // Currency
    {124, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // AvgOC
    {123, kNoIndex, 12, 1, -1, QuoteValue::None},               // VolA/VolB
    {157, kNoIndex, 0, 2, -1, QuoteValue::None},                // UpTkVol-DnTkVol
    {158, kNoIndex, 12, 2, -1, QuoteValue::None},               // UpTkVol/DnTkVol
    {130, kNoIndex, 12, 4, -1, QuoteValue::None},               // Float Days
    {131, kNoIndex, 14, 4, -1, QuoteValue::None},               // Float Rate
    {150, kNoIndex, 0, 1, 60030, QuoteValue::Number},           // Delay
    {152, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // Range
    {153, kNoIndex, 12, 1, -1, QuoteValue::None},               // Range % Yest
    {154, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // TrueRange
    {155, kNoIndex, 12, 1, -1, QuoteValue::None},               // TrueRange % Yest
    {160, kNoIndex, 12, 4, -1, QuoteValue::None},               // SI/Float
    {161, kNoIndex, kOwnPriceType, 1, -1, QuoteValue::None},    // Gap
    {162, kNoIndex, 12, 1, -1, QuoteValue::None},               // GapPct
    {163, kNoIndex, 12, 1, -1, QuoteValue::None},               // GapUnFld%
    {146, 120, 0, 8, 20002, QuoteValue::Character},             // Category
    {147, 121, 0, 8, 20003, QuoteValue::Character},
    {151, kNoIndex, 0, 8, -1, QuoteValue::None},             // EASym
    {149, kNoIndex, 0, 8, -1, QuoteValue::None},             // EASvSym
    {172, kNoIndex, 0, 8, -1, QuoteValue::None},             // SSSerial
    {148, 122, kOwnPriceType, 8, 60095, QuoteValue::Number}, // PtValue
    {173, 119, kOwnPriceType, 8, 16, QuoteValue::Number},    // Last/ExtHrs
};
constexpr size_t kCount = std::size(kFields);
static_assert(kCount == 163);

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

} // namespace

std::span<const SnapshotField> SnapshotFields() { return kFields; }

const SnapshotField* FindSnapshotField(int16_t id) {
    const uint8_t row = id >= 0 && id < 256 ? kRowOfId[size_t(id)] : uint8_t(255);
    return row == 255 ? nullptr : &kFields[row];
}

std::span<const uint8_t> SnapshotFieldsOfQuoteField(int32_t quoteField) {
    const auto field = [](uint8_t row) { return kFields[row].quoteField; };
    return {std::ranges::lower_bound(kByQuoteField, quoteField, {}, field), std::ranges::upper_bound(kByQuoteField, quoteField, {}, field)};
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
