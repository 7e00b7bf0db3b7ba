// The average of the last hundred values.
#pragma once
#include <array>
#include <cstddef>

class CDkMovingAverage {
public:
    void Add(int value) {
        m_total += value - m_values[m_position];
        m_values[m_position] = value;
        m_position = (m_position + 1) % m_values.size();
        if (m_held < int(m_values.size())) ++m_held;
    }
    int Average() const { return m_held ? m_total / m_held : 0; }

private:
    std::array<int, 100> m_values{};
    size_t m_position = 0;
    int m_held = 0, m_total = 0;
};
