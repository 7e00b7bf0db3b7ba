#include "daskel/feed/UDPFlow.h"

#include "daskel/base/CmdLine.h"
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Text.h"

static CUDPFlow* s_flow = nullptr; // the library's handlers carry no object

CUDPFlow::CUDPFlow() { s_flow = this; }

CUDPFlow::~CUDPFlow() {
    Disable();
    s_flow = nullptr;
}

bool CUDPFlow::Enable(int socket) {
    WriteLog(Format("BCAST->EnableBroadcast called: %d", State()));
    SetState(BroadcastState::Enabling); // also after a reconnect: the server sends from another port then
    FreeAll();
    char message[1024] = {};
    if (!tolbrin::EnableBroadcast(socket, message, sizeof message - 1, BroadcastPacketHandler, BroadcastInfoHandler,
                                  BroadcastStatusHandler)) {
        WriteLog("Broadcast Failed Enable");
        return false;
    }
    m_enableMessage = message;
    WriteLog("Broadcast Enabled : Sending enable message " + m_enableMessage);
    SetState(BroadcastState::Enabled);
    return true;
}

void CUDPFlow::Disable(BroadcastState state) {
    if (State() == BroadcastState::Enabled) tolbrin::DisableBroadcast();
    SetState(state);
    FreeAll();
    m_enableMessage.clear();
}

BroadcastState CUDPFlow::State() const {
    const std::lock_guard lock(m_lock);
    return m_state;
}

void CUDPFlow::SetState(BroadcastState state) {
    const std::lock_guard lock(m_lock);
    m_state = state;
}

int CUDPFlow::Take(std::span<uint8_t> buffer) {
    const std::lock_guard lock(m_lock);
    if (m_packets.empty()) return 0;
    const std::span<uint8_t> packet = m_packets.front();
    m_packets.pop_front();
    const bool fits = packet.size() <= buffer.size();
    if (fits) {
        std::ranges::copy(packet, buffer.begin());
        ++m_report.taken;
    }
    tolbrin::FreePacket(packet.data());
    return fits ? int(packet.size()) : -1;
}

void CUDPFlow::FreeAll() {
    const std::lock_guard lock(m_lock);
    for (const std::span<uint8_t> packet : m_packets) tolbrin::FreePacket(packet.data());
    m_packets.clear();
}

BroadcastReport CUDPFlow::Report() const {
    const std::lock_guard lock(m_lock);
    return m_report;
}

void CUDPFlow::ResetCounters() {
    const std::lock_guard lock(m_lock);
    m_report.queued = m_report.taken = m_report.statusReports = m_report.gaps = 0;
}

int CUDPFlow::BroadcastPacketHandler(uint8_t* packet, int length) {
    const std::lock_guard lock(s_flow->m_lock);
    if (s_flow->m_state != BroadcastState::Enabled || length <= 0) return tolbrin::FreePacket(packet);
    if (s_flow->m_packets.size() >= kMostPackets) {
        ++s_flow->m_report.refused;
        return 0;
    }
    s_flow->m_packets.emplace_back(packet, size_t(length));
    ++s_flow->m_report.queued;
    return length;
}

int CUDPFlow::BroadcastInfoHandler(uint16_t port, const int32_t[5], const char* address) {
    const std::lock_guard lock(s_flow->m_lock);
    s_flow->m_report.port = port;
    return std::exchange(s_flow->m_report.address, address).empty();
}

int CUDPFlow::BroadcastStatusHandler(int status, uint32_t sequence, uint32_t previous, const char* text) {
    WriteLog(Format("BCStatus:%d curseq:%d preseq:%d %s", status, sequence, previous, text));
    const std::lock_guard lock(s_flow->m_lock);
    if (!std::exchange(s_flow->m_reportsBegan, true)) return 1;
    BroadcastReport& report = s_flow->m_report;
    ++report.statusReports;
    if (status == tolbrin::kBroadcastGap) ++report.gaps;
    report.statusText = text;
    return 1;
}
