#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/TickPlayback.h"

#include <algorithm>

static std::string_view Behind(std::string_view text, char separator) {
    const size_t at = text.find(separator);
    return at == text.npos ? "" : text.substr(at + 1);
}

// Of "month/day/year"; 0 when that is no date.
static int64_t LocalMidnight(std::string_view text) {
    constexpr int kLastYear = 9999;
    const int month = ParseInt(text), day = ParseInt(Behind(text, '/'));
    int year = ParseInt(Behind(Behind(text, '/'), '/'));
    std::tm today{};
    if (year == 0 && LocalTime(Now(), today)) year = today.tm_year + 1900;
    if (year < 100) year += 2000;
    if (year < 1900 || year > kLastYear || month < 1 || month > 12 || day < 1 || day > 31) return 0;
    return std::max<int64_t>(MakeLocal({.tm_mday = day, .tm_mon = month - 1, .tm_year = year - 1900, .tm_isdst = -1}), 0);
}

TickPlaybackFastForward::TickPlaybackFastForward(const char* given) {
    const std::string_view text = given ? given : "";
    if (text.find('/') != text.npos) {
        m_mode = Mode::Date;
        m_value = LocalMidnight(text);
    } else if (text.find(':') != text.npos) {
        m_mode = Mode::TimeOfDay;
        m_value = int64_t(ParseInt(text)) * 60 + ParseInt(Behind(text, ':'));
    } else {
        m_value = ParseInt(text);
    }
}

bool TickPlaybackFastForward::IsValid() const {
    constexpr int kMostMinutes = 10000;
    switch (m_mode) {
    case Mode::Minutes: return m_value >= 1 && m_value <= kMostMinutes;
    case Mode::TimeOfDay: return m_value >= 0;
    case Mode::Date: return m_value != 0;
    }
    return false;
}

bool TickPlaybackFastForward::TimeElapsed(int64_t start, int64_t now) const {
    std::tm local{};
    switch (m_mode) {
    case Mode::Minutes: return (now - start) / 60 >= m_value;
    case Mode::TimeOfDay: return !LocalTime(now, local) || local.tm_hour * 60 + local.tm_min >= m_value;
    case Mode::Date: return now >= m_value;
    }
    return true;
}
