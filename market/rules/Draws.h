// The repeatable random numbers that the whole market follows from: one stream a kind, any of its numbers at once.
#pragma once
#include <cstdint>
#include <string_view>

constexpr uint64_t Mix(uint64_t z) {
    z += 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return z ^ z >> 31;
}

constexpr uint64_t HashText(std::string_view text) {
    uint64_t hash = 0xCBF29CE484222325;
    for (char c : text) hash = (hash ^ uint8_t(c)) * 0x100000001B3;
    return hash;
}

class Draws {
public:
    constexpr Draws() = default;
    explicit constexpr Draws(uint64_t seed, std::string_view symbol = {}) : m_key(Mix(symbol.empty() ? seed : seed + HashText(symbol))) {}

    constexpr uint64_t Stream(uint64_t kind) const { return Mix(m_key + kind); } // Mix(stream + n) is its n-th number
    constexpr uint64_t operator()(uint64_t kind, uint64_t n) const { return Mix(Stream(kind) + n); }

private:
    uint64_t m_key = 0;
};

// Rounds down, below zero too.
constexpr int64_t FloorDiv(int64_t a, int64_t b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); }
constexpr int64_t FloorMod(int64_t a, int64_t b) { return a - FloorDiv(a, b) * b; }
