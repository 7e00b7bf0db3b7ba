// Packet files are scrambled, which keeps them from a casual look and from nothing else. Doing it twice gives the plain bytes again.
#pragma once
#include <span>

namespace statlib {

inline void ScrambleBuffer(std::span<char> bytes) {
    constexpr char kScramblingValue = 0x5A; // the report server knows it
    for (char& byte : bytes) byte ^= kScramblingValue;
}

} // namespace statlib
