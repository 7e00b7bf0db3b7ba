// Prices as whole numbers with a one-letter code, as many feed records hold them.
#pragma once
#include <cstdint>

double BaseCodeToPrice(int32_t value, char code);
int32_t PriceToBaseCode(double price, char code); // cuts off what is less than a unit
bool IsKnownBaseCode(char code);                  // all others count whole units
double BaseCodeUnit(char code);                   // what one unit is worth; 0.01 for an unknown code
constexpr bool IsBaseCode(char code) { return code != 0 && uint8_t(code) != 0x80; }

struct EncodedPrice {
    enum Rounding { TooLarge = -1, Exact, RoundedUp, RoundedDown };
    int32_t units = 0; // 0 for a price that is too large
    Rounding rounding = Exact;
    bool IsExact() const { return rounding == Exact; }
};
EncodedPrice EncodePrice(double price, char code); // to the nearest unit

// Both are for the lower-case codes, which count plain units.
bool IsCoarserBaseCode(char code, char than);
char ReduceBaseCode(char code, double price); // the coarsest code of its family in which the price is still exact
