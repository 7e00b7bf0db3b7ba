#include "quillmod/base/TextSplit.h"

#include <algorithm>

static constexpr size_t kLongestSymbol = 63;

void SplitTokens(std::string_view text, std::vector<std::string>& out, std::string_view delimiters) {
    for (size_t start = 0; (start = text.find_first_not_of(delimiters, start)) != text.npos;) {
        const size_t end = std::min(text.find_first_of(delimiters, start), text.size());
        out.emplace_back(text.substr(start, end - start));
        start = end;
    }
}

SymbolText SplitSymbolText(std::string_view symbol) {
    SymbolText parts;
    if (symbol.empty() || symbol.size() > kLongestSymbol) return parts;

    const size_t rootEnd = std::min(symbol.find(' ') != symbol.npos ? symbol.find(' ') : symbol.find_first_of("-="), symbol.size());
    std::string_view ending = symbol.substr(rootEnd);
    parts.root = symbol.substr(0, rootEnd);
    if (ending.starts_with(' ')) {
        ending.remove_prefix(1);
        if (ending.size() >= 2) {
            parts.hasTwo = true;
            parts.first = ending[0];
            parts.second = ending[1];
        }
        if (ending.size() >= 3) {
            parts.hasThird = true;
            parts.third = ending[2];
        }
    }
    const auto equals = std::ranges::find(ending, '=');
    parts.equals.assign(equals, ending.end());
    parts.dash.assign(std::find(ending.begin(), equals, '-'), equals);
    parts.base = parts.root + parts.dash;
    parts.full = parts.base + parts.equals;
    return parts;
}
