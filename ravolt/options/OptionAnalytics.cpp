#include "ravolt/options/OptionAnalytics.h"

#include "platform/core/include/Calendar.h"
#include "vantriq/include/Requests.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Value = OptionResults::Value;

constexpr double kCarryOfRate = 0.7, kCent = 0.01, kPercent = 100;
constexpr double kNoCarry = 1e-12; // the library takes exactly 0 for an option on a future, whose rho is another
constexpr uint32_t kOfBid = 1;

Value Finite(double value) { return std::isfinite(value) ? Value(value) : std::nullopt; }
Value Scaled(Value value, double factor) { return value ? Value(*value * factor) : std::nullopt; }

// The library counts whole days, and the last ones are told by their hours. So it is asked about a single day, with the interest and the
// movement of the whole time: that has the same price, and the sensitivities to time, volatility and rate follow from it.
class Pricing {
public:
    Pricing(const OptionMarket& market, const OptionQuote& option, double price, double days)
        : m_days(days), m_movement(std::sqrt(days)), m_data{.underlyingBid = price,
                                                            .underlyingAsk = price,
                                                            .underlyingLast = price,
                                                            .rate = market.rate * days,
                                                            .carry = (market.rate != 0 ? kCarryOfRate * market.rate : kNoCarry) * days,
                                                            .strike = option.strike,
                                                            .volatility = market.volatility.value_or(0) * m_movement,
                                                            .daysToExpiration = 1,
                                                            .type = option.call ? 'C' : 'P'} {}

    // None for a price that no volatility explains, where the library answers 0.
    Value ImpliedVolatility(double optionPrice) {
        m_data.optionBid = optionPrice;
        const Value volatility = optionPrice > 0 ? Ask(kImpliedVolatility) : std::nullopt;
        return volatility > 0.0 ? Scaled(volatility, 1 / m_movement) : std::nullopt;
    }
    void SetVolatility(double percent) { m_data.volatility = percent * m_movement; }
    double Underlying() const { return m_data.underlyingLast; }
    Value TheoreticalPrice() { return Ask(kTheoreticalPrice); }
    Value Delta() { return Ask(kDelta); }
    Value Gamma() { return Ask(kGamma); }
    Value Theta() { return Scaled(Ask(kTheta), 1 / m_days); }
    Value Vega() { return Scaled(Ask(kVega), m_movement); }
    Value Rho() { return Scaled(Ask(kRho), m_days); }
    Value InTheMoneyChance() const {
        const double swing = m_data.volatility / kPercent / std::sqrt(double(kDaysPerYear));
        const double d2 = (std::log(m_data.underlyingLast / m_data.strike) + m_data.carry / kDaysPerYear) / swing - swing / 2;
        return Finite(kPercent * std::erfc((m_data.type == 'C' ? -d2 : d2) / std::numbers::sqrt2) / 2);
    }

private:
    Value Ask(VantriqRequest request) {
        m_data.validFlags = kOfBid;
        double answer;
        return Kvr_VantriqRequestAnalytics(request, &m_data, &answer) ? Finite(answer) : std::nullopt;
    }

    double m_days, m_movement;
    VantriqData m_data;
};

// With the underlying's price at the time of the option's quote.
Pricing PricingOfQuote(const OptionMarket& market, const OptionQuote& option) {
    if (option.isOfDayBefore && market.previous > 0) return {market, option, market.previous, option.previousDays};
    return {market, option, market.price, option.days};
}

// None for a price that hardly depends on it: a cent, half a percent of interest or the underlying's next trade, and it would be quite
// another.
Value ToldVolatility(Pricing pricing, double optionPrice) {
    constexpr double kMostPoints = 5, kUnsureInterest = 0.5, kTradeToTrade = 3e-5; // 30 cents of an index at 10,000
    const Value volatility = pricing.ImpliedVolatility(optionPrice);
    if (!volatility) return {};
    const double usual = pricing.Vega().value_or(0); // at the mean volatility, when there is one
    pricing.SetVolatility(*volatility);
    const double unsure = kCent + kUnsureInterest * std::abs(pricing.Rho().value_or(0))
                          + kTradeToTrade * pricing.Underlying() * std::abs(pricing.Delta().value_or(0)) / kPercent;
    const double vega = pricing.Vega().value_or(0);
    return (usual > 0 ? std::min(usual, vega) : vega) * kMostPoints >= unsure ? volatility : std::nullopt;
}

void AddValues(OptionResults& results, double price, const OptionQuote& option) {
    constexpr double kRounding = 1e-9; // 50.01 - 50 is a little less than a cent
    const double intrinsic = std::max(option.call ? price - option.strike : option.strike - price, 0.0);
    results.intrinsicValue = intrinsic + kRounding < kCent ? 0 : intrinsic;
    if (const double paid = option.last > 0 ? option.last : option.Middle(); paid > 0) results.timeValue = paid - intrinsic;
}

void AddVolatilities(OptionResults& results, const OptionMarket& market, const OptionQuote& option) {
    results.impliedVolatility = ToldVolatility(PricingOfQuote(market, option), option.bestBid);
    if (market.previous <= 0) return;
    results.previousVolatility = ToldVolatility({market, option, market.previous, option.previousDays}, option.previous);
    if (results.impliedVolatility && results.previousVolatility)
        results.volatilityChange = (*results.impliedVolatility / *results.previousVolatility - 1) * kPercent;
}

void AddGreeks(OptionResults& results, Pricing& pricing, const OptionQuote& option) {
    results.greeksValid = 1;
    const Value value = pricing.TheoreticalPrice();
    if (value) results.theoreticalValue = std::max(*value, 0.0);
    results.delta = pricing.Delta();
    results.gamma = pricing.Gamma();
    results.theta = pricing.Theta();
    results.vega = pricing.Vega();
    results.rho = pricing.Rho();
    if (value && !option.isOfDayBefore) {
        if (option.bestBid > 0) results.bidEdge = option.bestBid - *value;
        if (option.bestAsk > 0) results.askEdge = *value - option.bestAsk;
    }
    results.inTheMoneyChance = pricing.InTheMoneyChance();
}

} // namespace

// The squares of the vegas are the weights with which the prices, not the volatilities, miss the common one least.
std::optional<double> MeanVolatility(const OptionMarket& market, std::span<const OptionQuote> options) {
    constexpr double kMostPoints = 2; // by which a cent more in each price may move it
    double sum = 0, weights = 0, vegas = 0;
    for (const OptionQuote& option : options) {
        if (market.price <= 0 || option.days <= 0) return {};
        Pricing pricing = PricingOfQuote(market, option);
        const Value volatility = pricing.ImpliedVolatility(option.Middle());
        if (!volatility) continue;
        pricing.SetVolatility(*volatility);
        const double vega = pricing.Vega().value_or(0);
        sum += *volatility * vega * vega;
        weights += vega * vega;
        vegas += vega;
    }
    return weights > 0 && kCent * vegas <= kMostPoints * weights ? Value(sum / weights) : std::nullopt;
}

// Who has the call and owes the put has the underlying, and pays the strike at the end.
double UnderlyingPrice(std::span<const OptionQuote> options, double rate) {
    for (const OptionQuote& call : options)
        for (const OptionQuote& put : options)
            if (call.call && !put.call && call.strike == put.strike)
                return call.Middle() - put.Middle() + call.strike * std::exp(-rate * call.days / kDaysPerYear);
    return 0;
}

OptionResults ComputeOptionAnalytics(const OptionMarket& market, const OptionQuote& option) {
    OptionResults results{.greeksValid = 0};
    if (market.price > 0) AddValues(results, market.price, option);
    if (option.daysLeft < 0) return results;
    results.daysLeft = option.daysLeft;
    if (market.price <= 0 || option.days <= 0) return results;
    Pricing pricing(market, option, market.price, option.days);
    AddVolatilities(results, market, option);
    if (market.volatility) AddGreeks(results, pricing, option);
    return results;
}
