// The packets of the broadcast on their way from the data-access library's thread to the GUI thread, and what the library reports of
// it. Owned by the main window, since the broadcast outlasts a link.
#pragma once
#include <cstdint>
#include <deque>
#include <mutex>
#include <span>
#include <string>

enum class BroadcastState { Off, Enabling, Enabled, Refused, NotOffered };

struct BroadcastReport {
    std::string address, statusText;
    int port = 0;
    uint64_t queued = 0, taken = 0, refused = 0;
    uint64_t statusReports = 0, gaps = 0;
};

class CUDPFlow {
public:
    static constexpr size_t kMostPackets = 9999;

    CUDPFlow();
    ~CUDPFlow();

    bool Enable(int socket); // then the server of that socket must get the enable message
    void Disable(BroadcastState state = BroadcastState::Off);
    BroadcastState State() const;
    const std::string& EnableMessage() const { return m_enableMessage; }

    int Take(std::span<uint8_t> buffer); // the oldest packet's length; 0 when none waits, -1 when it did not fit
    void FreeAll();
    BroadcastReport Report() const;
    void ResetCounters();

private:
    static int BroadcastPacketHandler(uint8_t* packet, int length);
    static int BroadcastInfoHandler(uint16_t port, const int32_t values[5], const char* address);
    static int BroadcastStatusHandler(int status, uint32_t sequence, uint32_t previous, const char* text);
    void SetState(BroadcastState state);

    mutable std::mutex m_lock;
    BroadcastState m_state = BroadcastState::Off;
    std::deque<std::span<uint8_t>> m_packets; // borrowed from the library
    BroadcastReport m_report;
    bool m_reportsBegan = false;
    std::string m_enableMessage; // of the GUI thread
};
