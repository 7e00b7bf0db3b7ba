#include "outside/implode/Codes.h"

namespace implode {
namespace {

// Lengths, run-length coded: the low four bits are the code's length, the high four how many more symbols have it.
// The codes follow from them: by length, then by symbol, inverted, the highest bit first.
template <size_t N, size_t Runs> constexpr std::array<Code, N> Codes(const uint8_t (&runs)[Runs]) {
    std::array<Code, N> codes{};
    size_t symbol = 0;
    for (uint8_t run : runs)
        for (int n = run >> 4; n >= 0; --n) codes[symbol++].length = run & 15;
    unsigned next = 0;
    for (int length = 1; length <= 15; ++length, next <<= 1)
        for (Code& code : codes) {
            if (code.length != length) continue;
            for (int bit = 0; bit < length; ++bit)
                if (!(next >> bit & 1)) code.bits |= uint16_t(1u << (length - 1 - bit));
            ++next;
        }
    return codes;
}

constexpr uint8_t kLengthRuns[] = {3, 2, 19, 36, 53, 38, 23};
constexpr uint8_t kDistanceRuns[] = {2, 20, 53, 230, 247, 151, 248};
constexpr uint8_t kTextRuns[] = {11, 124, 8,  7,  28, 7,  188, 13,  76,  4,   10,  8,   12, 10, 12, 10, 8,  23, 8,  9,  7,  6,  7,  8,  7,
                                 6,  55,  8,  23, 24, 12, 11,  7,   9,   11,  12,  6,   7,  22, 5,  7,  24, 6,  11, 9,  6,  7,  22, 7,  11,
                                 38, 7,   9,  8,  25, 11, 8,   11,  9,   12,  8,   12,  5,  38, 5,  38, 5,  11, 7,  5,  6,  21, 6,  10, 53,
                                 8,  7,   24, 10, 27, 44, 253, 253, 253, 252, 252, 252, 13, 12, 45, 12, 45, 12, 61, 12, 45, 44, 173};

} // namespace

constexpr std::array<Code, 16> kLengthCodes = Codes<16>(kLengthRuns);
constexpr std::array<Code, 64> kDistanceCodes = Codes<64>(kDistanceRuns);
constexpr std::array<Code, 256> kTextCodes = Codes<256>(kTextRuns);

constexpr Lookup<7> kLengthLookup(kLengthCodes);
constexpr Lookup<8> kDistanceLookup(kDistanceCodes);
constexpr Lookup<13> kTextLookup(kTextCodes);

template <class L> constexpr bool Complete(const L& lookup) {
    for (const auto& entry : lookup.entries)
        if (!entry.length) return false;
    return true;
}
static_assert(Complete(kLengthLookup) && Complete(kDistanceLookup) && Complete(kTextLookup));
static_assert(kTextCodes[' '].bits == 0b1111 && kTextCodes[' '].length == 4);

} // namespace implode
