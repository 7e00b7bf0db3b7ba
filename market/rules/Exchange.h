// Where and when a symbol trades. Days are counted since 1970 in the exchange's own calendar.
#pragma once
#include "platform/core/include/Calendar.h"

#include <cstdint>
#include <span>
#include <string_view>

enum class Summer { None, America, Europe };

struct Venue {
    char letter;
    const char* name;
};

struct Exchange {
    const char* ending; // what follows the dash in its symbols; "" for New York
    const char* name;
    const char* zone;
    int standard; // minutes to add to UTC outside summer time
    Summer summer;
    int open, close; // seconds of the local day
    std::span<const Venue> venues;

    int OffsetOn(int day) const; // seconds to add to UTC
    int DayAt(int64_t time) const;
    int64_t TimeAt(int day, int second) const { return int64_t(day) * kSecondsPerDay + second - OffsetOn(day); }
    bool IsRoundTheClock() const { return close - open == kSecondsPerDay; }
};

std::span<const Exchange> Exchanges();                       // New York first
const Exchange& ExchangeWithEnding(std::string_view ending); // New York when there is none of that name
const Exchange& ForexExchange();
const Exchange& FuturesExchange(); // of contracts without an ending; like the next it keeps New York's hours
const Exchange& IndexExchange();
const Exchange& NasdaqExchange();
const Exchange& NightExchange();

constexpr int kFirstDay = 7305; // 1 January 1990

bool IsTradingDay(int day); // no weekend, 1 January or 25 December
int TradingDayBefore(int day);
int DayOfDate(int year, int month, int date); // takes month 13, day 0 and the like
int DayOfNumber(int yyyymmdd);                // 0 when that is no date
int NumberOfDay(int day);                     // yyyymmdd
struct Date {
    int year, month, day;
};
Date DateOfDay(int day);
constexpr int WeekdayOf(int day) { return (day + 3) % 7; } // Monday 0
int NthWeekday(int year, int month, int weekday, int n);   // n 5: the last one
