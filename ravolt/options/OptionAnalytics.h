// What the pricing library makes of one option. Plain numbers in and out; a price that is missing is 0.
#pragma once
#include <optional>

// What all options of a chain have in common.
struct OptionMarket {
    double bid = 0, ask = 0, last = 0, previous = 0; // of the underlying
    double rate = 0;                                 // a fraction a year
    std::optional<double> volatility;                // percent

    double Price() const { return bid > 0 && ask > 0 ? (bid + ask) / 2 : last; }
};

struct OptionQuote {
    bool call = false;
    double strike = 0;
    int daysLeft = 0; // 0 on its last day
    double last = 0, bid = 0, ask = 0, bestBid = 0, bestAsk = 0, previous = 0;
};

// Volatilities, their change, delta and the chance are percentages. What could not be worked out is missing.
struct OptionResults {
    using Value = std::optional<double>;
    Value daysLeft, intrinsicValue, timeValue;
    Value impliedVolatility, previousVolatility, volatilityChange;
    Value greeksValid; // 1 when there is a mean volatility, which the rest needs
    Value theoreticalValue, delta, gamma, theta, vega, rho, bidEdge, askEdge, inTheMoneyChance;
};

// In percent, from six options. One whose price no volatility explains, such as a cent too little deep in the money, doesn't count.
struct VolatilityData;
std::optional<double> MeanVolatility(const VolatilityData& data);

OptionResults ComputeOptionAnalytics(const OptionMarket& market, const OptionQuote& option);
