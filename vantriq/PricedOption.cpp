#include "vantriq/PricedOption.h"

#include "vantriq/include/Requests.h"

namespace {

bool IsOption(char kind) { return kind == 'c' || kind == 'p'; }

// The chance that a call ends above its strike, or a put below.
double Share(const Normal& n, char kind) { return kind == 'c' ? n.below : n.above; }

} // namespace

double PricedOption::Price(char kind) const {
    if (kind == 'c') return m_option.spot * m_n1.below - m_option.strike * m_n2.below;
    if (kind == 'p') return m_option.strike * m_n2.above - m_option.spot * m_n1.above;
    return kPricingError;
}

double PricedOption::Delta(char kind) const { return IsOption(kind) ? m_option.carried * (m_n1.below - (kind == 'p')) : kPricingError; }

double PricedOption::Gamma() const { return m_n1.density * m_option.carried / (m_terms.S * m_terms.v * m_option.root) * 100; }

double PricedOption::Theta(char kind) const {
    if (!IsOption(kind)) return kPricingError;
    const auto& [S, X, T, r, b, v] = m_terms;
    const double sign = kind == 'c' ? 1 : -1;
    return -m_option.spot * m_n1.density * v / (2 * m_option.root) - sign * (b - r) * m_option.spot * Share(m_n1, kind)
           - sign * r * m_option.strike * Share(m_n2, kind);
}

double PricedOption::Vega() const { return m_option.spot * m_n1.density * m_option.root * 0.01; }

double PricedOption::Rho(char kind) const {
    if (!IsOption(kind)) return kPricingError;
    if (m_terms.b == 0) return -m_terms.T * Price(kind); // on a futures price
    const double sign = kind == 'c' ? 1 : -1;
    return sign * m_terms.T * m_option.strike * Share(m_n2, kind);
}

double PricedOption::Carry(char kind) const {
    if (!IsOption(kind)) return kPricingError;
    const double sign = kind == 'c' ? 1 : -1;
    return sign * m_terms.T * m_option.spot * Share(m_n1, kind);
}

double Edge(double value, int flags, double bid, double ask) {
    if (value == kPricingError) return kPricingError;
    return flags & 1 ? bid - value : flags == 2 ? value - ask : kPricingError;
}
