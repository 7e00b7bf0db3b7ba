// An operator whose fields all have one price type.
#pragma once
#include "client/operators/TimedOperator.h"

class CustomPriceTypeOperator : public TimedOperator {
public:
    CustomPriceTypeOperator(uint16_t type, SessionServices& session, uint8_t priceType);
    uint8_t GetPriceType(int16_t) const override { return m_priceType; }
    void SetPriceType(uint8_t type);

protected:
    uint32_t ToUnits(double value) const; // rounded, low 32 bits

private:
    uint8_t m_priceType;
    double m_scale;
};

uint32_t RoundToDWord(double value);                    // half away from zero, low 32 bits
int32_t DoubleToPrice(double value, uint8_t priceType); // cut off just above the value, held in 32 bits
