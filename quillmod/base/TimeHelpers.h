// Dates as seconds, the starts of bar intervals and trading days, session tests. Seconds since 1970 UTC; reckoned in 64 bits and saturated.
#pragma once
#include "platform/core/include/Calendar.h"

#include <cstdint>
#include <ctime>
#include <string>

class Quillmod;
class SymbolSessionTimes;

constexpr int32_t SaturateTime(int64_t time) { return time > INT32_MAX ? INT32_MAX : time < INT32_MIN ? INT32_MIN : int32_t(time); }

int32_t DateToEpochSeconds(int year, int month, int day);
int32_t DateTimeToEpochSeconds(int year, int month, int day, int hour, int minute, int second);
int32_t TmToEpochSeconds(const std::tm& fields);
int32_t YyyymmddToEpochSeconds(int32_t date);
int32_t EpochSecondsToYyyymmdd(int32_t time);

int32_t AlignToIntervalStart(int32_t time, int minutes, int sessionHour, int sessionMinute);
int32_t BackUpToIntervalStart(int32_t time, int minutes); // in local time

int32_t PreviousWeekday(int32_t time); // the time itself unless it is a weekend
int IsSymbolHoliday(Quillmod* manager, const char* symbol, int32_t time);
bool IsBusinessDay(Quillmod* manager, const char* symbol, int32_t time); // neither weekend nor holiday
// The session's start on the day of that time, or so many days earlier; never on a weekend or holiday. 0 when there is none.
int32_t TradingDayStart(Quillmod* manager, const SymbolSessionTimes& session, int32_t time, int daysBack);

// What hosts ask for when they want no limit.
constexpr bool IsWholeDay(int openHour, int openMinute, int closeHour, int closeMinute) {
    return openHour == 0 && openMinute == 0 && closeHour == 23 && closeMinute == 59;
}
// The session's hours hold at the reference time; `cachedOffset` (kNoOffset at first) spares its lookup at the next call.
constexpr int32_t kNoOffset = 123456789;
int IsTimeInSession(int32_t time, const char* symbol, int openHour, int openMinute, int closeHour, int closeMinute, int32_t reference,
                    int32_t* cachedOffset);

std::string FormatGmtTime(int32_t time);
