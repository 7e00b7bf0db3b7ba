#include "vantriq/include/Vantriq.h"

#include "vantriq/European.h"
#include "vantriq/include/Requests.h"

static bool IsOption(char kind) { return kind == 'c' || kind == 'p'; }

double CVantriq::GBlackScholes(char kind, double S, double X, double T, double r, double b, double v) const {
    const European option(S, X, T, r, b);
    const double d1 = option.D1(v), d2 = option.D2(v);
    if (kind == 'c') return option.spot * CND(d1) - option.strike * CND(d2);
    if (kind == 'p') return option.strike * CND(-d2) - option.spot * CND(-d1);
    return kPricingError;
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
    if (!IsOption(kind)) return kPricingError;
    const European option(S, X, T, r, b);
    return option.carried * (CND(option.D1(v)) - (kind == 'p'));
}

double CVantriq::GGamma(double S, double X, double T, double r, double b, double v) const {
    const European option(S, X, T, r, b);
    return ND(option.D1(v)) * option.carried / (S * v * option.root) * 100;
}

double CVantriq::GTheta(char kind, double S, double X, double T, double r, double b, double v) const {
    if (!IsOption(kind)) return kPricingError;
    const European option(S, X, T, r, b);
    const double sign = kind == 'c' ? 1 : -1, d1 = option.D1(v);
    return -option.spot * ND(d1) * v / (2 * option.root) - sign * (b - r) * option.spot * CND(sign * d1)
           - sign * r * option.strike * CND(sign * option.D2(v));
}

double CVantriq::GVega(double S, double X, double T, double r, double b, double v) const {
    const European option(S, X, T, r, b);
    return option.spot * ND(option.D1(v)) * option.root * 0.01;
}

double CVantriq::GRho(char kind, double S, double X, double T, double r, double b, double v) const {
    if (!IsOption(kind)) return kPricingError;
    if (b == 0) return -T * GBlackScholes(kind, S, X, T, r, b, v); // on a futures price
    const European option(S, X, T, r, b);
    const double sign = kind == 'c' ? 1 : -1;
    return sign * T * option.strike * CND(sign * option.D2(v));
}

double CVantriq::GCarry(char kind, double S, double X, double T, double r, double b, double v) const {
    if (!IsOption(kind)) return kPricingError;
    const European option(S, X, T, r, b);
    const double sign = kind == 'c' ? 1 : -1;
    return sign * T * option.spot * CND(sign * option.D1(v));
}

double CVantriq::IntrinsicValue(char kind, double X, double S) const {
    return kind == 'c' ? Max(S - X, 0) : kind == 'p' ? Max(X - S, 0) : 0;
}

double CVantriq::Premium(char kind, double X, double S, double price) const { return price - IntrinsicValue(kind, X, S); }

double CVantriq::Edge(char kind, int flags, double S, double bid, double ask, double X, double T, double r, double b, double v) const {
    const double value = GBlackScholes(kind, S, X, T, r, b, v);
    if (value == kPricingError) return kPricingError;
    return flags & 1 ? bid - value : flags == 2 ? value - ask : kPricingError;
}

double CVantriq::ConvertPutValueToCallValue(double put, double S, double X, double T, double r) const {
    return put + S - X * std::exp(-r * T);
}
double CVantriq::ConvertCallValueToPutValue(double call, double S, double X, double T, double r) const {
    return call - S + X * std::exp(-r * T);
}

double CVantriq::GBlackScholesImpliedVolatility(char kind, double S, double X, double T, double r, double price) const {
    if (!IsOption(kind)) return kPricingError;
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
