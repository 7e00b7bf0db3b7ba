// Which fields of a quote row have changed since it was last drawn.
#pragma once
#include <bitset>
#include <cstdint>

class FieldChangeSet {
public:
    void Clear() { *this = {}; }
    bool Add(uint8_t field) { // false: it was in already
        if (m_bits[field]) return false;
        m_bits[field] = m_changed = true;
        return true;
    }
    bool Merge(const FieldChangeSet& other) {
        const auto merged = m_bits | other.m_bits;
        if (merged == m_bits) return false;
        m_bits = merged;
        return m_changed = true;
    }
    bool Contains(uint8_t field) const { return m_bits[field]; }
    bool IsEmpty() const { return !m_changed && m_bits.none(); }
    void SetChanged(bool changed) { m_changed = changed; } // a row may ask for a redraw without naming fields
    bool IsChanged() const { return m_changed; }

private:
    bool m_changed = false;
    std::bitset<256> m_bits;
};
