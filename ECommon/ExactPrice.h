// Prices that a user has typed, with more digits than the quote's units may have: the average of several purchases.
#pragma once
#include "platform/core/include/TypedNumber.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

NumberMarks TypedMarks(uint8_t priceType); // how people part the digits of a price that they type
bool MayMeanThousands(std::string_view typed, uint8_t priceType, NumberMarks desktop = DesktopMarks()); // 1.130, read as a fraction
std::optional<double> ReadExactPrice(std::string_view typed, uint8_t type);                             // takes the same texts as ReadPrice
std::string ExactPriceToText(double price, uint8_t type); // as the quote writes it, when that has all its digits
