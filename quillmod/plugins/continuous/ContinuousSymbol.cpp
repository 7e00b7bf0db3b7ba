#include "quillmod/plugins/continuous/ContinuousSymbol.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

std::optional<ContinuousSymbol> ParseContinuousSymbol(std::string_view symbol) {
    constexpr size_t kLongestPosition = 3, kLongestExchange = 3;
    const size_t blank = symbol.find(' ');
    if (blank == 0 || blank == symbol.npos) return {};
    const std::string_view tail = symbol.substr(blank + 1), position = tail.substr(0, tail.find('-'));
    const std::string_view exchange = tail.substr(std::min(position.size() + 1, tail.size()));
    if (position.size() > kLongestPosition || !position.ends_with('!')) return {};
    if (exchange.size() > kLongestExchange || !std::ranges::all_of(exchange, IsLetter)) return {};
    const int number = ParseInt(position);
    if (number < 1) return {};
    return ContinuousSymbol{symbol.substr(0, blank), exchange, number};
}

bool IsContinuousSymbol(std::string_view symbol) {
    return !symbol.starts_with('%') && !symbol.starts_with('#') && ParseContinuousSymbol(symbol);
}

ContractFormat ContractFormatOf(std::string_view contract) {
    const size_t blank = contract.find(' ');
    const std::string_view code = blank == contract.npos ? contract : contract.substr(blank + 1);
    return !code.empty() && IsLetter(code[0]) ? ContractFormat::MonthFirst : ContractFormat::YearFirst;
}
