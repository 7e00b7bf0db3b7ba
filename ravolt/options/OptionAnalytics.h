// What the pricing library makes of one option. Plain numbers in and out; a price that is missing is 0.
#pragma once
#include <optional>
#include <span>

// What all options of a chain have in common. Days are numbered, and a day's part is that of 24 hours.
struct OptionMarket {
    double price = 0, previous = 0;   // of the underlying, and at the close before
    double rate = 0;                  // a fraction a year
    std::optional<double> volatility; // percent
    int day = 0, previousDay = 0;     // to which these prices belong
    double leftOfDay = 0;             // until the options' close
    bool isOpen = false;              // and the service tells it

    double DaysTo(int expiration) const { return expiration - day + leftOfDay; }
};

struct OptionQuote {
    bool call = false;
    double strike = 0;
    int daysLeft = 0;                  // 0 on its last day
    double days = 0, previousDays = 0; // from these prices to its end, and from the previous close
    double last = 0, bid = 0, ask = 0, bestBid = 0, bestAsk = 0, previous = 0;
    bool isOfDayBefore = false; // bid and ask, which say nothing about today's underlying

    double Middle() const { return (bid + ask) / 2; }
};

// Volatilities, their change, delta and the chance are percentages. What could not be worked out is missing.
struct OptionResults {
    using Value = std::optional<double>;
    Value daysLeft, intrinsicValue, timeValue;
    Value impliedVolatility, previousVolatility, volatilityChange;
    Value greeksValid; // 1 when there is a mean volatility, which the rest needs
    Value theoreticalValue, delta, gamma, theta, vega, rho, bidEdge, askEdge, inTheMoneyChance;
};

// In percent: the one with which the prices of these options agree best. So one that costs a cent, whatever the volatility, hardly counts;
// none when that is true of all.
std::optional<double> MeanVolatility(const OptionMarket& market, std::span<const OptionQuote> options);

double UnderlyingPrice(std::span<const OptionQuote> options, double rate); // that a call and a put of one strike tell; 0: there is no pair

OptionResults ComputeOptionAnalytics(const OptionMarket& market, const OptionQuote& option);
