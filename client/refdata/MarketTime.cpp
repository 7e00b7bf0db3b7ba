#include "client/refdata/MarketTime.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"

#include <algorithm>

namespace {

constexpr int64_t kEpochDay = 61726; // of 1970

ETime FromSeconds(int64_t seconds) {
    return uint32_t(std::clamp<int64_t>((seconds >> 1) + kEpochDay * ETime::kDay, 0, ETime::MaxValue().GetValue()));
}
// 0 would say that there is no time, and ends are often told as the second behind them.
int32_t Held(int64_t utc) { return int32_t(std::clamp<int64_t>(utc, kSecondsPerDay, INT32_MAX - 1)); }
int64_t ToSeconds(ETime time) { return (int64_t(time.GetValue()) - kEpochDay * ETime::kDay) * 2; }

} // namespace

// Whether it is summer is asked of the time in standard hours, both ways, so that a time and its way back agree.
ETime UtcToMarket(int64_t utc, bool* oddSecond) {
    const CGlobals& globals = Globals();
    utc += globals.m_tsClockOffset;
    if (oddSecond) *oddSecond = utc & 1;
    if (globals.m_nUtcToArkwellOffsetHrs) return FromSeconds(utc + globals.m_nUtcToArkwellOffsetHrs * kSecondsPerHour);
    const ETime standard = FromSeconds(utc + globals.m_nUtcToArkwellOffsetHrs_EST * kSecondsPerHour);
    return standard.IsSummerTime() ? FromSeconds(utc + globals.m_nUtcToArkwellOffsetHrs_EDT * kSecondsPerHour) : standard;
}

int32_t MarketToUtc(ETime time) {
    const CGlobals& globals = Globals();
    const int64_t seconds = ToSeconds(time) - globals.m_tsClockOffset;
    if (globals.m_nUtcToArkwellOffsetHrs) return Held(seconds - globals.m_nUtcToArkwellOffsetHrs * kSecondsPerHour);
    const int shift = globals.m_nUtcToArkwellOffsetHrs_EDT - globals.m_nUtcToArkwellOffsetHrs_EST;
    const bool summer = (time - ETime(uint32_t(shift * int(ETime::kHour)))).IsSummerTime();
    return Held(seconds - (summer ? globals.m_nUtcToArkwellOffsetHrs_EDT : globals.m_nUtcToArkwellOffsetHrs_EST) * kSecondsPerHour);
}

ETime MarketNow() { return UtcToMarket(Now()); }

ETime UtcDateToMarket(int64_t utc) {
    const int64_t day = std::max<int64_t>((utc >= 0 ? utc : utc - kSecondsPerDay + 1) / kSecondsPerDay + kEpochDay, 0);
    return uint32_t(day * ETime::kDay + ETime::kDay / 2);
}

int32_t MarketDateToUtc(ETime time) { return Held((int64_t(time.GetValue() / ETime::kDay) - kEpochDay) * kSecondsPerDay); }
