// Where the minute bars of a subscription begin. Hosts tell the session's open in UTC as it is on the day of their request; beyond a
// change of summer time it lies at another hour.
#pragma once
#include <cstdint>
#include <string>

class BarGrid {
public:
    BarGrid() = default; // from midnight in UTC
    BarGrid(std::string symbol, int interval, int openHour, int openMinute, int32_t now);

    int OpenMinuteAt(int32_t time) const; // of the day in UTC
    int32_t BarStart(int32_t time) const;
    int32_t SameSince(int32_t time) const; // the last change of the open at or before a time; 0: there is none

private:
    int OffsetAt(int32_t time) const;

    std::string m_symbol;
    int m_interval = 1, m_openMinute = 0;
    bool m_moves = false;
    int m_offset = 0; // of the exchange, at which the open was meant
};
