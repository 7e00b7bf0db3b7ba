#include "quillmod/depth/DepthRow.h"

template <class T> static int8_t Step(T before, T now) { return int8_t((now > before) - (now < before)); }

void CSuperMontageData::Follow(const CSuperMontageData& previous) {
    m_priceTick = Step(previous.price, price);
    m_sizeTick = Step(previous.size, size);
}

bool CSuperMontageData::IsBefore(const CSuperMontageData& other) const {
    if (level >= 0) return level > other.level;
    if (IsMarkBYes() != other.IsMarkBYes()) return !IsMarkBYes();
    if (quoteKind != other.quoteKind) return quoteKind > other.quoteKind;
    if (price != other.price) return (price > other.price) == (side == kAsk);
    const int64_t shares = int64_t(size) * (inLots ? 100 : 1), otherShares = int64_t(other.size) * (other.inLots ? 100 : 1);
    if (shares != otherShares) return shares < otherShares;
    if (time != other.time) return time > other.time;
    return key > other.key;
}
