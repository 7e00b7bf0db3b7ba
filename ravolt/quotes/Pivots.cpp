#include "ravolt/quotes/Pivots.h"

#include <cmath>

void Pivots::Compute(double open, double high, double low, double last) {
    m_known = open > 0 && high > 0 && low > 0 && last > 0; // a contract that is over has no prices any more
    if (!m_known) return;
    m_kod = last - (open + high + low) / 3;
    m_tidx = (std::abs(high - open) / open - std::abs(low - open) / open) * 100;
}

std::optional<double> Pivots::Get(FieldId field) const {
    if (!m_known) return std::nullopt;
    switch (field) {
    case Field::Tidx: return m_tidx;
    case Field::Kod: return m_kod;
    case Field::Tkod: return m_tidx + m_kod;
    default: return std::nullopt;
    }
}
