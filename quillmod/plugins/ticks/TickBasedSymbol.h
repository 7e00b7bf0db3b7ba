// Symbols that ask for tick-based bars, like "XYZ,100,T,false": the underlying, the size of a bar, its kind, and whether ticks with type
// bits are left out.
#pragma once
#include "quillmod/include/IBarSet.h"

#include <optional>
#include <string_view>

struct TickBasedSymbol {
    std::string_view underlying; // into the text that was read; it may hold commas itself
    double value = 0;
    IBar::EINTERVAL interval{};
    bool filtered = false;
};

std::optional<TickBasedSymbol> ParseTickBasedSymbol(std::string_view symbol);
