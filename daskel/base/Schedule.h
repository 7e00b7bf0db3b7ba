// The times of day at which the program cleans up.
#pragma once

#include <cstdint>

// A local time of day.
struct DailyTime {
    int hour = 0, minute = 0;
    int64_t NextFrom(int64_t time) const; // when it is that time of day next, `time` itself included
};

constexpr DailyTime kDailyReset{23, 0}, kDailyPurge{0, 8};
bool IsPastDailyCutoff(int64_t time); // has a daily reset passed since then?
