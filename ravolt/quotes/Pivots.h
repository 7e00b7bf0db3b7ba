// Three indicators of the day's open, high, low and last price.
#pragma once
#include "ravolt/quotes/FieldCatalogue.h"

#include <optional>

class Pivots {
public:
    void Compute(double open, double high, double low, double last); // nothing changes unless all four are above 0
    std::optional<double> Get(FieldId field) const;                  // Field::Tidx, Kod or Tkod

private:
    bool m_known = false;
    double m_tidx = 0, m_kod = 0;
};
