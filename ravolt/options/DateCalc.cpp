#include "ravolt/options/DateCalc.h"

#include "client/include/ArkwellClient.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <chrono>

namespace {

namespace chrono = std::chrono;

constexpr chrono::sys_days kDayZero = chrono::year(0) / 12 / 31;
constexpr int kLastYear = int(chrono::year::max()), kFriday = 5, kExpirationWeek = 3;
constexpr size_t kCodeLetters = 3;
constexpr char kDigits[] = "0123456789";

chrono::year_month_day DateOf(int year, int month, int day) { return chrono::year(year) / month / day; }

int ThirdFriday(int year, int month) {
    int day = 1;
    DateCalc_NthWeekdayOfMonth(year, month, day, kFriday, kExpirationWeek);
    return day;
}

// Where the options trade: in Asia their last day ends in the middle of the session.
struct Date {
    int year, month, day;
};
Date MarketDay() {
    Date today;
    pArkwellClient->GetServerETime().GetYMD(today.year, today.month, today.day);
    return today;
}

// "160109": the number of digits tells how many are the day's and the month's.
bool SplitDigits(std::string_view digits, int& year, int& month, int& day) {
    constexpr size_t kShortest = 3;
    constexpr std::pair<size_t, size_t> kWidths[] = {{1, 1}, {1, 1}, {1, 2}, {2, 2}, {1, 2}, {2, 2}};
    if (digits.size() < kShortest || digits.size() >= kShortest + std::size(kWidths)) return false;
    const auto [ofDay, ofMonth] = kWidths[digits.size() - kShortest];
    day = ParseInt(digits.substr(0, ofDay));
    month = ParseInt(digits.substr(ofDay, ofMonth));
    year = ParseInt(digits.substr(ofDay + ofMonth));
    return true;
}

// "16 Jan 2009", "16/1/2009"
bool SplitParts(std::string_view text, int& year, int& month, int& day) {
    const size_t dayEnd = text.find_first_not_of(kDigits), yearStart = text.find_last_not_of(kDigits) + 1;
    day = ParseInt(text.substr(0, dayEnd));
    year = ParseInt(text.substr(yearStart));
    std::string_view middle = text.substr(dayEnd, yearStart - dayEnd);
    while (!middle.empty() && !std::isalnum(uint8_t(middle.front()))) middle.remove_prefix(1);
    while (!middle.empty() && !std::isalnum(uint8_t(middle.back()))) middle.remove_suffix(1);
    if (middle.empty()) return false;
    month = AllDigits(middle) ? ParseInt(middle) : DateCalc_DecodeMonth(middle, middle.size());
    return true;
}

} // namespace

bool DateCalc_IsLeapYear(int year) { return chrono::year(year).is_leap(); }

int DateCalc_YearToDays(int year) { return DateCalc_DateToDays(year, 12, 31); }

bool DateCalc_CheckDate(int year, int month, int day) {
    return year >= 1 && year <= kLastYear && month >= 1 && month <= kMonthsPerYear && day >= 1 && day <= 31
           && DateOf(year, month, day).ok();
}

int DateCalc_DateToDays(int year, int month, int day) {
    return DateCalc_CheckDate(year, month, day) ? int((chrono::sys_days(DateOf(year, month, day)) - kDayZero).count()) : 0;
}

int DateCalc_DayOfWeek(int year, int month, int day) {
    const int number = DateCalc_DateToDays(year, month, day);
    return number ? (number - 1) % kDaysPerWeek + 1 : 0;
}

int DateCalc_DeltaDays(int year1, int month1, int day1, int year2, int month2, int day2) {
    return DateCalc_DateToDays(year2, month2, day2) - DateCalc_DateToDays(year1, month1, day1);
}

bool DateCalc_AddDeltaDays(int& year, int& month, int& day, int delta) {
    const int64_t start = DateCalc_DateToDays(year, month, day), end = start + delta;
    if (!start || end < 1 || end > DateCalc_YearToDays(kLastYear)) return false;
    const chrono::year_month_day date = kDayZero + chrono::days(end);
    year = int(date.year());
    month = int(unsigned(date.month()));
    day = int(unsigned(date.day()));
    return true;
}

bool DateCalc_NthWeekdayOfMonth(int& year, int& month, int& day, int weekday, int n) {
    const int first = DateCalc_DayOfWeek(year, month, 1), asked = month;
    if (!first || weekday < 1 || weekday > kDaysPerWeek || n < 1 || n > 5) return false;
    day = 1;
    const int toFirstOfThem = (weekday - first + kDaysPerWeek) % kDaysPerWeek;
    return DateCalc_AddDeltaDays(year, month, day, toFirstOfThem + kDaysPerWeek * (n - 1)) && month == asked;
}

int DateCalc_DecodeMonth(std::string_view text, size_t length) {
    constexpr std::string_view kNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                           "July",    "August",   "September", "October", "November", "December"};
    if (text.size() < length) return 0;
    int found = 0;
    for (int month = 1; month <= kMonthsPerYear; ++month) {
        if (CompareNoCase(kNames[month - 1].substr(0, length), text.substr(0, length)) != 0) continue;
        if (found) return 0;
        found = month;
    }
    return found;
}

bool DateCalc_DecodeDateDMY(std::string_view text, int& year, int& month, int& day) {
    const size_t first = text.find_first_of(kDigits);
    if (first == std::string_view::npos) return false;
    text = text.substr(first, text.find_last_of(kDigits) + 1 - first);
    if (!(AllDigits(text) ? SplitDigits(text, year, month, day) : SplitParts(text, year, month, day))) return false;
    if (year < 100) year += 1900;
    return DateCalc_CheckDate(year, month, day);
}

int DateCalc_Today() {
    const auto [year, month, day] = MarketDay();
    return DateCalc_DateToDays(year, month, day);
}

int DateCalc_DayOfStored(uint32_t date) {
    constexpr int kMonths = 10000, kDays = 100;
    return DateCalc_DateToDays(int(date / kMonths), int(date / kDays % kDays), int(date % kDays));
}

int DateCalc_OptionExpiration(int year, int month) { return DateCalc_DateToDays(year, month, ThirdFriday(year, month)); }

int DateCalc_DaysToOptionExpirationFrom(std::string_view code, std::string* text, int year, int month, int day) {
    const int ofOption = DateCalc_DecodeMonth(code, kCodeLetters);
    const int inYear = code.size() > kCodeLetters ? 2000 + ParseInt(code.substr(kCodeLetters, 4)) : year + (ofOption < month);
    const int friday = ThirdFriday(inYear, ofOption);
    if (text) *text = Format("%.4d-%.2d-%.2d", inYear, ofOption, friday);
    return DateCalc_DeltaDays(year, month, day, inYear, ofOption, friday);
}

int DateCalc_DaysToOptionExpiration(std::string_view code, std::string* text) {
    const auto [year, month, day] = MarketDay();
    return code.empty() ? 0 : DateCalc_DaysToOptionExpirationFrom(code, text, year, month, day);
}
