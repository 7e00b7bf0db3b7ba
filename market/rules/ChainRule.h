// Which options an underlying has.
#pragma once
#include <algorithm>
#include <iterator>
#include <string_view>

struct ChainRule {
    std::string_view root;
    int months = 4, leaps = 0; // the next months, and Januarys that are more than a year away
    int strikes = 13;
    double step = 5;
    int life = 130, januaryLife = 900; // days
    bool longNames = false;            // "O:WIDE 17A200"; the letters of the short ones would not tell so many apart
};
inline constexpr ChainRule kUsualChain;
inline constexpr ChainRule kOwnChains[] = {
    {.root = "WIDE", .months = 8, .leaps = 2, .strikes = 50, .step = 2.5, .life = 400, .januaryLife = 1200, .longNames = true},
    {.root = "$INDU", .step = 100, .longNames = true},
};

inline const ChainRule& ChainRuleOf(std::string_view root) {
    const auto own = std::ranges::find(kOwnChains, root, &ChainRule::root);
    return own != std::end(kOwnChains) ? *own : kUsualChain;
}
