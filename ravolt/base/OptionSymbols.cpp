#include "ravolt/base/OptionSymbols.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/SymbolText.h"

constexpr int kCentury = 2000, kDecade = 10;
constexpr size_t kMonthLetters = 3;

// In which this month comes next; today's counts.
static int NextYearWith(int month) {
    std::tm now{};
    LocalTime(Now(), now);
    return now.tm_year + 1900 + (month <= now.tm_mon);
}
static int ThisYear() { return NextYearWith(kMonthsPerYear); } // December is never over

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

OptionContract OptionOfName(const std::string& symbol) { return ParseOptionSymbol(DatedOptionOf(GetSymbolWithoutPrefix(symbol))); }

OptionContract ParseOptionTitle(const std::string& title) {
    if (title.find(')') != std::string::npos || title == "STOCK OPTIONS") return {};
    std::vector<std::string> words = Split(title, ' ', false);
    const bool dated = words.size() > 1;
    words.resize(4);
    const int yearMonth = dated ? MonthCodeToYearMonth(words[1]) : 0, month = yearMonth % 100;
    const int year = month && words[1].size() == kMonthLetters ? NextYearWith(month) : yearMonth / 100;
    return {words[0], year, month, words[3] == "Call", ParseDouble(words[2])};
}

std::string DatedOption(const OptionContract& option) {
    return DatedOption(option.root, option.year, option.month, option.strike, option.call ? kCall : kPut);
}

std::string FutureOfOption(const std::string& symbol) {
    const auto option = ParseSymbol(GetSymbolWithoutPrefix(symbol));
    if (!option || option->kind != kSymbolFutureOption) return "";
    const auto& future = std::get<FuturesParts>(option->parts);
    const char month = kFuturesMonthLetters[size_t(future.month - 1)];
    return Format("%s %c%d%s", option->root, month, future.GetYear() % kDecade, future.exchange.empty() ? "" : "-" + future.exchange);
}

std::string UnderlyingOfOption(const std::string& symbol) {
    const std::string stock = StockOfOption(GetSymbolWithoutPrefix(symbol));
    return stock.empty() ? FutureOfOption(symbol) : stock;
}

int MonthCodeToYearMonth(const std::string& code) {
    constexpr size_t kMostDigits = 4;
    const int year = kCentury + (code.size() > kMonthLetters ? ParseInt(code.substr(kMonthLetters, kMostDigits)) : 0);
    return year * 100 + MonthOfUpperName(Upper(code.substr(0, kMonthLetters)));
}

std::string FormatExpirationLabel(int month, int number) { return std::string(MonthName(month)) + std::to_string(number); }
