// Packets between one writer and one reader, written and read in place. Neither waits for the other: each moves only its own index.
#pragma once
#include "platform/core/include/Types.h"

#include <atomic>
#include <cstring>
#include <vector>

template <class Length> class PacketRing {
public:
    explicit PacketRing(uint32_t size = 0) { Init(size); }

    void Init(uint32_t size) { // while nobody uses it
        m_data.assign(size, 0);
        m_write = m_read = 0;
    }
    uint32_t Size() const { return uint32_t(m_data.size()); }
    bool IsEmpty() const { return m_write.load(std::memory_order_acquire) == m_read.load(std::memory_order_acquire); }
    uint32_t BytesUsed() const {
        const uint32_t w = m_write.load(std::memory_order_acquire), r = m_read.load(std::memory_order_acquire);
        return w >= r ? w - r : Size() + w - r;
    }

    // Room for a packet, or null. It becomes visible with Commit(true).
    uint8_t* Reserve(uint32_t length) {
        const uint64_t need = uint64_t(length) + L;
        uint32_t w = m_write.load(std::memory_order_relaxed);
        const uint32_t r = m_read.load(std::memory_order_acquire);
        if (length == 0 || length > Length(-1)) return nullptr;
        if (w < r) {
            if (w + need >= r) return nullptr; // a full ring must not look empty
        } else if (Size() < w + need + L) {    // the mark below needs its place behind every packet
            if (need >= r) return nullptr;
            if (w + L <= Size()) PutLength(w, 0); // the reader goes on at the start
            w = 0;
        }
        PutLength(w, Length(length));
        m_opened = w;
        return &m_data[w + L];
    }
    void Commit(bool keep) {
        if (keep) m_write.store(m_opened + GetLength(m_opened) + L, std::memory_order_release);
    }
    bool Put(const void* data, uint32_t length) {
        uint8_t* place = Reserve(length);
        if (!place) return false;
        std::memcpy(place, data, length);
        Commit(true);
        return true;
    }

    // The next packet, or null. It stays until Advance(true).
    uint8_t* Peek(uint32_t& length) {
        const uint32_t w = m_write.load(std::memory_order_acquire);
        uint32_t r = m_read.load(std::memory_order_relaxed);
        if (r == w) return nullptr;
        if (GetLength(r) == 0) {
            m_read.store(r = 0, std::memory_order_release);
            if (w == 0) return nullptr;
        }
        length = GetLength(r);
        return &m_data[r + L];
    }
    void Advance(bool taken) {
        const uint32_t r = m_read.load(std::memory_order_relaxed);
        if (taken) m_read.store(r + GetLength(r) + L, std::memory_order_release);
    }

private:
    static constexpr uint32_t L = sizeof(Length);
    uint32_t GetLength(uint32_t at) const {
        Length v;
        std::memcpy(&v, &m_data[at], L);
        return v;
    }
    void PutLength(uint32_t at, Length v) { std::memcpy(&m_data[at], &v, L); }

    std::vector<uint8_t> m_data;
    std::atomic<uint32_t> m_write{0}, m_read{0};
    uint32_t m_opened = 0;
};
using RingBuffer = PacketRing<uint16_t>;       // packets from the remote server for the GUI thread
using SharedRingBuffer = PacketRing<uint32_t>; // requests to the in-process server
