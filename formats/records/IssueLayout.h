// The fixed record of a stock, an option or a future. The short form is the beginning of the full one.
#pragma once
#include <cstddef>
#include <cstdint>

// Where a value of a fixed record lies, and which bit of the record's presence flags tells that it is there.
struct FixedPlace {
    static constexpr int kAlways = -1;
    uint8_t offset;
    int presence = kAlways;

    constexpr bool IsIn(uint64_t flags) const { return presence == kAlways || flags >> presence & 1; }
};

// Prices are whole numbers of the unit that the base code tells.
namespace issue_layout {

constexpr size_t kShortSize = 128, kFullSize = 202;

// The record opens with two words of presence flags, which are read as one of 64 bits.
constexpr int A(int bit) { return bit; }
constexpr int B(int bit) { return bit + 32; }

constexpr FixedPlace kLast{8, A(31)}, kBid{12, A(30)}, kAsk{16, A(29)};
constexpr FixedPlace kHigh{20, A(28)}, kLow{24, A(27)}, kOpen{28, A(26)}, kPrevious{36, A(24)}, kChange{40, A(23)};
constexpr FixedPlace kOtherPrice{44, A(22)}; // of a trade outside the session when the conditions are negative, else the mid price
constexpr FixedPlace kLastSize{48, A(21)}, kVolume{52, A(20)}, kInterest{56, A(19)}, kBidSize{60, A(18)}, kAskSize{64, A(17)};
constexpr FixedPlace kBidExchange{68, A(16)}, kAskExchange{72, A(15)}, kLastExchange{76, A(14)}, kExchange{80, A(13)};
constexpr FixedPlace kBaseCode{84, A(12)}, kLetter{86, A(10)}, kTicks{94, A(3)}, kTickHistory{96, A(2)}, kStatus{100, A(1)};
constexpr FixedPlace kLastTime{106}; // 0: none, as for the bid and the ask
constexpr FixedPlace kOpenRange{32, A(25)}, kSourceId{114, B(23)};
constexpr FixedPlace kHeadlineCount{117, B(20)}, kWideHeadlineCount{118, B(20)}, kDelay{120, B(19)};

// Second, minute, hour, day, month and a year of 16 bits, with a flag each.
constexpr uint8_t kTradeTime = 87, kUpdateTime = 121;
constexpr uint64_t kTradeTimeFlags = 0x3F0, kUpdateTimeFlags = uint64_t(0x3F000000) << 32;

// Only in the full form
constexpr FixedPlace kCoupon{128, B(18)}, kYield{132, B(17)}, kSubcategory{136, B(16)};
constexpr uint8_t kExchangeTime = 137;
constexpr uint64_t kExchangeTimeFlags = uint64_t(0xFC00) << 32;
constexpr FixedPlace kLargeVolume{170, B(2)}; // a double; kVolume has all its bits set when it doesn't fit there
constexpr FixedPlace kBidTime{190}, kAskTime{194}, kConditions{198};

} // namespace issue_layout
