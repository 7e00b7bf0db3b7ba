// The units of time and the names of months and weekdays. Months count from 1.
#pragma once
#include <string_view>

constexpr int kSecondsPerMinute = 60, kSecondsPerHour = 3600, kSecondsPerDay = 86400;
constexpr int kMinutesPerHour = 60, kMinutesPerDay = 1440;
constexpr int kDaysPerWeek = 7, kDaysPerYear = 365, kMonthsPerYear = 12;

constexpr std::string_view kWeekdayNames[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

namespace calendar_detail {

constexpr std::string_view kNames = "JanFebMarAprMayJunJulAugSepOctNovDec", kUpperNames = "JANFEBMARAPRMAYJUNJULAUGSEPOCTNOVDEC";
constexpr size_t kNameLength = 3;

constexpr std::string_view NameIn(std::string_view names, int month) {
    return month >= 1 && month <= kMonthsPerYear ? names.substr(size_t(month - 1) * kNameLength, kNameLength) : "";
}

constexpr int MonthIn(std::string_view names, std::string_view name) {
    for (int month = 1; month <= kMonthsPerYear; ++month)
        if (NameIn(names, month) == name) return month;
    return 0;
}

} // namespace calendar_detail

// "Jan", and "JAN" as symbols spell it; empty for a number that is no month.
constexpr std::string_view MonthName(int month) { return calendar_detail::NameIn(calendar_detail::kNames, month); }
constexpr std::string_view UpperMonthName(int month) { return calendar_detail::NameIn(calendar_detail::kUpperNames, month); }

// The way back, for exactly that spelling; 0 for any other text.
constexpr int MonthOfName(std::string_view name) { return calendar_detail::MonthIn(calendar_detail::kNames, name); }
constexpr int MonthOfUpperName(std::string_view name) { return calendar_detail::MonthIn(calendar_detail::kUpperNames, name); }

// The exchanges' letters for the delivery months of futures, from January on.
constexpr std::string_view kFuturesMonthLetters = "FGHJKMNQUVXZ";

// 0 for a letter that names no month.
constexpr int FuturesMonthOf(char letter) {
    const size_t place = kFuturesMonthLetters.find(letter);
    return place == std::string_view::npos ? 0 : int(place) + 1;
}
