// Wall time, tick counts and the time zone. RAVOLT_CLOCK shifts the wall time of every program of the suite alike;
// timers, tick counts and file times stay real.
#pragma once
#include "platform/core/include/Types.h"

#include <ctime>
#include <string>
#include <string_view>

uint32_t ClockMs();      // wall milliseconds since the process started, never 0
uint32_t GetTickCount(); // wraps
uint64_t TickCount64();
inline int32_t TickDiff(uint32_t a, uint32_t b) { return int32_t(a - b); }

int64_t Now(); // seconds since 1970 UTC
int64_t NowMs();
void SetTestClock(int64_t marketTime, double speed = 1); // from now on Now() runs from there; for tests in one process
void ClearTestClock();

bool LocalTime(int64_t time, std::tm& out); // false below 0
bool UtcTime(int64_t time, std::tm& out);
int64_t MakeLocal(std::tm fields); // normalises day 0, day 35, month 13; -1 when impossible
int64_t MakeUtc(std::tm fields);
std::string FormatTime(std::string_view format, const std::tm& fields); // C locale; "%#d" drops leading zeros

// One switch between standard and summer time: the n-th weekday (5 = last) of the month at that hour; month 0 = none.
struct TimeZoneRule {
    int month = 0, week = 0, weekday = 0, hour = 0;
};
struct TimeZone {
    int bias = 0;       // minutes from local standard time to UTC
    int summerBias = 0; // added in summer time, usually -60
    TimeZoneRule toSummer, toStandard;
};
void GetTimeZone(TimeZone& out); // rules of the current year

void Sleep(DWORD ms); // a real sleep, nothing is served meanwhile; 0 yields
