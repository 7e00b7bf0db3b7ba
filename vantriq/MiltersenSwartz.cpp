#include "vantriq/include/Vantriq.h"

#include "vantriq/include/Requests.h"

#include <cmath>

double CVantriq::MiltersenSwartz(char kind, double Pt, double FT, double X, double t1, double T2, double vS, double vE, double vF,
                                 double rhoSE, double rhoSF, double rhoEF, double kappaE, double kappaF) const {
    // Integrals over the option's life of e^(-k (end - time)), where `end` is the future's delivery or the option's expiry.
    const auto toDelivery = [=](double k) { return std::exp(-k * T2) * (std::exp(k * t1) - 1) / k; };
    const auto toExpiry = [=](double k) { return (1 - std::exp(-k * t1)) / k; };
    const auto toBoth = [=](double k) { // e^(-k (delivery - time)) times e^(-kappaF (expiry - time))
        return std::exp(-k * T2) * (std::exp(k * t1) - std::exp(-kappaF * t1)) / (k + kappaF);
    };
    const double E = vE / kappaE, F = vF / kappaF;
    const double AE = toDelivery(kappaE), AF = toDelivery(kappaF), B = toExpiry(kappaF);

    const double variance = vS * vS * t1 + 2 * vS * (F * rhoSF * (t1 - AF) - E * rhoSE * (t1 - AE))
                            + E * E * (t1 + toDelivery(2 * kappaE) - 2 * AE) + F * F * (t1 + toDelivery(2 * kappaF) - 2 * AF)
                            - 2 * E * F * rhoEF * (t1 - AE - AF + toDelivery(kappaE + kappaF));
    const double xi = F * (vS * rhoSF * (t1 - B) + F * (t1 - AF - B + toBoth(kappaF)) - E * rhoEF * (t1 - AE - B + toBoth(kappaE)));

    const double v = std::sqrt(variance), d1 = (std::log(FT / X) - xi + variance / 2) / v, d2 = d1 - v;
    const double forward = FT * std::exp(-xi);
    if (kind == 'c') return Pt * (forward * CND(d1) - X * CND(d2));
    if (kind == 'p') return Pt * (X * CND(-d2) - forward * CND(-d1));
    return kPricingError;
}
