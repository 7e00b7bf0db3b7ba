// A trade or a quote as it travels and is stored, 24 bytes.
#pragma once
#include "ECommon/ETime.h"

enum ETradeFlags : uint16_t {
    kTradeAsk = 1,
    kTradeBid = 2,
    kTradeKind = 3, // 0: neither, so a trade or an information
    kTradeBest = 4,
    kTradeNoTrace = 8,
    kTradeOpen = 0x10,
    kTradeHigh = 0x20,
    kTradeLow = 0x40,
    kTradeLast = 0x80,
    kTradeVolume = 0x100,
    kTradeTakenBack = 0x200, // the volume counts negative
    kTradeCancel = 0x400,
    kTradeFiltered = 0x800,
    kTradeAtBid = 0x1000,
    kTradeAtAsk = 0x2000,
    kTradeInsert = 0x4000,
    kTradeExtended = 0x8000 // outside the main session
};
constexpr uint8_t kExtHoursIndicator = 29;

struct ETrade {
    uint32_t dwTime = 0; // minutes: ETime / 30
    uint8_t ySeconds = 0;
    uint8_t yPriceType = 0;
    uint16_t wFlags = 0;
    uint32_t dwIndcs_Container = 0; // the low byte is the trade condition
    uint32_t dwCoExg = 0;           // exchange code
    int32_t lPrice = 0;
    uint32_t dwSize = 0;

    ETime GetETime() const { return dwTime * ETime::kMinute + ySeconds / 2; }
    void SetETime(ETime time, bool oddSecond = false) {
        dwTime = time.GetValue() / ETime::kMinute;
        ySeconds = uint8_t(time.GetValue() % ETime::kMinute * 2 + oddSecond);
    }
    uint8_t GetIndc() const { return uint8_t(dwIndcs_Container); }
    bool operator==(const ETrade&) const = default;
};
static_assert(sizeof(ETrade) == 24);

// Whether a price trace shows a record with these flags.
constexpr bool IsTraceTrade(uint16_t flags) {
    return (flags & kTradeKind) == 0 && (flags & (kTradeLast | kTradeExtended)) != 0 && (flags & kTradeCancel) == 0
           && !((flags & kTradeNoTrace) && (flags & (kTradeHigh | kTradeLow)));
}
