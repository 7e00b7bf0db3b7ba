// Packets from the in-process server and the adapters to the session.
#pragma once
#include "platform/core/include/Threads.h"

#include <deque>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A packet under construction, with guard bytes behind it.
class McQueueByteArray {
public:
    McQueueByteArray(uint32_t size, int pad);
    uint8_t* Data() { return m_bytes.data(); }
    std::span<const uint8_t> Bytes() const { return {m_bytes.data(), m_size}; }
    bool Check() const; // reports guard bytes that were overwritten

private:
    uint32_t m_size;
    std::vector<uint8_t> m_bytes;
};

class McQueue {
public:
    explicit McQueue(std::string name);
    std::unique_ptr<McQueueByteArray> NewPacket(uint32_t size); // null once closed
    void Put(std::unique_ptr<McQueueByteArray> packet);         // dropped once closed
    void Put(std::span<const uint8_t> bytes);
    uint32_t Count() const;
    void Close(); // drops what waits
    // Hands over every packet in order, also those that come while it runs; no lock is held meanwhile.
    void Drain(const std::function<void(std::span<const uint8_t>)>& consumer);
    CEvent& WriteEvent() { return m_writeEvent; }
    const std::string& Name() const { return m_name; }

private:
    mutable CCriticalSection m_lock;
    CEvent m_writeEvent;
    std::string m_name;
    std::deque<std::unique_ptr<McQueueByteArray>> m_packets;
    bool m_closed = false;
};
