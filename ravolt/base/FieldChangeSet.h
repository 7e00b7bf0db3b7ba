// Which fields of a quote row have changed since it was last drawn. Ids from -128 to 255; those below 0 are the program's own fields.
#pragma once
#include <bitset>
#include <cstdint>

class FieldChangeSet {
public:
    static FieldChangeSet All() {
        FieldChangeSet all;
        all.m_bits.set();
        return all;
    }
    void Clear() { m_bits.reset(); }
    void Add(int16_t field) {
        if (IsId(field)) m_bits.set(size_t(field - kFirst));
    }
    bool Merge(const FieldChangeSet& other) { // false: all were in already
        const auto before = m_bits;
        return (m_bits |= other.m_bits) != before;
    }
    bool Contains(int16_t field) const { return IsId(field) && m_bits[size_t(field - kFirst)]; }
    bool IsEmpty() const { return m_bits.none(); }

private:
    static constexpr int kFirst = -128, kLast = 255;
    static constexpr bool IsId(int16_t field) { return field >= kFirst && field <= kLast; }

    std::bitset<kLast - kFirst + 1> m_bits;
};
