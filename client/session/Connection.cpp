// What the session makes of the events of its connections.
#include "ECommon/Globals.h"
#include "client/bridge/MyListenerMap.h"
#include "client/include/DNS.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/session/ClientIni.h"
#include "client/session/KwoMain.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {
enum LostService : uint8_t { kArkwellBit = 1, kZentrikBit = 2 };
enum WorkNotice { kLogonWork = 32, kDisconnectWork = 64 };
constexpr int kStopAsking = 6, kKeepTrying = 7; // answers of the host
constexpr uint16_t kDataServers = 2, kArkwellPort = 23100;
constexpr uint32_t kNameServerPatienceMs = 120000;
} // namespace

std::vector<ServerService> KwoMain::GetServerList() {
    std::vector<ServerService> services = m_registration ? m_registration->GetServices(kDataServers) : std::vector<ServerService>();
    ServerRegistration::SortByPreference(services);
    return services;
}

void KwoMain::AddServer(const std::string& given) {
    const std::string text = Trim(given);
    const size_t colon = text.find(':');
    const uint16_t port = colon == text.npos ? kArkwellPort : uint16_t(ParseInt(text.substr(colon + 1)));
    m_namedServers.push_back({text.substr(0, colon), port, uint32_t(ClockMs())});
    AddResolvedServers();
}

// Names are looked up in the background, so the timer comes back for those that are not cached yet.
void KwoMain::AddResolvedServers() {
    DNS* names = Globals().m_pDnsCache;
    for (const NamedServer& server : std::exchange(m_namedServers, {})) {
        ServerService service;
        service.address = names ? names->GetHostAddr(server.host.c_str()) : ParseIpAddress(server.host);
        service.port = server.port;
        service.kind = kDataServers;
        if (service.address) {
            if (m_registration && !m_registration->FindService(service)) m_registration->AddRemoteService(service, true);
            if (!m_remoteConnected) SetOverrideServer(service.address, service.port);
        } else if (uint32_t(ClockMs()) - server.asked < kNameServerPatienceMs) {
            m_namedServers.push_back(server);
        } else {
            E_LOG("No address for the server %s", server.host);
        }
    }
}

void KwoMain::ShowStatus(const std::string& text) { m_host.PostStatus(text); }

void KwoMain::OnLogOn_Arkwell(int8_t result, uint32_t value) {
    if (result == 1) {
        if (m_lastLogonValue && value != m_lastLogonValue) m_names.ClearMarketMakers(); // another server numbers them anew
        m_lastLogonValue = value;
        m_noticeLost &= uint8_t(~kArkwellBit);
        StoreLogon({m_userName, m_derivedPassword});
        m_files.StartSynchronisation();
        SendEchoMsg_Arkwell();
        m_symbols.OnLoggedOn();
        m_requests.OnLoggedOn();
        m_noticeLogon = 1;
        m_host.SendWork(kLogonWork, 1);
    }
    m_host.PostConnection(kArkwellLogonResult, result);
}

// The local server answers at once. Before the data manager is there the answer only wakes the thread that asks for it.
void KwoMain::OnLogOn_Zentrik(int8_t, uint32_t) {
    m_zentrikLogonWaits = true;
    if (Globals().m_pQuillmod)
        CompleteZentrikLogon();
    else
        WakeLocalService();
}

void KwoMain::CompleteZentrikLogon() {
    if (!m_zentrikLogonWaits) return;
    m_zentrikLogonWaits = false;
    m_localLoggedOn = true;
    m_noticeLost &= uint8_t(~kZentrikBit);
    m_symbols.OnLoggedOn();
    m_requests.OnLoggedOn();
    m_noticeLogon = 1;
    m_host.SendWork(kLogonWork, 1);
}

bool KwoMain::OnAskUserToLogOn_Arkwell() {
    if (!Globals().m_bMaintainArkwellConnection || m_forcedLogoff) return true;
    std::string user, password;
    if (m_host.AskLogon(user, password)) SendLogon_Arkwell(user.c_str(), password.c_str());
    return true;
}

bool KwoMain::OnAskUserToLogOn_Zentrik() {
    if (!Globals().m_bMaintainZentrikConnection) return true;
    SetStatus(kSeekingZentrik);
    m_host.PostConnection(kAskZentrikLogon, 0);
    return true;
}

bool KwoMain::OnAskChangeLogon_Zentrik() {
    m_host.PostConnection(kAskOtherZentrikLogon, 0);
    return true;
}

int KwoMain::OnAskUserToTryLogOn() {
    if (!Globals().m_bMaintainArkwellConnection) return kStopAsking;
    const LRESULT answer = m_host.SendConnection(kArkwellFailed, 0);
    return answer ? int(answer) : kKeepTrying; // there may be nobody who can answer
}

void KwoMain::OnTimer() {
    const uint32_t clock = uint32_t(ClockMs());
    if (Globals().m_bLogDllOnTimer) E_LOG("OnTimer at %u, %d adapters", clock, ListenerMap::CountAll());
    AddResolvedServers();
    if (m_operators) m_operators->OnTimer();
    m_symbols.OnTimer(clock);
    m_requests.OnTimer();
    for (ListenerMap* adapters : ListenerMap::All()) adapters->OnTimer(clock);
    if (!m_deferral && !m_deferred.empty()) BindDeferredSnapshots();
    m_files.OnTimer(clock);
}

void KwoMain::OnFileReceived(const std::string& name, int result) { m_files.OnFileReceived(name, result); }

// Each server numbers the symbols in its own way: an old key may be another symbol's next time.
void KwoMain::ForgetRemoteKeys() {
    TheRefData().serverKeys.RemoveAllRemote();
    m_symbols.ForgetRemoteKeys();
    for (MsgNotifList& ids : m_notifications) ids.RemoveRemote();
    for (ETradeMsgCompressArray& streams : m_tradeStreams) streams.RemoveAll();
}

void KwoMain::OnDisconnected_Arkwell() {
    m_noticeLost |= kArkwellBit;
    m_host.Queue([this] {
        ForgetRemoteKeys();
        m_host.PostConnection(kArkwellLost, m_logoffReason);
    });
    m_host.SendWork(kDisconnectWork, kArkwellBit);
}

void KwoMain::OnDisconnected_Zentrik() {
    m_noticeLost |= kZentrikBit;
    m_host.SendWork(kDisconnectWork, kZentrikBit);
}

void KwoMain::OnNotification() {
    if (m_host.HasQueued()) PostWork(8);
}

void KwoMain::rqLoggedOnMsg_Zentrik() { m_localClient->Send(BareMsg(KWOMSG_REQUEST_LOGGED_ON_MSG_ZENTRIK)); }
