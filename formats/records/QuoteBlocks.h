// The blocks of quotes inside typed records: an entry for each regional exchange, or for each strike. Numbers are places in bytes.
#pragma once
#include <cstddef>
#include <cstdint>

// Every block begins with this, and its entries follow.
namespace block_head {
constexpr size_t kCount = 4, kSize = 16;
}

// How every quote in a block begins. Prices are whole numbers of the unit that the base code tells.
namespace block_quote {
constexpr uint8_t kTicks = 0, kStatusWord = 4, kSource = 8, kDelay = 12, kStatus = 16, kTickHistory = 22, kTimeFlags = 27, kTradeTime = 28,
                  kUpdateTime = 32;
constexpr uint8_t kLast = 36, kBid = 40, kAsk = 44, kHigh = 48, kLow = 52, kPrevious = 56, kOpen = 60, kChange = 64;
constexpr size_t kStatusWidth = 6;
constexpr uint8_t kHasTradeTime = 1, kHasUpdateTime = 2; // the time flags
} // namespace block_quote

// The bits of a quote's presence word, by their number.
namespace quote_bit {
constexpr int kExchange = 0, kConditions = 2, kLastTime = 3, kChange = 4, kVolume = 5, kAskSize = 6, kBidSize = 7, kLastSize = 8;
constexpr int kOpen = 9, kPrevious = 10, kLow = 11, kHigh = 12, kAsk = 13, kBid = 14, kLast = 15;
} // namespace quote_bit

// A block_quote, and then:
namespace regional_entry {
constexpr uint8_t kLastSize = 72, kBidSize = 76, kAskSize = 80, kVolume = 84, kConditions = 88, kPresence = 92;
constexpr uint8_t kExchangeLetter = 96, kExchange = 97, kBaseCode = 101;
constexpr size_t kSize = 104;
} // namespace regional_entry

// A block_quote, and then:
namespace series_quote {
constexpr uint8_t kLastSize = 68, kBidSize = 72, kAskSize = 76, kVolume = 80, kLastTime = 84, kPresence = 88;
constexpr uint8_t kExchangeLetter = 90, kExchange = 91, kBaseCode = 95;
constexpr size_t kSize = 100;
} // namespace series_quote

// Names an option. Texts end with a zero unless they fill their width.
namespace strike_item {
constexpr size_t kSymbol = 0, kUnderlying = 8, kSide = 16, kClass = 18, kCode = 20, kExtra = 24, kExpiry = 36, kStrike = 48, kSize = 64;
constexpr size_t kSymbolWidth = 8, kClassWidth = 2, kCodeWidth = 4, kExtraWidth = 12, kExpiryWidth = 12;
} // namespace strike_item

// Holds a strike_item and the composite series_quote; as many regional ones as it counts follow it.
namespace strike_entry {
constexpr uint8_t kInterest = 16, kBaseCode = 30, kItem = 48, kQuote = 112, kRegionalCount = 216;
constexpr size_t kSize = 232;
} // namespace strike_entry
