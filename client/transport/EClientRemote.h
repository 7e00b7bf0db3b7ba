// The connection to an Arkwell server: frames of a 16-bit length and a body over one socket. A frame that finds no room is queued, so
// nobody waits for the network; the connection thread sends it when the socket has room again.
#pragma once
#include "client/transport/EClient.h"
#include "platform/core/include/Sockets.h"

#include <atomic>
#include <deque>

class EClientRemote : public EClient {
public:
    bool IsLocal() const override { return false; }
    bool Connect(const std::string& host, int port) override;
    void Disconnect() override;
    void Shutdown() override;
    uint8_t* OpenWritePkt(uint32_t size) override; // longer bodies than 64,998 bytes are cut
    bool CloseWritePkt(bool priority, uint32_t actualSize) override;
    void OnDataSent() override;
    bool IsSending() const override;
    uint8_t* OpenReadPkt(uint32_t& size) override;
    void CloseReadPkt() override {}
    bool GetReadPkt(uint8_t* destination, uint32_t& size) override;
    CWaitable* GetReadEvent() override { return &m_socket.Readable(); }
    CWaitable* GetWriteEvent() override;
    uint32_t GetNBytesReceived() const override { return m_received; }
    uint32_t GetNBytesSent() const override { return m_sent; }
    void ResetByteCounters() override { m_received = m_sent = 0; }

private:
    bool SendQueued(); // false when the connection is lost

    CStreamSocket m_socket;
    mutable CCriticalSection m_writeLock; // held from OpenWritePkt to CloseWritePkt
    std::vector<uint8_t> m_frame;         // being written
    std::deque<std::vector<uint8_t>> m_queue;
    size_t m_frontSent = 0;       // bytes of the first frame that have gone
    size_t m_urgent = 0;          // frames at the front that no urgent one may pass
    CEvent m_queuedEvent;         // the connection thread has to wait for room now
    std::vector<uint8_t> m_input; // the frame that is coming in
    size_t m_inputSize = 0;       // of it so far, with its length
    std::vector<uint8_t> m_body;  // the last whole one
    std::atomic<uint32_t> m_received{0}, m_sent{0};
};
