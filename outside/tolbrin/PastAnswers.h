// The answers to requests for ticks, minute bars and days: where the library writes each value and its callers read it.
#pragma once
#include <cstddef>
#include <cstdint>

namespace tolbrin {

constexpr size_t kAnswerSymbolWidth = 32;

// The values of a tick. Short and long records hold them alike, each from its `kValues` on.
namespace tick_values {
constexpr uint8_t kPrice = 0; // of a trade, or the bid
constexpr uint8_t kTradeSize = 8, kTotalVolume = 12, kTradeExchange = 16, kTradeLength = 24;
constexpr uint8_t kAsk = 8, kBidSize = 16, kAskSize = 20, kBidExchange = 24, kAskExchange = 28, kQuoteLength = 32;
constexpr uint8_t kCode = 32, kAskCode = 38, kLongLength = 48; // only in long records; the first is the trade's or the bid's
constexpr size_t kTextWidth = 4;
} // namespace tick_values

namespace tick_flags {
constexpr uint32_t kIsTrade = 1, kIsFormT = 2, kInserted = 0x4000, kCorrected = 0x8000, kDeleted = 0x10000, kByHand = 0x20000;
}

namespace short_tick {
constexpr uint8_t kTime = 0, kFlags = 4, kValues = 8;
constexpr size_t kSize = 40;
} // namespace short_tick

namespace long_tick {
constexpr uint8_t kTime = 0, kFlags = 4, kCarried = 19, kValues = 24;
constexpr uint8_t kIdTime = 8, kIdNumber = 12, kIdDay = 16, kIdSource = 18; // by these a correction finds its trade
constexpr size_t kSize = 96;
} // namespace long_tick

namespace minute_bar {
constexpr size_t kStart = 0, kInterval = 4, kOpen = 16, kHigh = 24, kLow = 32, kLast = 40, kVolume = 48, kSize = 56;
}

// The head of an answer of ticks or minute bars; its records follow, the newest first.
struct PastLayout {
    int kind;
    bool extended = false; // with flags and a key in place of `last`
    size_t symbol, start, end;
    size_t interval = 0; // 0: it has none
    size_t id, status, count;
    size_t last = 0;
    size_t records, recordSize;
};
// clang-format off
constexpr PastLayout kShortTicksAnswer{.kind = 6,
    .symbol = 4, .start = 36, .end = 40, .id = 300, .status = 304, .count = 312, .last = 308, .records = 324, .recordSize = short_tick::kSize};
constexpr PastLayout kLongTicksAnswer{.kind = 76,
    .symbol = 4, .start = 36, .end = 40, .id = 300, .status = 304, .count = 312, .last = 308, .records = 324, .recordSize = long_tick::kSize};
constexpr PastLayout kShortBarsAnswer{.kind = 7,
    .symbol = 4, .start = 36, .end = 40, .interval = 44, .id = 304, .status = 308, .count = 316, .last = 312, .records = 328,
    .recordSize = minute_bar::kSize};
constexpr PastLayout kTicksAnswer{.kind = 82, .extended = true,
    .symbol = 32, .start = 12, .end = 16, .interval = 20, .id = 24, .status = 64, .count = 68, .records = 348, .recordSize = long_tick::kSize};
constexpr PastLayout kBarsAnswer{.kind = 83, .extended = true,
    .symbol = 32, .start = 12, .end = 16, .interval = 20, .id = 24, .status = 64, .count = 68, .records = 348, .recordSize = minute_bar::kSize};
// clang-format on

namespace extended_head {
constexpr size_t kFlags = 8, kKey = 76;
constexpr uint32_t kEndOfBatch = 0x10000000, kMoreData = 0x20000000, kRecordKind = 0xFF, kLongRecords = 4;
} // namespace extended_head

constexpr size_t kCapabilitiesAt = 44; // in a short answer of ticks: words that tell what the service can do

// A day, a week or a month, in all but the short answer. The date is yyyymmdd, the rest are doubles.
namespace day_bar {
constexpr size_t kDate = 0, kOpen = 8, kHigh = 16, kLow = 24, kLast = 32, kVolume = 40, kInterest = 48, kSettlement = 72;
}

struct DaysLayout {
    static constexpr size_t kStatus = 0;
    int kind;
    size_t count, symbol, period, complete;
    size_t adjustFactor = 0; // 0: it has none
    size_t id, records, recordSize;
};
// clang-format off
constexpr DaysLayout kShortDaysAnswer{.kind = 3,
    .count = 12, .symbol = 20, .period = 60, .complete = 72, .id = 76, .records = 100, .recordSize = 24};
constexpr DaysLayout kLongDaysAnswer{.kind = 38,
    .count = 4, .symbol = 8, .period = 160, .complete = 164, .id = 168, .records = 172, .recordSize = 96};
constexpr DaysLayout kDaysAnswer{.kind = 77,
    .count = 4, .symbol = 8, .period = 160, .complete = 164, .adjustFactor = 168, .id = 172, .records = 176, .recordSize = 116};
// clang-format on

} // namespace tolbrin
