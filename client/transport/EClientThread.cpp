#include "client/transport/EClientThread.h"

#include "ECommon/Globals.h"
#include "client/transport/EClientLocal.h"
#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr DWORD kThreadEndMs = 10000;
constexpr int kRemotePacketsAStep = 256; // the rest waits, so that the window stays responsive

struct StatusRow {
    int code;
    const char* text;
};
constexpr StatusRow kStatusTexts[] = {
    // with the server's name, then the socket error
    {kTimedOut, "Connection to %s timed out!"},
    {kConnecting, "Connecting to %s"},
    {kConnected, "Connected to %s"},
    {kConnectFailed, "Connection to %s failed %s"},
    {kDisconnected, "Disconnected from %s %s"},
    {kLoggedOn, "Logged On."},
    {kLoggingOn, "Logging on to %s"},
    {kShuttingDown, "Shutting Down..."},
    {kShutDown, "Shut Down"},
    {kExcellent, "Connection Excellent."},
    {kBetterServer, "A better connection is available.\n"},
    {kUserDisconnected, "User Disconnected\n"},
    {kPreparing, "Preparing %s"},
    {kSeekingArkwell, "Seeking logon info for Arkwell"},
    {kSeekingZentrik, "Seeking logon info for Zentrik"},
};

// Short ones, for the end of a status line. Without an error the peer has simply hung up.
constexpr StatusRow kSocketErrorTexts[] = {
    {0, ""},
    {kSocketNoAddress, "No server at this address"},
    {kSocketNetDown, "Network Down"},
    {kSocketAborted, "Connection Aborted"},
    {kSocketReset, "Connection Reset"},
    {kSocketNoBuffers, "No buffers"},
    {kSocketTimedOut, "Timed out"},
    {kSocketRefused, "Connection refused"},
    {kSocketHostUnreachable, "Server unreachable"},
};

const StatusRow* FindRow(std::span<const StatusRow> rows, int code) {
    const auto row = std::ranges::find(rows, code, &StatusRow::code);
    return row == rows.end() ? nullptr : &*row;
}

} // namespace

EClientThread::EClientThread() = default;

EClientThread::~EClientThread() { E_ASSERT(!m_remoteMainThread.IsRunning() && !m_localMainThread.IsRunning()); }

void EClientThread::CreateQueues(uint32_t ringSize) {
    m_serverSendsQueue = std::make_unique<McQueue>("EServer sends ");
    m_clientSendsQueue = std::make_unique<McQueue>("Client sends ");
    m_remoteRing.Init(ringSize);
}

bool EClientThread::CreateLocalService() {
    m_server = std::make_unique<EServer>(*m_serverSendsQueue, [this] { PostWork(16); });
    if (!m_server->InitLocal()) return false;
    auto client = std::make_unique<EClientLocal>();
    if (!E_ASSERT(client->Init())) return false;
    m_localClient = std::move(client);
    return true;
}

void EClientThread::CloseQueues() {
    if (m_serverSendsQueue) m_serverSendsQueue->Close();
    if (m_clientSendsQueue) m_clientSendsQueue->Close();
}

void EClientThread::SetStatus(int code) {
    m_statusCode = code;
    ShowStatus(GetStatusText());
}

std::string EClientThread::GetStatusText() {
    const int code = m_statusCode;
    if (code == kLogonResult) return GetLogonResultString();
    const StatusRow* const row = FindRow(kStatusTexts, code);
    if (!row) return "";
    CSingleLock lock(m_textLock);
    return Format(row->text, m_serverName, GetSocketErrorText());
}

ConnectionState EClientThread::GetStatus() const {
    CSingleLock lock(m_textLock);
    return {m_statusCode, m_serverName, m_serverPort, m_echoAverage, m_bytesReceived, m_remoteRing.BytesUsed()};
}

std::string EClientThread::GetSocketErrorText() {
    const int error = GetLastSocketError();
    const StatusRow* const row = FindRow(kSocketErrorTexts, error);
    return row ? row->text : Format("(%d)", error);
}

std::string EClientThread::GetProgramFolder() {
    std::string folder = ProgramFolder();
    if (!folder.ends_with('/') && !folder.ends_with('\\')) folder += '/';
    return folder;
}

void EClientThread::ProcessLocalPackets() {
    if (m_localStopping || !m_serverSendsQueue) return;
    m_serverSendsQueue->Drain([this](std::span<const uint8_t> packet) { ProcessMsg(packet); });
    uint32_t size = 0;
    while (m_localClient && !m_localStopping && !Globals().m_bClientClosing) {
        const uint8_t* packet = m_localClient->OpenReadPkt(size);
        if (!packet) return;
        const std::vector<uint8_t> copy(packet, packet + size); // its handler may come back here
        m_localClient->CloseReadPkt();
        CSingleLock lock(m_msgLock);
        ProcessMsg(copy);
    }
}

void EClientThread::ProcessRemotePackets() {
    std::vector<uint8_t> copy;
    for (int count = 0; count < kRemotePacketsAStep; ++count) {
        uint32_t size = 0;
        const uint8_t* packet = m_remoteStopping ? nullptr : m_remoteRing.Peek(size);
        if (!packet) return;
        copy.assign(packet, packet + size);
        m_remoteRing.Advance(true);
        CSingleLock lock(m_msgLock);
        if (!m_discardRemotePackets) ProcessMsg(copy);
    }
    if (!m_remoteRing.IsEmpty()) PostWork(2);
}

void EClientThread::ProcessAllTheLocalClientsRequests() {
    if (m_server) m_server->ProcessRequests(); // without the local service none can wait
}

void EClientThread::ProcessMsg(std::span<const uint8_t> packet) {
    if (packet.empty() || OnProcessMsg(packet)) return;
    switch (packet[0]) {
    case ZTMSG_LOGON_ARKWELL:
        if (Globals().m_bMaintainArkwellConnection) ReceiveLogonResult(packet);
        return;
    case ZTMSG_LOGOFF_ARKWELL:
    case KWOMSG_ECHO_ZENTRIK: return;
    case ZTMSG_ECHO: ReceiveEcho(packet); return;
    case ZTMSG_RECVFILE: {
        const int result = ReceiveFileChunk(packet.subspan(1));
        const std::span<const uint8_t> name = packet.size() > 3 ? packet.subspan(3) : std::span<const uint8_t>();
        OnFileReceived(std::string(name.begin(), std::find(name.begin(), name.end(), 0)), result);
        return;
    }
    case ZTMSG_LOGON_ZENTRIK: OnLogOn_Zentrik(1, 0); return;
    default: E_LOG("unhandled msg %d", int(packet[0]));
    }
}

bool EClientThread::Connect_Zentrik() {
    if (!E_ASSERT(m_localClient)) return false;
    m_askedLocalLogon = false;
    if (m_localMainThread.IsRunning()) {
        WakeLocalService();
        return true;
    }
    m_localStopping = false;
    m_localStopEvent.Reset();
    m_localMainThread.Start([this] { return MainThread_Zentrik(); });
    return true;
}

int EClientThread::MainThread_Zentrik() {
    {
        CSingleLock lock(m_textLock);
        m_serverName = "Zentrik";
    }
    m_localConnected = true;
    SetStatus(kConnected);
    if (!E_ASSERT(m_localPacketThread.Start([this] { return ProcessPacketsThread_Zentrik(); }))) return 0;
    CWaitable* events[] = {&m_localStopEvent, &m_localWakeEvent};
    while (!m_localStopping) {
        if (WaitAny(events, DWORD(Globals().m_nZentrikMainThreadWait)) == 0) break;
        if (!m_localLoggedOn && !m_askedLocalLogon.exchange(true)) OnAskUserToLogOn_Zentrik();
        if (m_changeLogonRequested && !m_changeLogonHandled.exchange(true)) OnAskChangeLogon_Zentrik();
    }
    m_localPacketThread.Join(kThreadEndMs);
    return 0;
}

int EClientThread::ProcessPacketsThread_Zentrik() {
    rqLoggedOnMsg_Zentrik();
    rqPermissions_Zentrik();
    m_localTickTimer.Start(1000);
    enum { kRing, kStop, kQueue };
    CWaitable* events[] = {m_localClient->GetReadEvent(), &m_localStopEvent, &m_serverSendsQueue->WriteEvent()};
    while (!m_localStopping && !Globals().m_bClientClosing) {
        const DWORD wait = std::min(m_localTickTimer.Remaining(ClockMs()), DWORD(Globals().m_nZentrikPacketThreadWait));
        const int ready = WaitAny(events, wait);
        if (ready == kStop || m_localStopping || Globals().m_bClientClosing) break;
        if (m_localTickTimer.IsExpiredNow(true) || Globals().m_bAccelerateDllTimeAndExpireAll) {
            OnNotification();
            PostWork(4);
        }
        if (Globals().m_bOutputDebugZentrikEvent1 && ready == kQueue) OutputDebugString("Zentrik Client Event 1\n");
        if (m_serverSendsQueue->Count() > 0 || m_localClient->GetNBytesInBuff_Read() > 0) PostWork(1);
    }
    return 1;
}

void EClientThread::DisconnectZentrik() {
    m_localClient->Disconnect();
    m_localConnected = m_localLoggedOn = false;
    OnDisconnected_Zentrik();
}

void EClientThread::StopLocal() {
    m_localStopping = true;
    if (m_localMainThread.IsRunning()) {
        if (m_localClient) DisconnectZentrik();
        m_localStopEvent.Set();
        E_ASSERT(m_localMainThread.Join(kThreadEndMs));
    }
    SetStatus(kShutDown);
}
