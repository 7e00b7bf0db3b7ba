#include "quillmod/plugins/ticks/SessionWindow.h"
#include "quillmod/tables/SessionTimes.h"

#include "platform/core/include/Text.h"

#include <algorithm>

static int32_t SecondOfDay(int hhmm) {
    return std::clamp(hhmm / 100 * kSecondsPerHour + hhmm % 100 * kSecondsPerMinute, 0, kSecondsPerDay);
}

static bool IsTimeOfDay(int hhmm) { return hhmm <= 2400 && hhmm % 100 < 60; }

SessionWindow::SessionWindow(int start, int end) : m_start(SecondOfDay(start)), m_length(SecondOfDay(end) - m_start) {
    if (m_length <= 0) m_length += kSecondsPerDay;
    if (::IsWholeDay(start / 100, start % 100, end / 100, end % 100)) m_length = kSecondsPerDay;
}

TimeSpan SessionWindow::LastSessionBefore(int32_t time) const {
    const int32_t start = GetSessionStart(SaturateTime(int64_t(time) - 1));
    return {start, int32_t(std::min<int64_t>(time, int64_t(start) + m_length))};
}

std::optional<SessionSymbol> ParseSessionSymbol(std::string_view symbol) {
    constexpr size_t kLongestBase = 23, kDigits = 4;
    const auto digitsOf = [](std::string_view text) { return text.substr(0, text.find_first_not_of("0123456789")); };
    const size_t brace = symbol.find('{');
    if (brace == 0 || brace > kLongestBase) return {};
    const std::string_view window = symbol.substr(brace + 1), start = digitsOf(window);
    if (start.size() != kDigits || !window.substr(kDigits).starts_with('-')) return {};
    const std::string_view end = digitsOf(window.substr(kDigits + 1));
    if (end.size() != kDigits || !IsTimeOfDay(ParseInt(start)) || !IsTimeOfDay(ParseInt(end))) return {};
    return SessionSymbol{symbol.substr(0, brace), {ParseInt(start), ParseInt(end)}};
}
