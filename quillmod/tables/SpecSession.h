// One trading session: start, length and weekdays, on the table's side (the exchange's time) and shifted to UTC.
#pragma once
#include "platform/core/include/Calendar.h"

#include <cstdint>
#include <string_view>

using DaySet = int32_t;             // bit 0 is Sunday
constexpr DaySet kDefaultDays = 62; // Monday to Friday

class CSpecSession {
public:
    enum Side { kTableSide = 0, kShiftedSide = 1 }; // operations take every other value as the shifted one

    CSpecSession() { setByLength(0, kMinutesPerDay, kDefaultDays, kTableSide); }
    static DaySet parse(std::string_view text); // "M T W Th F"

    void setByLength(int32_t start, int32_t length, DaySet days, int side); // minutes after midnight
    void setByEnd(int32_t start, int32_t end);
    void setDays(DaySet days) { m_side[kTableSide].days = days; }
    void shiftSide(int32_t offset); // makes the shifted side

    int32_t getStartHour(int side) const { return Of(side).start / 60; }
    int32_t getStartMinute(int side) const { return Of(side).start % 60; }
    int32_t getEndHour(int side) const { return Of(side).end / 60; }
    int32_t getEndMinute(int side) const { return Of(side).end % 60; }
    DaySet getDays(int side) const { return Of(side).days; }
    int32_t getLength() const { return m_length; }
    bool wrapsMidnight() const { return m_side[kTableSide].end < m_side[kTableSide].start; }

    static int32_t minutesFromHhmm(std::string_view text); // 0930 is 570
    static int32_t minutesFromHhmmShifted(std::string_view text, int32_t offset);

private:
    struct Times {
        int32_t start = 0, end = 0;
        DaySet days = 0;
    };
    const Times& Of(int side) const { return m_side[side != kTableSide]; }
    Times m_side[2];
    int32_t m_length = 0;
};
