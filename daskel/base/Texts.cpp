#include "daskel/base/Texts.h"

#include "daskel/base/CmdLine.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

namespace {

std::string_view AddressOf(std::string_view text) { return text.substr(0, text.find_first_of("( ")); }

} // namespace

std::string_view After(std::string_view text, char mark) {
    const size_t at = text.find(mark);
    return at == std::string_view::npos ? std::string_view() : text.substr(at + 1);
}

std::string FormatFixed(double value, int decimals) {
    constexpr int kMostDecimals = 9;
    const std::string text = Format(Format("%%.%df", decimals >= 0 && decimals <= kMostDecimals ? decimals : 1), value);
    return decimals < 0 ? std::string(Before(text, '.')) : text;
}

int32_t StringToInt(std::string_view text) { return text.size() < 20 ? ParseInt(text) : 0; }

int32_t StringToLong(std::string_view text) { return text.size() <= 30 ? ParseInt(text) : 0; }

std::vector<std::string> SplitToArray(std::string_view text, char separator, size_t most) {
    std::vector<std::string> parts;
    if (text.empty()) return parts;
    for (; parts.size() + 1 < most && Contains(text, separator); text = After(text, separator)) parts.emplace_back(Before(text, separator));
    parts.emplace_back(text);
    return parts;
}

std::string_view GetParenthesizedArgument(std::string_view text) {
    const std::string_view rest = After(text, '(');
    return Contains(rest, ')') ? Before(rest, ')') : std::string_view();
}

bool IsValidDateTime(int year, int month, int day, int hour, int minute, int second) {
    const auto within = [](int value, int least, int most) { return value >= least && value <= most; };
    return within(year, 1980, 2035) && within(month, 1, 12) && within(day, 1, 31) && within(hour, 0, 23) && within(minute, 0, 59)
           && within(second, 0, 59);
}

int64_t ShiftTimeByDays(int64_t time, int days) {
    constexpr int kMostDays = 30;
    return std::abs(days) > kMostDays ? -1 : time + int64_t(days) * kSecondsPerDay;
}

int64_t TimeOfDayOnDate(int64_t time, int hour, int minute) {
    std::tm parts;
    if (!LocalTime(time, parts)) return 0;
    parts.tm_hour = hour >= 0 && hour <= 23 ? hour : 0;
    parts.tm_min = minute >= 0 && minute < kMinutesPerHour ? minute : 0;
    parts.tm_sec = 0;
    parts.tm_isdst = -1;
    return MakeLocal(parts);
}

std::string FormatDateTime(int64_t time, TimeText mode, int offsetMinutes) {
    std::tm parts;
    if (!IsValidTimeValue(time) || !LocalTime(ShiftTimeByMinutes(time, offsetMinutes), parts)) return "?";
    if (mode == TimeText::DateAndTime) return FormatTime("%x %X", parts);
    return FormatTime(mode == TimeText::Date ? "%x" : "%X", parts);
}

bool IsLoopbackText(std::string_view text) { return AddressOf(text) == "127.0.0.1" || !CompareNoCase(AddressOf(text), "LOCALHOST"); }

bool IsLocalAddress(std::string_view text) {
    if (IsLoopbackText(text)) return true;
    for (const std::string& own : LocalAddresses()) {
        WriteLog("HostByNameAddressList: " + own);
        if (own == AddressOf(text)) return true;
    }
    return false;
}
