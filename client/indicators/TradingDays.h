// The trading days of a series, as its daily bars have them: those of futures and currencies begin on the evening before.
#pragma once
#include "client/refdata/SessionInfo.h"

#include <functional>
#include <optional>

struct TradingDay {
    ETime date;        // its midnight
    ETime begin, end;  // of all its sessions
    ETime open, close; // of the main ones
    ETime next;        // where the next day begins

    // When the day comes to a time of day, such as 13:00; `outside` when that lies between two days.
    ETime Reach(ETime timeOfDay, ETime outside) const;
};

class TradingDays {
public:
    explicit TradingDays(std::function<SessionInfo()> hours) : m_hours(std::move(hours)) {} // asked once, of all kinds
    const TradingDay& Find(ETime time); // or the one that ended before it; the answer holds until the next call

private:
    const std::function<SessionInfo()> m_hours;
    std::optional<SessionInfo> m_read;
    TradingDay m_day;
};
