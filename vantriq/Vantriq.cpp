#include "vantriq/include/Vantriq.h"

#include "vantriq/PricedOption.h"
#include "vantriq/include/Requests.h"

double CVantriq::GBlackScholes(char kind, double S, double X, double T, double r, double b, double v) const {
    return PricedOption({S, X, T, r, b, v}).Price(kind);
}

double CVantriq::BlackScholes(char kind, double S, double X, double T, double r, double v) const {
    return GBlackScholes(kind, S, X, T, r, r, v);
}
double CVantriq::Black76(char kind, double F, double X, double T, double r, double v) const {
    return GBlackScholes(kind, F, X, T, r, 0, v);
}
double CVantriq::Merton73(char kind, double S, double X, double T, double r, double q, double v) const {
    return GBlackScholes(kind, S, X, T, r, r - q, v);
}
double CVantriq::GarmanKolhagen(char kind, double S, double X, double T, double r, double foreignRate, double v) const {
    return Merton73(kind, S, X, T, r, foreignRate, v);
}

double CVantriq::French(char kind, double S, double X, double T, double tradingTime, double r, double b, double v) const {
    const European option(S, X, T, r, b);
    const double spread = v * std::sqrt(tradingTime);
    const double d1 = (option.logRatio + b * T + v * v * tradingTime / 2) / spread, d2 = d1 - spread;
    if (kind == 'c') return option.spot * CND(d1) - option.strike * CND(d2);
    if (kind == 'p') return option.strike * CND(-d2) - option.spot * CND(-d1);
    return kPricingError;
}

double CVantriq::GDelta(char kind, double S, double X, double T, double r, double b, double v) const {
    return PricedOption({S, X, T, r, b, v}).Delta(kind);
}

double CVantriq::GGamma(double S, double X, double T, double r, double b, double v) const {
    return PricedOption({S, X, T, r, b, v}).Gamma();
}

double CVantriq::GTheta(char kind, double S, double X, double T, double r, double b, double v) const {
    return PricedOption({S, X, T, r, b, v}).Theta(kind);
}

double CVantriq::GVega(double S, double X, double T, double r, double b, double v) const { return PricedOption({S, X, T, r, b, v}).Vega(); }

double CVantriq::GRho(char kind, double S, double X, double T, double r, double b, double v) const {
    return PricedOption({S, X, T, r, b, v}).Rho(kind);
}

double CVantriq::GCarry(char kind, double S, double X, double T, double r, double b, double v) const {
    return PricedOption({S, X, T, r, b, v}).Carry(kind);
}

double CVantriq::IntrinsicValue(char kind, double X, double S) const {
    return kind == 'c' ? Max(S - X, 0) : kind == 'p' ? Max(X - S, 0) : 0;
}

double CVantriq::Premium(char kind, double X, double S, double price) const { return price - IntrinsicValue(kind, X, S); }

double CVantriq::Edge(char kind, int flags, double S, double bid, double ask, double X, double T, double r, double b, double v) const {
    return ::Edge(GBlackScholes(kind, S, X, T, r, b, v), flags, bid, ask);
}

double CVantriq::ConvertPutValueToCallValue(double put, double S, double X, double T, double r) const {
    return put + S - X * std::exp(-r * T);
}
double CVantriq::ConvertCallValueToPutValue(double call, double S, double X, double T, double r) const {
    return call - S + X * std::exp(-r * T);
}

double CVantriq::GBlackScholesImpliedVolatility(char kind, double S, double X, double T, double r, double price) const {
    if (kind != 'c' && kind != 'p') return kPricingError;
    return GBlackScholesImpliedVolatilityCall(S, X, T, r, kind == 'p' ? ConvertPutValueToCallValue(price, S, X, T, r) : price);
}

double CVantriq::GBlackScholesImpliedVolatilityCall(double S, double X, double T, double r, double price) const {
    constexpr double kLowest = 0.0001, kHighest = 1e10, kTolerance = 0.00001;
    const European option(S, X, T, r, r);
    const auto priceAt = [&](double v) {
        const double d1 = option.D1(v);
        return option.spot * CND(d1) - option.strike * CND(d1 - v * option.root);
    };
    if (priceAt(kLowest) > price) return 0;
    double low = kLowest, high = 0.3, found = 0;
    while (priceAt(high) < price)
        if ((high *= 2) > kHighest) return kPricingError;
    for (int step = 0; step < 101; ++step) {
        const double middle = (high + low) / 2, difference = priceAt(middle) - price;
        if (std::fabs(difference) < kTolerance) found = middle;
        double& bound = difference < 0 ? low : high;
        if (bound == middle) break; // all further steps would be this one
        bound = middle;
    }
    return found;
}
