// Prices are whole numbers of units; the price type, one byte, tells the unit and how the number is written.
#pragma once
#include "ECommon/ETime.h"

#include <optional>
#include <string>

// The codes that the programs name; the others go by their number.
enum PriceTypeCode : uint8_t {
    kPriceWhole = 0,
    kPrice256ths = 8,
    kPriceDecimal1 = 11,
    kPriceDecimal2 = 12,
    kPriceDecimal3 = 13,
    kPriceDecimal4 = 14,
    kPriceDate = 40,
    kPriceTime = 41,
    kPriceCommas = 42,
    kPriceAscii = 43,
    kPriceUndefined = 255
};

class PriceType {
public:
    constexpr PriceType() = default;
    PriceType(int code); // reports a code that is no byte and keeps its low byte
    constexpr operator uint8_t() const { return m_code; }

private:
    uint8_t m_code = kPriceUndefined;
};

std::string PriceTypeToText(int type); // "Decimal2(12)"
double PriceTypeFactor(uint8_t type);  // one unit as a value
double PriceToDouble(int32_t price, uint8_t type);
double UPriceToDouble(uint32_t price, uint8_t type);
double Int64PriceToDouble(int64_t price, uint8_t type);
double ExactPrice(int64_t price, uint8_t type);   // slower, but equal prices of different types give the very same number
int64_t PriceToUnits(double price, uint8_t type); // 1e-8 units away from zero, then cut off, so that 20.06 stays 20.06
bool IsFractionalPriceType(uint8_t type);         // written as fractions: 1 to 10 and 31 to 37

std::string PriceToText(int32_t price, uint8_t type);
std::string PriceToText64(int64_t price, uint8_t type);
std::string PriceDoubleToText(double price, uint8_t type); // rounded to the nearest unit

// 1 done without growing, -1 done by multiplying, 0 when these types don't convert; then the value is unchanged.
int ConvertPrice(uint8_t from, uint8_t to, int32_t& price, bool rounding);

// What a user types: "1,234.50", "12 1/2", "101'16", to the nearest unit. Nothing when the text is not wholly a price of this type.
std::optional<int32_t> ReadPrice(std::string_view typed, uint8_t type);
int32_t BuffToPriceEx(const char* text, uint8_t type); // the same forms, but reads as far as it can; 0 without digits
int32_t BuffToPrice(const char* text, uint8_t type);   // what PriceToText wrote
double ParsePriceFraction(const char* text);           // "3/8", "3" is eighths

void RoundPriceTextTo2Places(std::string& text);
void StripLeadingZeros(std::string& text); // 0.05 becomes .05, keeps the sign
void TrimTrailingZeros(std::string& text); // down to two decimals

// The zone in which dates and times are shown: minutes from UTC. Data times are U.S. Eastern standard time, the start value.
void SetDisplayTimeZone(int minutesFromUtc);
int GetTimeZoneShift(); // minutes to add to a data time for display
ETime ToDisplayTime(ETime time);
