#include "ravolt/base/IntervalText.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

bool IsIntervalText(const std::string& text) {
    if (StartsWithDigit(text)) return AllDigits(text);
    const std::string word = Upper(text);
    if (word == "DAY") return true;
    return std::ranges::any_of(kUsualIntervals,
                               [&](const char* interval) { return !IsDigit(*interval) && Upper(interval).starts_with(word); });
}

// Who means months types one letter, or the word.
bool IsRatherSymbol(const std::string& text) {
    constexpr size_t kPartOfWord = 4;
    return text.size() > 1 && text.size() < kPartOfWord && std::ranges::all_of(text, IsLetter);
}

bool HasTimeUnit(const std::string& text) {
    constexpr const char* kUnits[] = {"SECONDS", "SECS", "MINUTES", "MINS", "HOURS", "HRS", "DAYS", "WEEKS", "WKS", "MONTHS"};
    const size_t end = std::min(text.find_first_not_of("0123456789"), text.size());
    const std::string unit = Upper(text.substr(end));
    return end > 0 && !unit.empty() && std::ranges::any_of(kUnits, [&](const std::string& word) { return word.starts_with(unit); });
}

std::string IntervalRefusal(const std::string& text) {
    const bool isSlip = text.starts_with("00") && ParseInt(text) == 0; // for 10 or 60; a single 0 means ticks
    if (isSlip || !IsIntervalText(text))
        return text
               + " is no interval. It is a number of minutes, or the first letter of Daily, Weekly, Monthly, Quarterly, Yearly or Tick.";
    if (ParseInt(text) > kMinutesPerDay) return Format("%s minutes are more than a day. An interval has at most %d.", text, kMinutesPerDay);
    return "";
}
