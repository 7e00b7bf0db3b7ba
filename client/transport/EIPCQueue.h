// The channel of the local service: a ring of packets in each direction with an event beside it. The in-process server makes it, the
// session opens it by its name.
#pragma once
#include "client/transport/RingBuffer.h"
#include "platform/core/include/Threads.h"

#include <map>
#include <memory>
#include <string>

class EIPCQueue {
public:
    bool Create(const std::string& name, uint32_t readSize, uint32_t writeSize); // the server's end
    bool Open(const std::string& name);                                          // the client's end; false while there is no server

    // Packets are written and read in place. Several writers of one end need a lock of their own.
    uint8_t* OpenWritePkt(uint32_t size); // null when the ring has no room
    void CloseWritePkt(bool keep);        // wakes the other end
    uint8_t* OpenReadPkt(uint32_t& size); // null when none waits
    void CloseReadPkt(bool taken);

    uint32_t BytesToRead() const { return m_channel ? m_read->BytesUsed() : 0; }
    uint32_t BytesWritten() const { return m_channel ? m_write->BytesUsed() : 0; }
    CEvent* ReadEvent() const { return m_readEvent; }   // the other end has written
    CEvent* WriteEvent() const { return m_writeEvent; } // this end has written

private:
    struct Channel {
        SharedRingBuffer toServer, toClient;
        CEvent serverWrote, clientWrote;
    };
    static std::map<std::string, std::weak_ptr<Channel>>& Names(); // of the channels in this process
    void Use(std::shared_ptr<Channel> channel, bool server);

    std::shared_ptr<Channel> m_channel;
    SharedRingBuffer *m_read = nullptr, *m_write = nullptr;
    CEvent *m_readEvent = nullptr, *m_writeEvent = nullptr;
};
