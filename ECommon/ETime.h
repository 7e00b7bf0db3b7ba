// The date-time value of the suite and the interval timer.
#pragma once
#include "platform/core/include/Types.h"

#include <compare>
#include <string>

struct SYSTEMTIME {
    uint16_t wYear = 0, wMonth = 0, wDayOfWeek = 0, wDay = 0, wHour = 0, wMinute = 0, wSecond = 0, wMilliseconds = 0;
};
struct FILETIME { // 100 ns since 1601
    uint32_t dwLowDateTime = 0, dwHighDateTime = 0;
};

// Units of two seconds since 1 January 1801, in whatever zone its producer used. Bar intervals are measured in the same units.
class ETime {
public:
    static constexpr uint32_t kMinute = 30, kHour = 1800, kDay = 43200;
    static constexpr uint32_t kTicks = 0, kDaily = kDay, kWeekly = 5 * kDay, kMonthly = 20 * kDay, kQuarterly = 60 * kDay,
                              kYearly = 365 * kDay; // intervals; any other value is a number of minutes

    constexpr ETime() = default;
    constexpr ETime(uint32_t value) : m_value(value) {}
    explicit ETime(const FILETIME& time);

    constexpr uint32_t GetValue() const { return m_value; }
    constexpr ETime& operator+=(ETime span) {
        m_value += span.m_value;
        return *this;
    }
    constexpr ETime& operator-=(ETime span) {
        m_value -= span.m_value;
        return *this;
    }
    friend constexpr ETime operator+(ETime a, ETime b) { return a += b; }
    friend constexpr ETime operator-(ETime a, ETime b) { return a -= b; }
    friend constexpr auto operator<=>(ETime a, ETime b) = default;

    void GetYMD(int& year, int& month, int& day) const;
    void GetHMS(int& hours, int& minutes, int& seconds) const;
    void SetYMD(int year, int month, int day); // keeps the time of day; days beyond the month carry over; years are held in 1802 to 2072
    void SetHMS(int hours, int minutes, int seconds); // keeps the date; an odd second becomes the even one below
    void SetYMDFromNumber(int yyyymmdd);
    constexpr ETime GetDate() const { return m_value - m_value % kDay; }
    constexpr uint32_t GetTimeOfDay() const { return m_value % kDay; }
    constexpr int GetDayOfWeek() const { return int((m_value / kDay + 4) % 7); } // 0 = Sunday

    static constexpr ETime MinValue() { return 15768000u; }   // 1 January 1802
    static constexpr ETime MaxValue() { return 4291790400u; } // 1 January 2073
    constexpr bool IsAtUpperLimit() const { return m_value > MaxValue().m_value - kDay; }
    constexpr bool IsBelowLowerLimit() const { return m_value < MinValue().m_value; }

    void SetFromSystemTime(const SYSTEMTIME& time);
    bool ToFileTime(FILETIME& out) const;
    void SetFromCTime(int64_t time); // local fields of seconds since 1970 UTC
    void SetToLocalNow();
    bool IsToday() const;      // by the date in UTC
    bool IsSummerTime() const; // by the rule table of the globals

    int AddYears(int years); // answers 0 when the value could not change
    void AddMonths(int months);
    void SetToStartOfYear();
    void SetToStartOfQuarter();
    void SetToStartOfMonth();

    const char* Parse(const char* text, bool date, bool time); // answers the first character that it did not use
    bool ParseYYYYMMDD(const char* text);
    std::string Format(bool date = true, bool time = true, bool compact = false) const;
    std::string FormatShort() const; // 12/25/05,10:30
    static std::string GetNowText();
    std::string Dump() const;
    std::string GetIntervalName() const;
    std::string DumpInterval() const;

private:
    uint32_t m_value = 0;
};

ETime GetLocalETime();

// Runs over ClockMs(). A span of 0 is a timer that doesn't run.
class ETimer {
public:
    ETimer();
    void Start(uint32_t span);
    void Stop() { Start(0); }
    void Restart(); // the same span from now on
    void ExpireNow();
    bool IsActive() const { return dwSpan != 0; }
    // The clock value 0 counts as expired. With `restart` the next period begins where this one ended.
    bool IsExpired(uint32_t now, bool restart);
    bool IsExpiredNow(bool restart);
    uint32_t Remaining(uint32_t now) const;
    std::string Dump() const;

private:
    uint32_t dwLastTime, dwNextTime, dwSpan = 0;
};
