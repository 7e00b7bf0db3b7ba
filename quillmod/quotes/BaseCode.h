// Prices as whole numbers with a one-letter code, as many feed records hold them.
#pragma once
#include <cstdint>

double BaseCodeToPrice(int32_t value, char code);
int32_t PriceToBaseCode(double price, char code);
double BaseCodeUnit(char code); // what one unit is worth; 0.01 for an unknown code
constexpr bool IsBaseCode(char code) { return code != 0 && uint8_t(code) != 0x80; }
