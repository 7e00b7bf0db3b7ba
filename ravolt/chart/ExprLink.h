// How a window follows the symbols and intervals of others, and the merging of expressions that comes with it. Charts and tabular windows
// share it.
#pragma once
#include <string>

enum SymbolLink { kLinkNever = 0, kLinkWhenActive = 1, kLinkAlways = 2, kLinkCalls = 4, kLinkPuts = 5 };

struct ExprLink {
    int16_t m_nSymbolLink = kLinkWhenActive, m_nIntervalLink = kLinkWhenActive; // interval: 0 and 3 never

    struct Wanted {
        bool symbol, interval;
    };
    Wanted Wants(bool forced, bool linkOnly, bool active) const;
};

// The symbol of `text` with the interval of `current`, or the other way round. False when that is `current` itself.
bool MergeExprParts(bool takeSymbol, std::string& out, const std::string& text, const std::string& current);
bool BuildPairExpression(std::string& out, const std::string& request, int mode); // 1 first, 2 second, 3 ratio, 4 spread
size_t FindTopLevelComma(const std::string& text);                                // outside round brackets; npos when there is none
