#include "vantriq/tests/Models.h"

#include "vantriq/include/Requests.h"

#include <gtest/gtest.h>

#include <bit>
#include <chrono>
#include <cmath>
#include <limits>
#include <random>

using M = VantriqModels;

// At a strike of 100, as the authors printed them for underlying prices of 80, 90, 100, 110 and 120.
TEST(American, PublishedPrices) {
    const struct {
        char kind;
        double r, b, v, T;
        double prices[5];
    } table[] = {
        {'c', 0.08, -0.04, 0.2, 0.25, {0.03, 0.59, 3.52, 10.31, 20.00}}, {'p', 0.08, -0.04, 0.2, 0.25, {20.42, 11.25, 4.40, 1.12, 0.18}},
        {'c', 0.12, -0.04, 0.2, 0.25, {0.03, 0.59, 3.51, 10.29, 20.00}}, {'p', 0.12, -0.04, 0.2, 0.25, {20.25, 11.15, 4.35, 1.11, 0.18}},
        {'c', 0.08, -0.04, 0.4, 0.25, {1.07, 3.28, 7.41, 13.50, 21.23}}, {'p', 0.08, -0.04, 0.4, 0.25, {21.46, 13.93, 8.27, 4.52, 2.30}},
        {'c', 0.08, -0.04, 0.2, 0.50, {0.23, 1.39, 4.72, 10.96, 20.00}}, {'p', 0.08, -0.04, 0.2, 0.50, {20.98, 12.64, 6.37, 2.65, 0.92}},
        {'p', 0.08, 0.04, 0.2, 0.25, {20.00, 10.18, 3.54, 0.80, 0.12}},  {'p', 0.08, 0.04, 0.4, 0.25, {20.53, 12.93, 7.46, 3.96, 1.95}},
    };
    for (const auto& row : table)
        for (int i = 0; i < 5; ++i)
            EXPECT_NEAR(Do(M::kWhaley, row.kind, 80 + 10 * i, 100, row.T, row.r, row.b, row.v), row.prices[i], 0.00501)
                << row.kind << ' ' << row.r << ' ' << row.b << ' ' << row.v << ' ' << row.T << ' ' << 80 + 10 * i;
    EXPECT_NEAR(Do(M::kBjerksundStensland, 'c', 42, 40, 0.75, 0.04, -0.04, 0.35), 5.2704, 0.00005);
    EXPECT_NEAR(Do(M::kRollGeskeWhaley, 80, 82, 0.25, 1 / 3.0, 0.06, 4, 0.30), 4.3860, 0.00005);
}

TEST(American, PricesKeepTheirBounds) {
    for (double S = 40; S < 220; S += 7)
        for (double T : {0.05, 0.5, 2.0})
            for (double b : {-0.06, 0.0, 0.03, 0.05})
                for (double v : {0.1, 0.3, 0.8})
                    for (char kind : {'c', 'p'}) {
                        SCOPED_TRACE(testing::Message() << kind << ' ' << S << ' ' << T << ' ' << b << ' ' << v);
                        const double european = CVantriq().GBlackScholes(kind, S, 100, T, 0.05, b, v);
                        const double payOff = CVantriq().IntrinsicValue(kind, 100, S);
                        const double whaley = Do(M::kWhaley, kind, S, 100, T, 0.05, b, v);
                        EXPECT_GE(whaley, european - 1e-4);
                        EXPECT_GE(whaley, payOff - 1e-4);
                        // The simpler strategy behind the other model may be worth less than waiting, but never much.
                        EXPECT_NEAR(Do(M::kBjerksundStensland, kind, S, 100, T, 0.05, b, v), whaley, 0.03 * std::max(S, 100.0));
                    }
    EXPECT_DOUBLE_EQ(Do(M::kWhaley, 'c', 90, 100, 1, 0.05, 0.05, 0.2), CVantriq().GBlackScholes('c', 90, 100, 1, 0.05, 0.05, 0.2));
    EXPECT_DOUBLE_EQ(Do(M::kWhaley, 'c', 190, 100, 0.1, 0.05, -0.05, 0.2), 90);
    EXPECT_DOUBLE_EQ(Do(M::kBjerksundStensland, 'p', 90, 100, 1, 0.05, 0.02, 0.2),
                     Do(M::kBjerksundStensland, 'c', 100, 90, 1, 0.05 - 0.02, -0.02, 0.2));
    EXPECT_DOUBLE_EQ(Do(M::kRollGeskeWhaley, 80, 82, 0.25, 0.5, 0.06, 0, 0.3), Do(M::kBlackScholes, 'c', 80, 82, 0.5, 0.06, 0.3));
}

TEST(American, AStockPriceComesBackFromTheOptionOnIt) {
    for (double S : {60.0, 80.0, 95.0, 140.0})
        for (double d : {0.0, 1.0, 4.0}) {
            const double price = Do(M::kRollGeskeWhaley, S, 82, 0.25, 0.5, 0.06, d, 0.3);
            EXPECT_NEAR(Do(M::kImpliedStock, 1e-7, 200, 20, 82, 0.25, 0.5, 0.06, d, 0.3, price), S, 1e-3) << S << ' ' << d;
        }
    EXPECT_EQ(Do(M::kImpliedStock, 0, 200, 20, 82, 0.25, 0.5, 0.06, 4, 0.3, 10), kPricingError); // no price is nearer than 0
}

// Variance and drift as integrals over the option's life, summed by small steps.
TEST(American, CommodityOptionsMatchTheirModelIntegrated) {
    const double T2 = 0.75, t1 = 0.5, vS = 0.266, vE = 0.249, vF = 0.0096, SE = 0.805, SF = 0.0964, EF = 0.1243, kE = 1.045, kF = 0.2;
    const auto damped = [](double v, double k, double time) { return v * (1 - std::exp(-k * time)) / k; };
    double variance = 0, xi = 0;
    constexpr int kSteps = 20000;
    for (int i = 0; i < kSteps; ++i) {
        const double dt = t1 / kSteps, time = (i + 0.5) * dt;
        const double e = damped(vE, kE, T2 - time), f = damped(vF, kF, T2 - time), bond = damped(vF, kF, t1 - time);
        variance += dt * (vS * vS + e * e + f * f - 2 * SE * vS * e + 2 * SF * vS * f - 2 * EF * e * f);
        xi += dt * bond * (SF * vS + f - EF * e);
    }
    const double F = 95 * std::exp(-xi), P = std::exp(-0.05 * t1), v = std::sqrt(variance / t1);
    for (char kind : {'c', 'p'})
        for (double X : {80.0, 95.0, 110.0})
            EXPECT_NEAR(Do(M::kMiltersenSwartz, kind, P, 95, X, t1, T2, vS, vE, vF, SE, SF, EF, kE, kF),
                        P * Do(M::kBlack76, kind, F, X, t1, 0, v), 1e-6);
}

// Nothing may hang or crash, whatever the bits say.
TEST(American, AnyArgumentsComeToAnEnd) {
    std::mt19937_64 random(5);
    constexpr double kInf = std::numeric_limits<double>::infinity();
    const double special[] = {0,   -0.0, 1,     -1,           0.05, 100, 1e-300, 1e300, -1e-300, 5e-324,
                              1e8, kInf, -kInf, std::nan(""), 0.3,  80,  1e-4,   2,     -1e40};
    const auto any = [&] {
        const uint64_t bits = random();
        return bits % 8 ? special[bits / 8 % std::size(special)] : std::bit_cast<double>(random());
    };
    const auto start = std::chrono::steady_clock::now();
    double slowest = 0;
    for (int i = 0; i < 30000; ++i) {
        const double a = any(), b = any(), c = any(), d = any(), e = any(), f = any(), g = any(), h = any(), k = any(), l = any();
        const char kind = i % 2 ? 'c' : 'p';
        const auto before = std::chrono::steady_clock::now();
        CVantriq().GBlackScholesImpliedVolatility(kind, a, b, c, d, e);
        Do(M::kCBND, a, b, c);
        Do(M::kWhaley, kind, a, b, c, d, e, f);
        Do(M::kBjerksundStensland, kind, a, b, c, d, e, f);
        Do(M::kRollGeskeWhaley, a, b, c, d, e, f, g);
        Do(M::kImpliedStock, a, b, c, d, e, f, g, h, k, l);
        Do(M::kMiltersenSwartz, kind, a, b, c, d, e, f, g, h, k, l, a, b, c);
        const double took = std::chrono::duration<double>(std::chrono::steady_clock::now() - before).count();
        if (took > slowest) slowest = took;
    }
    EXPECT_LT(slowest, 10) << "seconds for one set";
    EXPECT_LT(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(), 100);
}
