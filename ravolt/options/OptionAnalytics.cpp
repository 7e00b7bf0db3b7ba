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
constexpr uint32_t kOfBid = 1, kOfAsk = 2;

Value Finite(double value) { return std::isfinite(value) ? Value(value) : std::nullopt; }

Value Ask(VantriqRequest request, VantriqData& data, uint32_t side = kOfBid) {
    data.validFlags = side;
    double answer;
    return Kvr_VantriqRequestAnalytics(request, &data, &answer) ? Finite(answer) : std::nullopt;
}

// The library answers 0 for a price that no volatility explains.
Value ImpliedVolatility(VantriqData& data) {
    const Value volatility = data.optionBid > 0 ? Ask(kImpliedVolatility, data) : std::nullopt;
    return volatility > 0.0 ? volatility : std::nullopt;
}

Value InTheMoneyChance(const VantriqData& data, double price) {
    const double years = data.daysToExpiration / double(kDaysPerYear), swing = data.volatility / kPercent;
    const double d2 = (std::log(price / data.strike) + (data.carry - swing * swing / 2) * years) / (swing * std::sqrt(years));
    return Finite(kPercent * std::erfc((data.type == 'C' ? -d2 : d2) / std::numbers::sqrt2) / 2);
}

void AddValues(OptionResults& results, double price, const OptionQuote& option) {
    constexpr double kRounding = 1e-9; // 50.01 - 50 is a little less than a cent
    const double intrinsic = std::max(option.call ? price - option.strike : option.strike - price, 0.0);
    results.intrinsicValue = intrinsic + kRounding < kCent ? 0 : intrinsic;
    if (const double paid = option.last > 0 ? option.last : (option.bid + option.ask) / 2; paid > 0) results.timeValue = paid - intrinsic;
}

void AddVolatilities(OptionResults& results, VantriqData data, double previousPrice, double previousOptionPrice) {
    results.impliedVolatility = ImpliedVolatility(data);
    if (previousPrice <= 0) return;
    data.underlyingBid = data.underlyingAsk = data.underlyingLast = previousPrice;
    data.optionBid = previousOptionPrice;
    ++data.daysToExpiration;
    results.previousVolatility = ImpliedVolatility(data);
    if (results.impliedVolatility && results.previousVolatility)
        results.volatilityChange = (*results.impliedVolatility / *results.previousVolatility - 1) * kPercent;
}

void AddGreeks(OptionResults& results, VantriqData& data, double price) {
    results.greeksValid = 1;
    if (const Value value = Ask(kTheoreticalPrice, data)) results.theoreticalValue = std::max(*value, 0.0);
    results.delta = Ask(kDelta, data);
    results.gamma = Ask(kGamma, data);
    results.theta = Ask(kTheta, data);
    results.vega = Ask(kVega, data);
    results.rho = Ask(kRho, data);
    if (data.optionBid > 0) results.bidEdge = Ask(kEdge, data, kOfBid);
    if (data.optionAsk > 0) results.askEdge = Ask(kEdge, data, kOfAsk);
    results.inTheMoneyChance = InTheMoneyChance(data, price);
}

} // namespace

// The library's own mean takes such an option as one of no volatility, which moves all theoretical values by a sixth.
std::optional<double> MeanVolatility(const VolatilityData& data) {
    double sum = 0;
    int explained = 0;
    for (const auto& option : data.options) {
        VantriqData single{.underlyingBid = data.underlyingBid,
                           .underlyingAsk = data.underlyingAsk,
                           .optionBid = option.bid,
                           .optionAsk = option.ask,
                           .rate = data.rate,
                           .strike = option.strike,
                           .daysToExpiration = data.daysToExpiration,
                           .type = option.type};
        const Value volatility = Ask(kImpliedVolatility, single, kOfBid | kOfAsk);
        if (!volatility) return {};
        sum += *volatility;
        explained += *volatility > 0;
    }
    return explained ? Value(sum / explained) : std::nullopt;
}

OptionResults ComputeOptionAnalytics(const OptionMarket& market, const OptionQuote& option) {
    OptionResults results{.greeksValid = 0};
    const double price = market.Price();
    if (price > 0) AddValues(results, price, option);
    if (option.daysLeft < 0) return results;
    results.daysLeft = option.daysLeft;
    if (price <= 0) return results;

    // The library takes the middle of bid and ask for the underlying's price, and an index has neither.
    VantriqData data{.underlyingBid = price,
                     .underlyingAsk = price,
                     .underlyingLast = market.last,
                     .optionBid = option.bestBid,
                     .optionAsk = option.bestAsk,
                     .rate = market.rate,
                     .carry = market.rate != 0 ? kCarryOfRate * market.rate : kNoCarry,
                     .strike = option.strike,
                     .volatility = market.volatility.value_or(0),
                     .daysToExpiration = option.daysLeft + 1,
                     .type = option.call ? 'C' : 'P',
                     .validFlags = kOfBid};
    AddVolatilities(results, data, market.previous, option.previous);
    if (market.volatility) AddGreeks(results, data, price);
    return results;
}
