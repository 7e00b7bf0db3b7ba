// Values of 1 to 32 bits one behind the other, the highest bit first. Trades and stored columns are packed this way.
#pragma once
#include "platform/core/include/Types.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>
#include <vector>

inline unsigned BitsNeeded(uint32_t value) { return value ? unsigned(std::bit_width(value)) : 1; }

// Both touch the eight bytes from the first one on, whatever the width.
inline uint32_t ReadBits(const uint8_t* data, size_t position, unsigned bits) {
    uint64_t window;
    std::memcpy(&window, data + position / 8, sizeof window);
    return uint32_t(__builtin_bswap64(window) << position % 8 >> (64 - bits));
}
inline void WriteBits(uint8_t* data, size_t position, unsigned bits, uint32_t value) {
    uint64_t window;
    std::memcpy(&window, data + position / 8, sizeof window);
    const unsigned shift = 64 - bits - position % 8;
    const uint64_t mask = ((uint64_t(1) << bits) - 1) << shift;
    window = __builtin_bswap64((__builtin_bswap64(window) & ~mask) | (uint64_t(value) << shift & mask));
    std::memcpy(data + position / 8, &window, sizeof window);
}

// A read past the end gives 0 and sets `bad`.
class BitReader {
public:
    explicit BitReader(std::span<const uint8_t> data) : m_data(data) {}
    uint32_t Read(unsigned bits) {
        if (bits > Left()) {
            bad = true;
            m_position = 8 * m_data.size();
            return 0;
        }
        uint8_t window[8] = {};
        const std::span<const uint8_t> rest = m_data.subspan(m_position / 8);
        std::memcpy(window, rest.data(), std::min(rest.size(), sizeof window));
        const uint32_t value = ReadBits(window, m_position % 8, bits);
        m_position += bits;
        return value;
    }
    bool Bit() { return Read(1) != 0; }
    uint32_t VarBits() { return Read(Read(5) + 1); } // the width, then the value
    size_t Left() const { return 8 * m_data.size() - m_position; }
    bool bad = false;

private:
    std::span<const uint8_t> m_data;
    size_t m_position = 0;
};

class BitWriter {
public:
    void Write(unsigned bits, uint32_t value) {
        m_data.resize((m_position + bits + 7) / 8 + 7); // room for the last window
        WriteBits(m_data.data(), m_position, bits, value);
        m_position += bits;
    }
    void Bit(bool bit) { Write(1, bit); }
    void VarBits(uint32_t value) {
        Write(5, BitsNeeded(value) - 1);
        Write(BitsNeeded(value), value);
    }
    std::vector<uint8_t> Release() { // whole bytes
        m_data.resize((m_position + 7) / 8);
        m_position = 0;
        return std::move(m_data);
    }

private:
    std::vector<uint8_t> m_data;
    size_t m_position = 0;
};
