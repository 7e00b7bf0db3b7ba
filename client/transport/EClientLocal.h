// The session's connection to the in-process server. Requests go through the ring of the local channel; most answers come back
// through the session's packet queue.
#pragma once
#include "client/transport/EClient.h"
#include "client/transport/EIPCQueue.h"

constexpr char kLocalChannel[] = "Zentrik";

class EClientLocal : public EClient {
public:
    bool Init(); // false before the server has made the channel

    bool IsLocal() const override { return true; }
    bool Connect(const std::string&, int) override { return true; }
    void Disconnect() override {}
    void Shutdown() override {}
    uint8_t* OpenWritePkt(uint32_t size) override;
    bool CloseWritePkt(bool priority, uint32_t actualSize) override;
    void OnDataSent() override {}
    bool IsSending() const override { return m_queue.BytesWritten() > 0; }
    uint8_t* OpenReadPkt(uint32_t& size) override;
    void CloseReadPkt() override;
    bool GetReadPkt(uint8_t* destination, uint32_t& size) override;
    CWaitable* GetReadEvent() override { return m_queue.ReadEvent(); }
    CWaitable* GetWriteEvent() override { return m_queue.WriteEvent(); }
    uint32_t GetNBytesInBuff_Write() const override { return m_queue.BytesWritten(); }
    uint32_t GetNBytesInBuff_Read() const override { return m_queue.BytesToRead(); }

private:
    EIPCQueue m_queue;
    CCriticalSection m_writers, m_readers; // held from open to close
};
