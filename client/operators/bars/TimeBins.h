// The calendar of the bars of one interval: which bin holds a time, and when a bin opens and closes. Bin 0 holds the anchor, earlier
// ones have negative numbers.
#pragma once
#include "ECommon/ETime.h"

#include <memory>

class SessionInfo;

struct TimeBin {
    ETime open, close;
    uint32_t fromOpen = 0; // since the session's open
    uint16_t info = 0;     // kind of the session
};

class TimeBins {
public:
    // Ticks, minutes and days follow the sessions, longer intervals the calendar.
    static std::unique_ptr<TimeBins> Make(uint32_t interval, ETime anchor, const SessionInfo& sessions);

    virtual ~TimeBins() = default;
    virtual bool GetBin(int32_t n, TimeBin& bin) = 0; // false beyond the years of ETime
    virtual int32_t Find(ETime time) = 0;             // the last one that opened at or before the time
};
