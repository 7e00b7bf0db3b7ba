// The same hours of every day, in UTC, and the symbols that name them, like "XYZ{1430-2100}".
#pragma once
#include "quillmod/base/TimeHelpers.h"

#include <optional>
#include <string_view>

struct TimeSpan {
    int32_t from = 0, to = 0; // the second `to` is no longer in it
    bool operator==(const TimeSpan&) const = default;
};

class SessionWindow {
public:
    SessionWindow(int start, int end); // hour x 100 + minute; equal ones and 0 to 2359 are the whole day

    bool IsWholeDay() const { return m_length == kSecondsPerDay; }
    bool IsInSession(int32_t time) const { return IsWholeDay() || SinceStart(time) < m_length; }
    int32_t GetSessionStart(int32_t time) const { return SaturateTime(int64_t(time) - SinceStart(time)); } // at or before the time
    TimeSpan LastSessionBefore(int32_t time) const;                                                        // cut off at that time

private:
    int32_t SinceStart(int32_t time) const {
        const int32_t since = int32_t((int64_t(time) - m_start) % kSecondsPerDay);
        return since < 0 ? since + kSecondsPerDay : since;
    }

    int32_t m_start, m_length; // seconds
};

struct SessionSymbol {
    std::string_view base;
    SessionWindow window;
};
std::optional<SessionSymbol> ParseSessionSymbol(std::string_view symbol);
