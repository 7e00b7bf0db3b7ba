// How prices of an instrument are written: the formats that Specs.tab names, from "FL2" to bond notations.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

struct PriceFormatOptions {
    int32_t m_omitSeparator = 1; // no decimal point, no apostrophe
    int32_t m_extraDecimals = 0; // decimals that the value has beyond the format's
    int32_t m_fractionText = 0;  // reduced fractions
};

using PriceFormatter = std::string (*)(double price, int baseCode, const PriceFormatOptions& options);

std::string FormatGeneralPrice(double price, int baseCode, const PriceFormatOptions& options);

struct PriceFormat {
    int32_t denominator = 0; // price units in one whole
    PriceFormatter formatter = FormatGeneralPrice;
};
void SetPriceFormat(PriceFormat& format, std::string_view text); // an unknown text leaves the formatter
int GetPriceFormatIndex(std::string_view text);                  // the number under which hosts know a format; -1 for others
