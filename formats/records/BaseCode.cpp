#include "formats/records/BaseCode.h"

#include "platform/core/include/Text.h"

#include <array>
#include <cmath>

namespace {

enum Form : uint8_t {
    kUnknown,
    kScaled,   // units of a fixed size
    kPacked,   // the whole price, then the count of fractions in its last digits
    kQuarters, // 'U': 32nds, then 2, 5 or 7 for their quarters
    kEighths   // 'T': hundredths, a last digit of 2 or 7 standing for half a unit more
};

struct Code {
    Form form = kUnknown;
    double multiplier = 1; // only one of the two differs from 1, so no decimal is rounded twice
    double divisor = 1;
    int32_t pack = 1;  // 1 and as many zeros as the fraction has digits
    int32_t parts = 1; // the last digit tells halves (0, 5) or quarters (0, 2, 5, 7) of the fraction before it
};

constexpr int kQuarterDigits[] = {0, 2, 5, 7};
constexpr double kGuard = 0.000001; // prices such as 4.9999995 mean 5

constexpr auto kCodes = [] {
    std::array<Code, 256> codes;
    codes.fill(Code()); // with "codes{}" gcc 12 leaves zeros in place of the start values, optimised or under the sanitizers
    double power = 10000;
    for (const char letter : {'A', 'B', 'C', 'D', 'E'}) {
        codes[size_t(letter)] = codes[size_t(letter + 32)] = {kScaled, power, 1, 1};
        power /= 10;
    }
    power = 10;
    for (const char letter : {'I', 'M', 'N', 'O', 'P', 'W', 'X', 'Y', 'Z'}) {
        codes[size_t(letter)] = codes[size_t(letter + 32)] = {kScaled, 1, power, 1};
        power *= 10;
    }
    constexpr struct {
        char letter;
        double count;
        int32_t pack;
    } kFractions[] = {
        {'f', 2, 1},    {'g', 4, 1},    {'h', 8, 1},    {'j', 16, 1},     {'k', 32, 1},     {'l', 64, 1},     {'q', 128, 1},
        {'r', 256, 1},  {'s', 320, 1},  {'{', 512, 1},  {'|', 1024, 1},   {'F', 2, 10},     {'G', 4, 10},     {'H', 8, 10},
        {'J', 16, 100}, {'K', 32, 100}, {'L', 64, 100}, {'Q', 128, 1000}, {'R', 256, 1000}, {'S', 320, 1000}, {'V', 640, 1000},
    };
    for (const auto& row : kFractions) codes[size_t(row.letter)] = {row.pack > 1 ? kPacked : kScaled, 1, row.count, row.pack};
    codes['S'].parts = codes['V'].parts = 2;
    codes['U'] = {kQuarters, 1, 32, 1000, 4};
    codes['T'] = {kEighths, 1, 100, 1, 4};
    return codes;
}();

double Decode(const Code& code, int64_t value) {
    const int64_t whole = value / code.pack, fraction = value % code.pack, last = value % 10;
    switch (code.form) {
    case kScaled: return double(value) * code.multiplier / code.divisor;
    case kPacked: return double(whole) + double(fraction) / code.divisor;
    case kQuarters: {
        const int64_t thirtySeconds = fraction / 10, quarters = last == 2 ? 1 : last == 5 ? 2 : last == 7 ? 3 : 0;
        return double(whole) + double(thirtySeconds * 4 + quarters) / 128;
    }
    case kEighths: return (double(value) + (last == 2 || last == 7 ? 0.5 : 0)) / code.divisor;
    case kUnknown: break;
    }
    return double(value);
}

double Encode(const Code& code, double price) {
    if (code.form == kUnknown) return std::trunc(price);
    if (code.pack == 1) return std::trunc(price * code.divisor / code.multiplier + kGuard);
    const double whole = std::trunc(price + kGuard), fraction = price - whole;
    const double count = std::trunc(fraction * code.divisor + kGuard);
    if (code.form == kPacked) return whole * code.pack + count;
    const double quarters = std::trunc((fraction - count / 32) * 128 + kGuard);
    return (whole * 100 + count) * 10 + kQuarterDigits[int(quarters) & 3];
}

// How many of the finest steps make the price 1.
double StepsInWhole(const Code& code) {
    if (code.parts == 1) return code.divisor / code.multiplier;
    return (code.form == kQuarters ? code.divisor : code.divisor / 10) * code.parts;
}

int64_t Pack(const Code& code, int64_t steps) {
    if (code.form == kScaled || code.form == kUnknown) return steps;
    const auto inWhole = int64_t(StepsInWhole(code));
    const int64_t whole = steps / inWhole * (code.form == kEighths ? 100 : code.pack), rest = steps % inWhole;
    if (code.parts == 1) return whole + rest;
    return whole + rest / code.parts * 10 + kQuarterDigits[rest % code.parts * 4 / code.parts];
}

bool CountsPlainUnits(char code) { return code >= 'a' && code <= '|'; }
bool IsDecimal(char code) { return std::string_view("abcdeimnopwxyz").find(code) != std::string_view::npos; }

// The nearest code before it of the same family, decimal or binary; itself when there is none.
char CoarserBaseCode(char code) {
    for (char coarser = char(code - 1); coarser >= 'a'; --coarser)
        if (IsKnownBaseCode(coarser) && IsDecimal(coarser) == IsDecimal(code)) return coarser;
    return code;
}

} // namespace

bool IsKnownBaseCode(char code) { return kCodes[uint8_t(code)].form != kUnknown; }

// Negative prices mirror the positive ones.
double BaseCodeToPrice(int32_t value, char code) {
    const Code& entry = kCodes[uint8_t(code)];
    const double price = Decode(entry, std::abs(int64_t(value)));
    return value < 0 ? -price : price;
}

int32_t PriceToBaseCode(double price, char code) {
    if (!std::isfinite(price)) return ToCoord(price);
    return ToCoord(std::copysign(Encode(kCodes[uint8_t(code)], std::fabs(price)), price));
}

EncodedPrice EncodePrice(double price, char code) {
    const Code& entry = kCodes[uint8_t(code)];
    const double exact = std::fabs(price) * StepsInWhole(entry), steps = std::floor(exact + 0.5 + kGuard);
    if (!(steps <= INT32_MAX)) return {0, EncodedPrice::TooLarge};
    const int64_t units = Pack(entry, int64_t(steps));
    if (units > INT32_MAX) return {0, EncodedPrice::TooLarge};
    EncodedPrice encoded{int32_t(price < 0 ? -units : units), EncodedPrice::Exact};
    if (std::fabs(steps - exact) > kGuard) encoded.rounding = steps > exact ? EncodedPrice::RoundedUp : EncodedPrice::RoundedDown;
    return encoded;
}

bool IsCoarserBaseCode(char code, char than) {
    if (!CountsPlainUnits(code) || !CountsPlainUnits(than)) return false;
    return StepsInWhole(kCodes[uint8_t(code)]) < StepsInWhole(kCodes[uint8_t(than)]);
}

char ReduceBaseCode(char code, double price) {
    if (!CountsPlainUnits(code) || !EncodePrice(price, code).IsExact()) return code;
    const char coarser = CoarserBaseCode(code);
    return coarser != code && EncodePrice(price, coarser).IsExact() ? ReduceBaseCode(coarser, price) : code;
}

double BaseCodeUnit(char code) {
    switch (code >= 'a' && code <= 'z' ? code - 32 : code) {
    case 'A': return 10000;
    case 'B': return 1000;
    case 'C': return 100;
    case 'D': return 10;
    case 'E': return 1;
    case 'H': return 0.125;
    case 'I': return 0.1;
    case 'J':
    case 'R': return 0.0625;
    case 'K': return 0.03125;
    case 'L':
    case 'Q': return 0.015625;
    case 'N': return 0.001;
    case 'O': return 0.0001;
    case 'P': return 0.00001;
    case 'W': return 0.000001;
    case 'X': return 0.0000001;
    case 'Y': return 0.00000001;
    case 'Z': return 0.000000001;
    default: return 0.01;
    }
}
