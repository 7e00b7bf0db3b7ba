// What callers ask of the pricing library: a fixed record in, one number out. Every request writes kPricingError when it fails.
// The formulas divide by the time, the volatility and the prices: where one of these is zero, as on an option's last day, a request may
// answer true with infinity or not-a-number, so ask std::isfinite before you sum. Intrinsic value and premium are always good.
// The library is found by name, and these names are its interface.
#pragma once
#include <cstdint>

constexpr double kPricingError = -1e40;

// Prices in currency units, rates as fractions a year, time in calendar days.
struct VantriqData {
    double underlyingBid, underlyingAsk, underlyingLast;
    double optionBid, optionAsk;
    double rate, carry; // carry: the rate less a continuous dividend yield
    double strike;
    double volatility; // percent a year
    int32_t daysToExpiration;
    char type;           // 'c' or 'p' in either case
    uint32_t validFlags; // 1: optionBid counts, 2: optionAsk counts
};

struct VolatilityData {
    double underlyingBid, underlyingAsk;
    double rate;
    int32_t daysToExpiration; // of all six
    struct {
        char type;
        double bid, ask, strike;
    } options[6];
};

enum VantriqRequest {
    kTheoreticalPrice = 1,
    kImpliedVolatility, // percent
    kDelta,             // percent, -100 to 100
    kGamma,             // change of delta for one unit of the underlying's price
    kTheta,             // a calendar day
    kVega,              // a point of volatility
    kRho,               // a point of the rate
    kIntrinsicValue,
    kPremium,
    kEdge // validFlags 1: of the bid, 2: of the ask
};

extern "C" {
bool Kvr_VantriqInit(int version); // the interface version that the caller was built for; older than 4 is refused
void Kvr_VantriqExit();
void Kvr_VantriqGetVersion(char* buffer, unsigned int size); // an empty text when it does not fit
bool Kvr_VantriqRequestAnalytics(int request, VantriqData* data, double* out);
bool Kvr_VantriqRequestAnalytics2(int request, VantriqData* data, double* out); // implied volatility from the last trade
bool Kvr_VantriqRequestVolatility(VolatilityData* data, double* out);           // the mean implied volatility of six options
}
