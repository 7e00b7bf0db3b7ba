#include "client/transport/McQueue.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>
#include <cstring>

namespace {
constexpr uint8_t kGuard = 0xAB;
}

McQueueByteArray::McQueueByteArray(uint32_t size, int pad) : m_size(size), m_bytes(size + std::max(pad, 0), kGuard) {
    std::fill_n(m_bytes.begin(), size, uint8_t(0));
}

bool McQueueByteArray::Check() const {
    const bool whole = std::all_of(m_bytes.begin() + m_size, m_bytes.end(), [](uint8_t byte) { return byte == kGuard; });
    return whole || E_ASSERT(!"Packet buffer overrun");
}

McQueue::McQueue(std::string name) : m_name(std::move(name)) {}

std::unique_ptr<McQueueByteArray> McQueue::NewPacket(uint32_t size) {
    CSingleLock lock(m_lock);
    if (m_closed || !E_ASSERT(size > 0)) return nullptr;
    return std::make_unique<McQueueByteArray>(size, Globals().m_nPacketPad);
}

void McQueue::Put(std::unique_ptr<McQueueByteArray> packet) {
    if (!packet) return;
    packet->Check();
    {
        CSingleLock lock(m_lock);
        if (m_closed) return;
        m_packets.push_back(std::move(packet));
    }
    m_writeEvent.Set();
}

void McQueue::Put(std::span<const uint8_t> bytes) {
    std::unique_ptr<McQueueByteArray> packet = NewPacket(uint32_t(bytes.size()));
    if (packet) std::memcpy(packet->Data(), bytes.data(), bytes.size());
    Put(std::move(packet));
}

uint32_t McQueue::Count() const {
    CSingleLock lock(m_lock);
    return uint32_t(m_packets.size());
}

void McQueue::Close() {
    CSingleLock lock(m_lock);
    m_closed = true;
    m_packets.clear();
}

// One by one: a consumer that runs the message loop comes here again, and must not get the later packets before the earlier ones.
void McQueue::Drain(const std::function<void(std::span<const uint8_t>)>& consumer) {
    for (;;) {
        std::unique_ptr<McQueueByteArray> packet;
        {
            CSingleLock lock(m_lock);
            if (m_packets.empty()) return;
            packet = std::move(m_packets.front());
            m_packets.pop_front();
        }
        consumer(packet->Bytes());
    }
}
