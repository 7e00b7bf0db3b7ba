#include "ECommon/Currency.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr struct {
    std::string_view letters, name;
} kNamed[] = {{"", ""}, {"", "none"}, {"USD", "$US"}, {"CAD", "$CD"}, {"EUR", "EUR"}, {"MXN", "$MX"}, {"GBP", "GBP"}, {"JPY", "JPY"}};

// All others are numbered by their letters, since any two may make a pair.
constexpr uint16_t kFirstByLetters = 100;
constexpr int kAlphabet = 26;

} // namespace

uint16_t CurrencyCode(std::string_view letters) {
    const std::string wanted = Upper(letters);
    if (wanted.size() != 3 || !std::ranges::all_of(wanted, IsUpper)) return kNoCurrency;
    const auto named = std::ranges::find(kNamed, wanted, [](const auto& row) { return row.letters; });
    if (named != std::end(kNamed)) return uint16_t(named - std::begin(kNamed));
    int number = 0;
    for (const char letter : wanted) number = number * kAlphabet + (letter - 'A');
    return uint16_t(kFirstByLetters + number);
}

std::string CurrencyName(uint32_t code) {
    if (code < std::size(kNamed)) return std::string(kNamed[code].name);
    if (code < kFirstByLetters || code >= kFirstByLetters + kAlphabet * kAlphabet * kAlphabet) return "";
    const uint32_t number = code - kFirstByLetters;
    return {char('A' + number / kAlphabet / kAlphabet), char('A' + number / kAlphabet % kAlphabet), char('A' + number % kAlphabet)};
}
