// The standard normal distribution at one place. All three values come out of the same exponential.
#pragma once
#include <cmath>

inline double NormalDensity(double x) {
    constexpr double kTwoPi = 6.28318530717958;
    return std::exp(-x * x / 2) / std::sqrt(kTwoPi);
}

struct Normal {
    // Abramowitz and Stegun 26.2.17; off by less than 7.5e-8.
    explicit Normal(double x) : density(NormalDensity(x)) {
        const double a = std::fabs(x), k = 1 / (1 + 0.2316419 * a), k2 = k * k, k3 = k2 * k, k4 = k3 * k, k5 = k4 * k;
        const double w = 1 - density * (0.31938153 * k - 0.356563782 * k2 + 1.781477937 * k3 - 1.821255978 * k4 + 1.330274429 * k5);
        below = x < 0 ? 1 - w : w;
        above = x > 0 ? 1 - w : w;
    }

    double density, below, above;
};
