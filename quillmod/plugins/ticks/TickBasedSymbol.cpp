#include "quillmod/plugins/ticks/TickBasedSymbol.h"

#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr struct Kind {
    char letter;
    IBar::EINTERVAL interval;
} kKinds[] = {{'T', IBar::kTicks}, {'S', IBar::kSeconds}, {'V', IBar::kVolume}, {'P', IBar::kPriceChange}, {'R', IBar::kRange}};

// Digits, with at most one other character between them.
bool IsValue(std::string_view text) {
    constexpr std::string_view kDigits = "0123456789";
    const size_t other = text.find_first_not_of(kDigits);
    if (other == text.npos) return !text.empty();
    return other > 0 && other + 1 < text.size() && other == text.find_last_not_of(kDigits);
}

// `flag` is the place of the comma before the last field.
std::optional<TickBasedSymbol> ReadFieldsBefore(std::string_view symbol, size_t flag) {
    const bool filtered = symbol.substr(flag + 1).starts_with("true");
    if ((!filtered && !symbol.substr(flag + 1).starts_with("false")) || flag < 3 || symbol[flag - 2] != ',') return {};
    const auto kind = std::ranges::find(kKinds, symbol[flag - 1], &Kind::letter);
    const size_t comma = symbol.rfind(',', flag - 3);
    if (kind == std::end(kKinds) || comma == symbol.npos || comma == 0) return {};
    const std::string_view value = symbol.substr(comma + 1, flag - 3 - comma);
    if (!IsValue(value)) return {};
    return TickBasedSymbol{symbol.substr(0, comma), ParseDouble(value), kind->interval, filtered};
}

} // namespace

std::optional<TickBasedSymbol> ParseTickBasedSymbol(std::string_view symbol) {
    for (size_t comma = symbol.rfind(','); comma != symbol.npos && comma > 0; comma = symbol.rfind(',', comma - 1))
        if (const auto read = ReadFieldsBefore(symbol, comma)) return read->value != 0 ? read : std::nullopt;
    return {};
}
