// The fixed prefix codes of the imploded stream, for the writer and the reader.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>

namespace implode {

constexpr int kLongestCopy = 518; // the length behind it ends the data
constexpr int kEndLength = 519;

struct Code {
    uint16_t bits = 0; // the first bit of the stream is the lowest
    uint8_t length = 0;
};

// Finds the symbol whose code the next bits begin with.
template <int Width> struct Lookup {
    struct Entry {
        uint8_t symbol = 0, length = 0; // length 0: no code begins so
    };
    std::array<Entry, 1 << Width> entries{};

    template <std::size_t N> constexpr explicit Lookup(const std::array<Code, N>& codes) {
        for (std::size_t symbol = 0; symbol < N; ++symbol)
            for (unsigned next = codes[symbol].bits; next < (1u << Width); next += 1u << codes[symbol].length)
                entries[next] = {uint8_t(symbol), codes[symbol].length};
    }
};

// A copy's length is the base of its class, 2 more, and the value of the extra bits.
constexpr std::array<uint16_t, 16> kLengthBase{0, 1, 2, 3, 4, 5, 6, 7, 8, 10, 14, 22, 38, 70, 134, 262};
constexpr std::array<uint8_t, 16> kLengthExtra{0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8};

// A program and the libraries that it loads each link a copy of their own.
#pragma GCC visibility push(hidden)
extern const std::array<Code, 16> kLengthCodes;
extern const std::array<Code, 64> kDistanceCodes; // of the distance's high part
extern const std::array<Code, 256> kTextCodes;    // of the literals in text mode

extern const Lookup<7> kLengthLookup;
extern const Lookup<8> kDistanceLookup;
extern const Lookup<13> kTextLookup;
#pragma GCC visibility pop

} // namespace implode
