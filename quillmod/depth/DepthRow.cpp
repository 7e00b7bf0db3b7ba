#include "quillmod/depth/DepthRow.h"

#include <cmath>

template <class T> static int8_t Step(T before, T now) { return int8_t((now > before) - (now < before)); }

void CSuperMontageData::Replace(const CSuperMontageData& newer) {
    const int8_t priceTick = Step(price, newer.price), sizeTick = Step(size, newer.size);
    *this = newer;
    m_priceTick = priceTick;
    m_sizeTick = sizeTick;
}

// Rows are found by this order, so it must hold between any two: rows with a level stand before those without, and a price that is no
// number is the farthest.
bool CSuperMontageData::IsBefore(const CSuperMontageData& other) const {
    if (level != other.level) return level > other.level;
    if (IsMarkBYes() != other.IsMarkBYes()) return !IsMarkBYes();
    if (quoteKind != other.quoteKind) return quoteKind > other.quoteKind;
    if (std::isnan(price) != std::isnan(other.price)) return std::isnan(price);
    if (std::islessgreater(price, other.price)) return (price > other.price) == (side == kAsk);
    const int64_t shares = int64_t(size) * (inLots ? 100 : 1), otherShares = int64_t(other.size) * (other.inLots ? 100 : 1);
    if (shares != otherShares) return shares < otherShares;
    if (time != other.time) return time > other.time;
    return key > other.key;
}
