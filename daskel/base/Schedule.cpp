#include "daskel/base/Schedule.h"

#include "daskel/base/Texts.h"
#include "platform/core/include/Clock.h"

int64_t DailyTime::NextFrom(int64_t time) const {
    const int64_t today = TimeOfDayOnDate(time, hour, minute);
    return today >= time ? today : ShiftTimeByDays(today, 1);
}

bool IsPastDailyCutoff(int64_t time) {
    const int64_t now = Now();
    return IsValidTimeValue(time) && IsValidTimeValue(now) && now >= kDailyReset.NextFrom(time);
}
