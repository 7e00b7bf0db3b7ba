#include "ravolt/options/OptionSymbols.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/SymbolText.h"

constexpr int kCentury = 2000, kDecade = 10;

static int ThisYear() {
    std::tm now{};
    LocalTime(Now(), now);
    return now.tm_year + 1900;
}

OptionContract ParseOptionSymbol(const std::string& symbol) {
    constexpr size_t kRootAt = 2, kLetterAt = 2;
    const size_t blank = symbol.find(' ');
    if (!IsOptionSymbol(symbol) || blank == std::string::npos) return {};
    const std::string_view code = std::string_view(symbol).substr(blank + 1);
    if (code.size() <= kLetterAt || !AllDigits(code.substr(0, kLetterAt))) return {};
    const int letter = code[kLetterAt] - 'A'; // the months of calls, then those of puts
    if (letter < 0 || letter >= 2 * kMonthsPerYear) return {};

    int year = kCentury + ParseInt(code.substr(0, kLetterAt));
    for (const int now = ThisYear(); year < now;) year += kDecade;
    return {symbol.substr(kRootAt, blank - kRootAt), year, letter % kMonthsPerYear + 1, letter < kMonthsPerYear,
            ParseDouble(code.substr(kLetterAt + 1))};
}

OptionContract ParseOptionTitle(const std::string& title) {
    if (title.find(')') != std::string::npos || title == "STOCK OPTIONS") return {};
    std::vector<std::string> words = Split(title, ' ', false);
    const bool dated = words.size() > 1;
    words.resize(4);
    const int yearMonth = dated ? MonthCodeToYearMonth(words[1]) : 0;
    return {words[0], yearMonth / 100, yearMonth % 100, words[3] == "Call", ParseDouble(words[2])};
}

int MonthCodeToYearMonth(const std::string& code) {
    constexpr size_t kLetters = 3, kMostDigits = 4;
    const int year = kCentury + (code.size() > kLetters ? ParseInt(code.substr(kLetters, kMostDigits)) : 0);
    return year * 100 + MonthOfUpperName(Upper(code.substr(0, kLetters)));
}

std::string FormatExpirationLabel(int month, int number) { return std::string(MonthName(month)) + std::to_string(number); }
