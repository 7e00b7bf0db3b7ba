// The stocks that hot lists rank and industry lists name, and the sectors and industries into which all stocks fall.
#pragma once
#include <span>
#include <string>
#include <vector>

struct Industry {
    int code; // its first two digits are those of its sector
    const char* name;

    int SectorCode() const { return code / 100; }
    const char* SectorName() const;
};

std::span<const Industry> Industries();
const Industry& IndustryOf(std::string_view stock);
const std::vector<std::string>& RankedStocks(); // in alphabetical order
