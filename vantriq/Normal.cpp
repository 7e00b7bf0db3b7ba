#include "vantriq/Normal.h"

#include "vantriq/include/Vantriq.h"

#include <cmath>
#include <limits>

double CVantriq::ND(double x) const { return NormalDensity(x); }
double CVantriq::CND(double x) const { return Normal(x).below; }

double CVantriq::Sgn(double x) const { return x < 0 ? -1 : x > 0 ? 1 : 0; }
double CVantriq::Max(double a, double b) const { return a > b ? a : b; }

// Drezner (1978): the quadrature holds for three negative arguments, all others are led back to it.
double CVantriq::CBND(double a, double b, double rho) const {
    if (a <= 0 && b <= 0 && rho <= 0) {
        static constexpr double kWeights[] = {0.24840615, 0.39233107, 0.21141819, 0.03324666, 0.00082485334};
        static constexpr double kNodes[] = {0.10024215, 0.48281397, 1.0609498, 1.7797294, 2.6697604};
        const double scale = std::sqrt(2 * (1 - rho * rho)), a1 = a / scale, b1 = b / scale;
        double sum = 0;
        for (int i = 0; i < 5; ++i)
            for (int j = 0; j < 5; ++j)
                sum += kWeights[i] * kWeights[j]
                       * std::exp(a1 * (2 * kNodes[i] - a1) + b1 * (2 * kNodes[j] - b1) + 2 * rho * (kNodes[i] - a1) * (kNodes[j] - b1));
        return 0.318309886183791 * std::sqrt(1 - rho * rho) * sum;
    }
    if (a <= 0 && b >= 0 && rho >= 0) return CND(a) - CBND(a, -b, -rho);
    if (a >= 0 && b <= 0 && rho >= 0) return CND(b) - CBND(-a, b, -rho);
    if (a >= 0 && b >= 0 && rho <= 0) return CND(a) + CND(b) - 1 + CBND(-a, -b, rho);
    if (Sgn(a) * Sgn(b) * Sgn(rho) <= 0) return std::numeric_limits<double>::quiet_NaN(); // one of them isn't a number
    const double root = std::sqrt(a * a - 2 * rho * a * b + b * b);
    const double rho1 = (rho * a - b) * Sgn(a) / root, rho2 = (rho * b - a) * Sgn(b) / root;
    return CBND(a, 0, rho1) + CBND(b, 0, rho2) - (1 - Sgn(a) * Sgn(b)) / 4;
}
