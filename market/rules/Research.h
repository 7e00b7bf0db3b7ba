// What the content service knows of a stock: returns and averages of its past closes, dividends, ratios and ownership. It agrees with
// the stock's quote, and changes when a session opens. PelText/misc.tab tells clients of the same datasets and codes.
#pragma once
#include "market/rules/Listing.h"

struct ResearchValue {
    const char* code;
    std::string text;
};

std::vector<ResearchValue> Research(std::string_view dataset, const Listing& stock, int64_t now); // none for an unknown dataset
