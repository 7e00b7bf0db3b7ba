// The connection to the remote servers: one thread connects, sends and receives, a second one tells the host what waits for it.
#include "ECommon/Globals.h"
#include "client/include/DNS.h"
#include "client/transport/EClientRemote.h"
#include "client/transport/EClientThread.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"

#include <algorithm>

namespace {

constexpr DWORD kThreadEndMs = 10000;
constexpr uint32_t kKeepAliveMs = 600000, kEchoMs = 60000, kWatchdogMs = 30000, kTickMs = 1000;
constexpr uint32_t kNoServerMs = 5000;
constexpr uint32_t kLongestPauseMs = 60000;
constexpr int kLongestFrame = 65535;
constexpr int8_t kNoAnswer = -100;
constexpr int kKeepTrying = 7;

uint32_t Spread(uint32_t bits) { return GetTickCount() & bits; } // so that many clients don't return at once

} // namespace

bool EClientThread::Connect_Arkwell() {
    if (m_remoteMainThread.IsRunning()) return true; // it still uses its client
    m_remoteClient = std::make_unique<EClientRemote>();
    m_remoteStopping = false;
    m_remoteStopEvent.Reset();
    return m_remoteMainThread.Start([this] { return MainThread_Arkwell(); });
}

int8_t EClientThread::ConnectWithWait_Arkwell(DWORD ms) {
    m_logonResult = -3;
    m_logonDoneEvent.Reset();
    Connect_Arkwell();
    // The answer is dispatched on this very thread, so the loop goes on meanwhile.
    const bool answered = PumpFor(ms, [this] {
        ProcessRemotePackets();
        return m_logonDoneEvent.Test();
    });
    const int8_t result = answered ? m_logonResult : kNoAnswer;
    if (result != 1) StopRemote();
    return result;
}

void EClientThread::SetOverrideServer(uint32_t address, uint16_t port) {
    CSingleLock lock(m_textLock);
    m_overrideAddress = address;
    m_overridePort = port;
    m_overridePending = true;
}

void EClientThread::ChooseServer(uint32_t address, uint16_t port) {
    CSingleLock lock(m_textLock); // an attempt that begins now sees both or neither
    SetOverrideServer(address, port);
    m_userDisconnect = true;
}

int EClientThread::MainThread_Arkwell() {
    m_keepAliveTimer.Start(kKeepAliveMs / m_haste);
    m_echoTimer.Start(kEchoMs / m_haste);
    m_watchdogTimer.Start(kWatchdogMs / m_haste);
    m_askedRemoteLogon = false;
    m_failedRounds = 0;
    if (!E_ASSERT(m_remotePacketThread.Start([this] { return ProcessPacketsThread_Arkwell(); }))) return 0;
    while (!m_remoteStopping)
        if (m_remoteConnected || ConnectToAServer()) ServeConnection();
    m_remotePacketThread.Join(kThreadEndMs);
    return 0;
}

// Every wait of the service ends with it.
bool EClientThread::Pause(uint32_t ms) {
    return !m_remoteStopEvent.Wait(std::max(std::min(ms, kLongestPauseMs) / m_haste, 1u)) && !m_remoteStopping;
}

bool EClientThread::ConnectToAServer() {
    std::vector<ServerService> servers = GetServerList();
    DNS* names = Globals().m_pDnsCache;
    if (servers.empty()) {
        std::string name;
        {
            CSingleLock lock(m_textLock);
            name = m_serverName;
        }
        ServerService service;
        service.port = m_serverPort;
        if (names && !name.empty()) service.address = names->GetHostAddr(name.c_str());
        if (!service.address && !m_overridePending) return Pause(kNoServerMs), false;
        servers.push_back(service);
    }
    for (size_t tried = 0; tried < servers.size(); ++tried) {
        if (m_remoteStopping) return false;
        if (m_nextServer >= servers.size()) m_nextServer = 0;
        const ServerService& server = servers[m_nextServer++];
        std::string dotted;
        {
            CSingleLock lock(m_textLock);
            m_userDisconnect = false; // whoever wanted another server gets it with this attempt
            m_serverAddress = server.address;
            m_serverPort = server.port;
            if (m_overridePending.exchange(false)) {
                m_serverAddress = m_overrideAddress;
                m_serverPort = m_overridePort;
            }
            dotted = FormatIpAddress(m_serverAddress);
            m_serverName = names ? names->GetHostName(m_serverAddress) : dotted;
        }
        SetStatus(kConnecting);
        m_logonDoneEvent.Reset();
        if (m_remoteClient->Connect(dotted, m_serverPort)) {
            OnConnected();
            return true;
        }
        m_logonDoneEvent.Set(); // whoever waits sees the old result
        if (m_remoteStopping) return false;
        SetStatus(kConnectFailed);
    }
    const uint32_t round = uint32_t(m_failedRounds++);
    if (!Pause((Spread(2047) + 3000) * std::max(round, 2u))) return false;
    if (m_failedRounds > 2 && OnAskUserToTryLogOn() != kKeepTrying) {
        DisconnectArkwell();
        m_remoteStopping = true;
    }
    return false;
}

void EClientThread::OnConnected() {
    m_echoAverage = m_echoLast = 0;
    m_failedRounds = 0;
    SetStatus(kConnected);
    m_remoteConnected = true;
    if (!m_forcedLogoff) {
        if (m_logonValuesValid)
            SendLogon_Arkwell(nullptr, nullptr);
        else if (!m_askedRemoteLogon.exchange(true))
            OnAskUserToLogOn_Arkwell();
    }
    for (ETimer* timer : {&m_keepAliveTimer, &m_echoTimer, &m_watchdogTimer}) timer->Restart();
    m_watchdogCount = 0;
}

void EClientThread::ServeConnection() {
    std::vector<uint8_t> packet(kLongestFrame);
    while (!m_remoteStopping && m_remoteConnected) {
        CWaitable* events[] = {&m_remoteStopEvent, m_remoteClient->GetReadEvent(), m_remoteClient->GetWriteEvent()};
        const int ready = WaitAny(events, DWORD(Globals().m_nArkwellMainThreadWait));
        if (ready == 0 || m_remoteStopping) return;
        if (m_userDisconnect.exchange(false)) {
            SetStatus(kUserDisconnected);
            return DisconnectArkwell();
        }
        if (m_watchdogTimer.IsExpiredNow(true)) {
            if (++m_watchdogCount > 2) {
                SetStatus(kTimedOut);
                DisconnectArkwell();
                Pause(Spread(4095) + 2000);
                return;
            }
            if (m_statusCode != kLoggingOn) SendEchoMsg_Arkwell();
        }
        if (m_keepAliveTimer.IsExpiredNow(true)) SendKeepAlive();
        if (m_echoTimer.IsExpiredNow(true)) SendEchoMsg_Arkwell();
        if (ready == 2) m_remoteClient->OnDataSent();
        if (ready == 1 && !ReceiveFrame(packet)) {
            SetStatus(kDisconnected);
            DisconnectArkwell();
            Pause(Spread(4095) + 3000);
            return;
        }
    }
}

bool EClientThread::ReceiveFrame(std::vector<uint8_t>& packet) {
    uint32_t size = 0;
    if (!m_remoteClient->GetReadPkt(packet.data(), size)) return false;
    if (m_statusCode != kExcellent) SetStatus(kExcellent);
    m_watchdogTimer.Restart();
    m_watchdogCount = 0;
    if (!size) return true; // not complete yet, or a sign of life
    m_bytesReceived += size;
    const uint32_t full = m_remoteRing.Size() / 10 * 9;
    if (m_remoteRing.BytesUsed() > full) {
        m_remotePacketsEvent.Set();
        Pause(20); // the host is slower than the servers
    }
    while (!m_remoteRing.Put(packet.data(), size))
        if (!Pause(1)) return true;
    m_remotePacketsEvent.Set();
    return true;
}

int EClientThread::ProcessPacketsThread_Arkwell() {
    m_remoteTickTimer.Start(kTickMs);
    enum { kStop, kPackets };
    CWaitable* events[] = {&m_remoteStopEvent, &m_remotePacketsEvent};
    while (!m_remoteStopping) {
        const DWORD wait = std::min(m_remoteTickTimer.Remaining(ClockMs()), DWORD(Globals().m_nArkwellPacketThreadWait));
        const int ready = WaitAny(events, wait);
        if (ready == kStop || m_remoteStopping) break;
        if (m_remoteTickTimer.IsExpiredNow(true) || Globals().m_bAccelerateDllTimeAndExpireAll) {
            OnNotification();
            PostWork(4);
        }
        if (Globals().m_bOutputDebugArkwellEvent1 && ready == kPackets) OutputDebugString("Arkwell Client Event 1\n");
        if (!m_remoteRing.IsEmpty()) PostWork(2);
    }
    return 1;
}

void EClientThread::DisconnectArkwell() {
    constexpr int kDrainSteps = 20;
    m_discardRemotePackets = true;
    m_remotePacketsEvent.Set();
    if (m_remoteClient) m_remoteClient->Disconnect();
    m_remoteConnected = m_remoteLoggedOn = false;
    OnDisconnected_Arkwell();
    // The host's thread is the ring's reader. Called there, or at the end, nobody else would empty it.
    if (m_remoteStopping || !m_remoteMainThread.IsCurrent()) {
        uint32_t size = 0;
        while (m_remoteRing.Peek(size)) m_remoteRing.Advance(true);
    } else {
        for (int i = 0; i < kDrainSteps && !m_remoteRing.IsEmpty(); ++i)
            if (!Pause(1000)) break;
    }
    m_discardRemotePackets = false;
}

void EClientThread::StopRemote() {
    // Asked first: once it is told to stop, the thread may end at any moment, and it leaves its socket open.
    const bool wasRunning = m_remoteMainThread.IsRunning();
    SetStatus(kShuttingDown);
    m_remoteStopping = true;
    m_remoteStopEvent.Set();
    if (wasRunning) {
        const uint32_t began = ClockMs();
        do m_remoteClient->Shutdown(); // ends a connect or a send under way, also one that begins just now
        while (!m_remoteMainThread.Join(100) && ClockMs() - began < kThreadEndMs);
        if (!E_ASSERT(!m_remoteMainThread.IsRunning())) return;
        DisconnectArkwell();
    }
    SetStatus(kShutDown);
}
