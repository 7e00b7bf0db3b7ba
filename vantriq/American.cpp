// Options that may be exercised early. None of the searches here runs on for ever: past its limit it answers kPricingError.
#include "vantriq/include/Vantriq.h"

#include "vantriq/European.h"
#include "vantriq/include/Requests.h"

namespace {

// Far above what any search needs that comes to an end at all.
constexpr int kNewtonSteps = 10000, kBracketSteps = 100000;

// The exponent of Barone-Adesi and Whaley; `sign` is 1 for a call and -1 for a put, which mirror each other.
double Exponent(double sign, double b, double v, double k) {
    const double n = 2 * b / (v * v);
    return (-(n - 1) + sign * std::sqrt((n - 1) * (n - 1) + 4 * k)) / 2;
}
double Exponent(double sign, double T, double r, double b, double v) {
    return Exponent(sign, b, v, 2 * r / (v * v * (1 - std::exp(-r * T))));
}

} // namespace

// From this price of the underlying on the holder exercises. Newton's method from a seed near the one of an endless option.
double CVantriq::CriticalPrice(char kind, double X, double T, double r, double b, double v) const {
    const double sign = kind == 'c' ? 1 : -1, q = Exponent(sign, T, r, b, v);
    const double endless = X / (1 - 1 / Exponent(sign, b, v, 2 * r / (v * v)));
    const double h = -(sign * b * T + 2 * v * std::sqrt(T)) * X / (sign * (endless - X));
    double S = X + (endless - X) * (1 - std::exp(h));
    for (int step = 0; step < kNewtonSteps; ++step) {
        const European option(S, X, T, r, b);
        const double d1 = option.D1(v), delta = option.carried * CND(sign * d1);
        const double exercised = sign * (S - X), held = GBlackScholes(kind, S, X, T, r, b, v) + sign * (1 - delta) * S / q;
        if (!(std::fabs(exercised - held) / X > 0.000001)) return S;
        const double slope = sign * (delta * (1 - 1 / q) + (1 - sign * option.carried * ND(d1) / (v * option.root)) / q);
        S = (X + sign * (held - slope * S)) / (1 - sign * slope);
    }
    return kPricingError;
}

double CVantriq::Kc(double X, double T, double r, double b, double v) const { return CriticalPrice('c', X, T, r, b, v); }
double CVantriq::Kp(double X, double T, double r, double b, double v) const { return CriticalPrice('p', X, T, r, b, v); }

double CVantriq::WhaleyPrice(char kind, double S, double X, double T, double r, double b, double v) const {
    const double sign = kind == 'c' ? 1 : -1, critical = CriticalPrice(kind, X, T, r, b, v);
    if (critical == kPricingError) return kPricingError;
    if (sign * S >= sign * critical) return sign * (S - X);
    const European option(critical, X, T, r, b);
    const double q = Exponent(sign, T, r, b, v);
    const double premium = sign * critical / q * (1 - option.carried * CND(sign * option.D1(v)));
    return GBlackScholes(kind, S, X, T, r, b, v) + premium * std::pow(S / critical, q);
}

double CVantriq::BAWAmericanCallApprox(double S, double X, double T, double r, double b, double v) const {
    return b >= r ? GBlackScholes('c', S, X, T, r, b, v) : WhaleyPrice('c', S, X, T, r, b, v); // without a yield nobody exercises early
}

double CVantriq::BAWAmericanPutApprox(double S, double X, double T, double r, double b, double v) const {
    return WhaleyPrice('p', S, X, T, r, b, v);
}

double CVantriq::BAWAmericanApprox(char kind, double S, double X, double T, double r, double b, double v) const {
    return kind == 'c' ? BAWAmericanCallApprox(S, X, T, r, b, v) : kind == 'p' ? BAWAmericanPutApprox(S, X, T, r, b, v) : kPricingError;
}

double CVantriq::phi(double S, double T, double gamma, double H, double I, double r, double b, double v) const {
    const double variance = v * v, spread = v * std::sqrt(T);
    const double lambda = (-r + gamma * b + gamma * (gamma - 1) * variance / 2) * T;
    const double d = -(std::log(S / H) + (b + (gamma - 0.5) * variance) * T) / spread;
    const double kappa = 2 * b / variance + 2 * gamma - 1;
    return std::exp(lambda) * std::pow(S, gamma) * (CND(d) - std::pow(I / S, kappa) * CND(d - 2 * std::log(I / S) / spread));
}

double CVantriq::BSAmericanCallApprox(double S, double X, double T, double r, double b, double v) const {
    if (b >= r) return GBlackScholes('c', S, X, T, r, b, v);
    const double ratio = b / (v * v), beta = (0.5 - ratio) + std::sqrt((ratio - 0.5) * (ratio - 0.5) + 2 * r / (v * v));
    const double endless = beta / (beta - 1) * X, atExpiry = Max(X, r / (r - b) * X);
    const double h = -(b * T + 2 * v * std::sqrt(T)) * atExpiry / (endless - atExpiry);
    const double I = atExpiry + (endless - atExpiry) * (1 - std::exp(h));
    if (S >= I) return S - X;
    const double alpha = (I - X) * std::pow(I, -beta);
    return alpha * std::pow(S, beta) - alpha * phi(S, T, beta, I, I, r, b, v) + phi(S, T, 1, I, I, r, b, v) - phi(S, T, 1, X, I, r, b, v)
           - X * phi(S, T, 0, I, I, r, b, v) + X * phi(S, T, 0, X, I, r, b, v);
}

double CVantriq::BSAmericanApprox(char kind, double S, double X, double T, double r, double b, double v) const {
    return kind == 'c' ? BSAmericanCallApprox(S, X, T, r, b, v) : kind == 'p' ? BSAmericanCallApprox(X, S, T, r - b, -b, v) : kPricingError;
}

double CVantriq::RollGeskeWhaley(double S, double X, double t1, double T2, double r, double d, double v) const {
    constexpr double kHighest = 1e8, kTolerance = 0.00001;
    const double left = S - d * std::exp(-r * t1); // the share without its dividend
    if (d <= X * (1 - std::exp(-r * (T2 - t1)))) return BlackScholes('c', left, X, T2, r, v);

    // Above the price I the holder exercises just before the dividend.
    const auto gain = [&](double s) { return BlackScholes('c', s, X, T2 - t1, r, v) - s - d + X; };
    double low = 0, high = S;
    while (gain(high) > 0 && high < kHighest && high > 0) high *= 2;
    if (high > kHighest || high <= 0) return BlackScholes('c', left, X, T2, r, v);
    double I = high / 2;
    for (double g; std::fabs(g = gain(I)) > kTolerance && high - low > kTolerance; I = (high + low) / 2) (g < 0 ? high : low) = I;

    const European toExpiry(left, X, T2, r, r), toDividend(left, I, t1, r, r);
    const double a1 = toExpiry.D1(v), a2 = toExpiry.D2(v), b1 = toDividend.D1(v), b2 = toDividend.D2(v), rho = -std::sqrt(t1 / T2);
    return left * CND(b1) + left * CBND(a1, -b1, rho) - toExpiry.strike * CBND(a2, -b2, rho) - (X - d) * std::exp(-r * t1) * CND(b2);
}

double CVantriq::ImpliedRollGeskeWhaleyStockPrice(double epsilon, double high, double low, double X, double t1, double T2, double r,
                                                  double d, double v, double price) const {
    const auto priceAt = [&](double s) { return RollGeskeWhaley(s, X, t1, T2, r, d, v); };
    double atLow = priceAt(low), atHigh = priceAt(high);
    for (int step = 0; step < kBracketSteps; ++step) {
        const double s = low + (price - atLow) / (atHigh - atLow) * (high - low), at = priceAt(s);
        if (std::fabs(at - price) < epsilon || std::isnan(at)) return std::isnan(at) ? at : s;
        double& bound = price > at ? low : high;
        if (bound == s) break; // as near as numbers get, and still not near enough
        bound = s;
        (price > at ? atLow : atHigh) = at;
    }
    return kPricingError;
}
