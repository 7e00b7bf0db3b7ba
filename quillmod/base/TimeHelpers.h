// Dates as seconds, and the starts of bar intervals. Seconds since 1970 UTC; reckoned in 64 bits and saturated.
#pragma once
#include "platform/core/include/Calendar.h"

#include <cstdint>
#include <ctime>
#include <string>

constexpr int32_t SaturateTime(int64_t time) { return time > INT32_MAX ? INT32_MAX : time < INT32_MIN ? INT32_MIN : int32_t(time); }

int32_t DateToEpochSeconds(int year, int month, int day);
int32_t DateTimeToEpochSeconds(int year, int month, int day, int hour, int minute, int second);
int32_t TmToEpochSeconds(const std::tm& fields);
int32_t YyyymmddToEpochSeconds(int32_t date);
int32_t EpochSecondsToYyyymmdd(int32_t time);

int32_t AlignToIntervalStart(int32_t time, int minutes, int sessionHour, int sessionMinute);
int32_t BackUpToIntervalStart(int32_t time, int minutes); // in local time

int32_t PreviousWeekday(int32_t time); // the time itself unless it is a weekend

std::string FormatGmtTime(int32_t time);
