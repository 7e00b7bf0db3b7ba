// The closed forms against the same formulas over an exact normal distribution, and against what must hold between them.
#include "vantriq/tests/Models.h"

#include "vantriq/include/Requests.h"

#include <gtest/gtest.h>

#include <cmath>

using M = VantriqModels;

namespace {

double N(double x) { return std::erfc(-x / std::sqrt(2.0)) / 2; }
double n(double x) { return std::exp(-x * x / 2) / std::sqrt(2 * std::acos(-1.0)); }

struct Case {
    double S, X, T, r, b, v;
    double Carried() const { return S * std::exp((b - r) * T); }
    double Strike() const { return X * std::exp(-r * T); }
    double D1() const { return (std::log(S / X) + (b + v * v / 2) * T) / (v * std::sqrt(T)); }
    double D2() const { return D1() - v * std::sqrt(T); }
    double Price(char kind) const {
        const double sign = kind == 'c' ? 1 : -1;
        return sign * (Carried() * N(sign * D1()) - Strike() * N(sign * D2()));
    }
    double Error() const { return 2e-7 * std::max(S, X); } // of the normal distribution in use
};

template <class F> void OverTheGrid(F check) {
    for (double S : {1.0, 60.0, 95.0, 100.0, 104.0, 180.0, 5000.0})
        for (double T : {1 / 365.0, 0.08, 0.5, 3.0})
            for (double r : {0.0, 0.04, 0.15})
                for (double b : {-0.03, 0.0, 0.04, 0.2})
                    for (double v : {0.01, 0.2, 0.9, 3.0}) {
                        const Case option{S, 100, T, r, b, v};
                        SCOPED_TRACE(testing::Message() << S << ' ' << T << ' ' << r << ' ' << b << ' ' << v);
                        check(option);
                    }
}

const CVantriq vantriq;

} // namespace

TEST(European, PricesAndSensitivitiesMatchAnExactCalculation) {
    OverTheGrid([](const Case& o) {
        const auto [S, X, T, r, b, v] = o;
        const double d1 = o.D1(), carried = std::exp((b - r) * T), error = o.Error() * std::max(1.0, carried);
        EXPECT_NEAR(vantriq.GGamma(S, X, T, r, b, v), 100 * n(d1) * carried / (S * v * std::sqrt(T)), 1e-9);
        EXPECT_NEAR(vantriq.GVega(S, X, T, r, b, v), 0.01 * o.Carried() * n(d1) * std::sqrt(T), 1e-9 * S);
        for (char kind : {'c', 'p'}) {
            const double sign = kind == 'c' ? 1 : -1, price = o.Price(kind);
            EXPECT_NEAR(vantriq.GBlackScholes(kind, S, X, T, r, b, v), price, error);
            EXPECT_NEAR(vantriq.GDelta(kind, S, X, T, r, b, v), sign * carried * N(sign * d1), 1e-6);
            EXPECT_NEAR(vantriq.GRho(kind, S, X, T, r, b, v), b == 0 ? -T * price : sign * T * o.Strike() * N(sign * o.D2()), T * error);
            EXPECT_NEAR(Do(M::kGCarry, kind, S, X, T, r, b, v), sign * T * o.Carried() * N(sign * d1), T * error);
            const double theta = -o.Carried() * n(d1) * v / (2 * std::sqrt(T)) - sign * (b - r) * o.Carried() * N(sign * d1)
                                 - sign * r * o.Strike() * N(sign * o.D2());
            EXPECT_NEAR(vantriq.GTheta(kind, S, X, T, r, b, v), theta, error);
        }
        const double parity = o.Carried() - o.Strike(); // holds to the last digits, whatever the distribution's error
        EXPECT_NEAR(vantriq.GBlackScholes('c', S, X, T, r, b, v) - vantriq.GBlackScholes('p', S, X, T, r, b, v), parity,
                    1e-11 * std::max(S, X));
        EXPECT_NEAR(vantriq.GBlackScholesImpliedVolatility('c', S, X, T, r, 2 * S), kPricingError, 0);
    });
}

TEST(European, LimitsAreThePayOff) {
    const double nothing = 1e-9;
    EXPECT_NEAR(vantriq.GBlackScholes('c', 120, 100, nothing, 0.05, 0.05, 0.2), 20, 1e-5);
    EXPECT_NEAR(vantriq.GBlackScholes('p', 120, 100, nothing, 0.05, 0.05, 0.2), 0, 1e-5);
    EXPECT_NEAR(vantriq.GBlackScholes('c', 120, 100, 1, 0.05, 0.05, 1e-6), 120 - 100 * std::exp(-0.05), 1e-5);
    EXPECT_NEAR(vantriq.GBlackScholes('p', 1e-6, 100, 1, 0.05, 0.05, 0.2), 100 * std::exp(-0.05), 1e-5);
    EXPECT_NEAR(vantriq.GBlackScholes('c', 1e9, 100, 1, 0.05, 0.05, 0.2), 1e9, 200);
}

TEST(European, PublishedExamplesOfEachModel) {
    EXPECT_NEAR(Do(M::kBlackScholes, 'c', 60, 65, 0.25, 0.08, 0.30), 2.1334, 0.00005);
    EXPECT_NEAR(Do(M::kMerton73, 'p', 100, 95, 0.5, 0.10, 0.05, 0.20), 2.4648, 0.00005);
    EXPECT_NEAR(Do(M::kBlack76, 'c', 19, 19, 0.75, 0.10, 0.28), 1.7011, 0.00005);
    EXPECT_NEAR(Do(M::kGarmanKolhagen, 'c', 1.56, 1.60, 0.5, 0.06, 0.08, 0.12), 0.0291, 0.00005);
    EXPECT_NEAR(vantriq.GBlackScholes('p', 75, 70, 0.5, 0.10, 0.05, 0.35), 4.0870, 0.00005);
    // With trading time equal to calendar time it is the plain model; with less time to move the option is worth less.
    EXPECT_DOUBLE_EQ(Do(M::kFrench, 'c', 70, 75, 0.4, 0.4, 0.08, 0.08, 0.3), Do(M::kBlackScholes, 'c', 70, 75, 0.4, 0.08, 0.3));
    EXPECT_LT(Do(M::kFrench, 'p', 70, 75, 0.4, 0.3, 0.08, 0.08, 0.3), Do(M::kBlackScholes, 'p', 70, 75, 0.4, 0.08, 0.3));
    const double call = Do(M::kBlackScholes, 'c', 60, 65, 0.25, 0.08, 0.30), put = Do(M::kBlackScholes, 'p', 60, 65, 0.25, 0.08, 0.30);
    EXPECT_NEAR(Do(M::kCallToPut, call, 60, 65, 0.25, 0.08), put, 1e-12);
    EXPECT_NEAR(Do(M::kPutToCall, put, 60, 65, 0.25, 0.08), call, 1e-12);
}

TEST(European, AnImpliedVolatilityGivesBackThePrice) {
    OverTheGrid([](const Case& o) {
        const auto [S, X, T, r, b, v] = o;
        for (char kind : {'c', 'p'}) {
            const double price = vantriq.GBlackScholes(kind, S, X, T, r, r, v);
            const double found = vantriq.GBlackScholesImpliedVolatility(kind, S, X, T, r, price);
            if (found == 0) continue; // the price says nothing about the volatility
            EXPECT_NEAR(vantriq.GBlackScholes(kind, S, X, T, r, r, found), price, 1.1e-5);
            EXPECT_TRUE(vantriq.GVega(S, X, T, r, r, v) < 0.01 || std::fabs(found - v) < 2e-5) << found;
        }
    });
}

// What the search did before it left out the steps that change nothing.
TEST(European, TheShortenedVolatilitySearchFindsTheSameNumber) {
    const auto search = [](double S, double X, double T, double r, double price) {
        const auto at = [&](double v) { return vantriq.GBlackScholes('c', S, X, T, r, r, v); };
        if (at(0.0001) > price) return 0.0;
        double low = 0.0001, high = 0.3, found = 0;
        while (at(high) < price)
            if ((high *= 2) > 1e10) return kPricingError;
        for (int i = 0; i < 101; ++i) {
            const double middle = (high + low) / 2, difference = at(middle) - price;
            if (std::fabs(difference) < 0.00001) found = middle;
            (difference < 0 ? low : high) = middle;
        }
        return found;
    };
    for (double S : {50.0, 99.0, 100.0, 130.0})
        for (double T : {1 / 365.0, 0.3, 2.0})
            for (double price = 0.001; price < 200; price *= 1.37)
                EXPECT_EQ(vantriq.GBlackScholesImpliedVolatility('c', S, 100, T, 0.05, price), search(S, 100, T, 0.05, price));
}

TEST(Normal, DistributionsMatchExactValues) {
    for (double x = -8; x <= 8; x += 0.01) {
        EXPECT_NEAR(Do(M::kCND, x), N(x), 7.5e-8);
        EXPECT_DOUBLE_EQ(Do(M::kCND, x) + Do(M::kCND, -x), 1);
    }
    EXPECT_EQ(Do(M::kCND, -40), 0);
    EXPECT_EQ(Do(M::kCND, 40), 1);
    const double kPi = std::acos(-1.0);
    for (double rho : {-0.9, -0.5, 0.0, 0.3, 0.8}) EXPECT_NEAR(Do(M::kCBND, 0, 0, rho), 0.25 + std::asin(rho) / (2 * kPi), 1e-6);
    for (double a : {-2.0, -0.5, 0.0, 0.7, 1.9})
        for (double b : {-1.5, -0.1, 0.4, 2.5}) {
            EXPECT_NEAR(Do(M::kCBND, a, b, 0), N(a) * N(b), 1e-6);
            for (double rho : {-0.7, -0.2, 0.4, 0.8}) {
                double sum = 0; // over the first variable, by small steps
                for (double x = -8 + 0.0005; x < a; x += 0.001) sum += 0.001 * n(x) * N((b - rho * x) / std::sqrt(1 - rho * rho));
                EXPECT_NEAR(Do(M::kCBND, a, b, rho), sum, 2e-4) << a << ' ' << b << ' ' << rho;
            }
        }
}
