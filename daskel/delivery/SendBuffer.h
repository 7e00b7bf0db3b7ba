// The bytes that a client's socket has not taken yet. It holds memory only while there are some.
#pragma once
#include <cstdint>
#include <span>
#include <vector>

class SendBuffer {
public:
    std::span<const uint8_t> Waiting() const { return std::span(m_bytes).subspan(m_sent); }
    size_t Size() const { return m_bytes.size() - m_sent; }
    bool IsEmpty() const { return m_bytes.empty(); }

    void Append(std::span<const uint8_t> bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }
    void Remove(size_t count) {
        m_sent += count;
        if (m_sent < m_bytes.size() / 2) return; // moving the rest pays only now and then
        m_bytes = {m_bytes.begin() + ptrdiff_t(m_sent), m_bytes.end()};
        m_sent = 0;
        if (m_bytes.empty()) m_bytes.shrink_to_fit();
    }

private:
    std::vector<uint8_t> m_bytes;
    size_t m_sent = 0;
};
