// A connection that carries packets: to the Arkwell servers (EClientRemote) or to the in-process server (EClientLocal).
#pragma once
#include "platform/core/include/Threads.h"

#include <cstring>
#include <vector>

class EClient {
public:
    virtual ~EClient() = default;
    virtual bool IsLocal() const = 0;

    virtual bool Connect(const std::string& host, int port) = 0; // a port in the host text goes first
    virtual void Disconnect() = 0;
    virtual void Shutdown() = 0; // both directions; wakes who waits

    // From any thread. The place for the body, or null; between the two calls no other packet can be written.
    virtual uint8_t* OpenWritePkt(uint32_t size) = 0;
    virtual bool CloseWritePkt(bool priority, uint32_t actualSize) = 0; // priority: before packets that wait; size 0: as opened
    virtual void OnDataSent() = 0;
    virtual bool IsSending() const = 0;

    virtual uint8_t* OpenReadPkt(uint32_t& size) = 0;
    virtual void CloseReadPkt() = 0;
    virtual bool GetReadPkt(uint8_t* destination, uint32_t& size) = 0; // size 0: not complete yet
    virtual CWaitable* GetReadEvent() = 0;
    virtual CWaitable* GetWriteEvent() = 0; // ready when OnDataSent has work

    virtual uint32_t GetNBytesInBuff_Write() const { return 0; }
    virtual uint32_t GetNBytesInBuff_Read() const { return 0; }
    virtual uint32_t GetNBytesReceived() const { return 0; }
    virtual uint32_t GetNBytesSent() const { return 0; }
    virtual void ResetByteCounters() {}

    template <class M> bool Send(const M& message, bool priority = false) {
        const std::vector<uint8_t> bytes = message.Bytes();
        uint8_t* place = OpenWritePkt(uint32_t(bytes.size()));
        if (!place) return false;
        std::memcpy(place, bytes.data(), bytes.size());
        return CloseWritePkt(priority, 0);
    }
};
