#include "client/operators/CustomPriceTypeOperator.h"

#include "ECommon/EPrice.h"

#include <algorithm>
#include <cmath>

CustomPriceTypeOperator::CustomPriceTypeOperator(uint16_t type, SessionServices& session, uint8_t priceType)
    : TimedOperator(type, session) {
    SetPriceType(priceType);
}

void CustomPriceTypeOperator::SetPriceType(uint8_t type) {
    m_priceType = type;
    m_scale = 1 / PriceTypeFactor(type);
}

uint32_t CustomPriceTypeOperator::ToUnits(double value) const {
    if (m_priceType == kPriceCommas) return RoundToDWord(value); // readers put the rest of a count together
    // The same prices come with other last bits live than from history, and must not turn half a unit into another number.
    constexpr double kLastBits = 1e-6;
    const double units = value * m_scale;
    return uint32_t(int32_t(std::clamp<double>(std::round(units + std::copysign(kLastBits, units)), INT32_MIN, INT32_MAX)));
}

uint32_t RoundToDWord(double value) { return uint32_t(std::llround(value)); }

int32_t DoubleToPrice(double value, uint8_t priceType) {
    return int32_t(std::clamp<int64_t>(PriceToUnits(value, priceType), INT32_MIN, INT32_MAX));
}
