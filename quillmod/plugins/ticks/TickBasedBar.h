// A bar that is cut by what happens in the ticks: their number, volume, changes or range of price, or their seconds.
#pragma once
#include "quillmod/include/IBarSet.h"

#include <deque>

// What a builder takes of a tick.
struct BarTick {
    int32_t time = 0;
    int32_t size = 1;
    double price = 0;
};

struct TickBasedBar final : IBar {
    TickBasedBar() = default;
    TickBasedBar(const BarTick& tick, EINTERVAL interval, double intervalValue)
        : open(tick.price), high(tick.price), low(tick.price), last(tick.price), intervalValue(intervalValue), volume(tick.size),
          startTime(tick.time), endTime(tick.time), interval(interval) {}

    EINTERVAL GetInterval() const override { return interval; }
    int GetMultiplier() const override;
    double GetMultiplierValue() const override { return intervalValue; }
    double GetLow() const override { return low; }
    double GetLast() const override { return last; }
    double GetHigh() const override { return high; }
    double GetOpen() const override { return open; }
    uint32_t GetVolume() const override;
    int32_t GetStartTime() const override { return startTime; }
    int32_t GetEndTime() const override { return endTime; }
    int GetTickIndex() const override { return counter; }
    bool IsSame(const TickBasedBar& other) const; // but for the counter

    double open = 0, high = 0, low = 0, last = 0;
    double intervalValue = 1;
    int64_t volume = 0;
    int32_t startTime = 0, endTime = 0;
    int32_t counter = 0; // how far the bar has come, in the unit of its kind
    EINTERVAL interval{};
};

using TickBasedBars = std::deque<TickBasedBar>; // oldest first
