#include "client/session/KwoMain.h"

#include "ECommon/Globals.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/bridge/MyTicSetListener.h"
#include "client/bridge/TopListRequests.h"
#include "client/include/DNS.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "client/session/ClientIni.h"
#include "client/web/WebData.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Clock.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>
#include <cstdlib>

namespace {
constexpr int kLongestPad = 12;
constexpr int kSmallestRing = 131076; // two frames of the largest size; in a smaller ring one could wait for ever
} // namespace

// Those that have ended stay, since hosts may still read texts of theirs.
static std::deque<KwoMain>& Sessions() {
    static std::deque<KwoMain> sessions(1);
    return sessions;
}

KwoMain& KwoMain::Instance() { return Sessions().back(); }
AdapterSession& TheSession() { return KwoMain::Instance(); }

void KwoMain::FollowShutdown() {
    if (!Instance().m_hasEnded) return;
    for (ListenerMap* adapters : ListenerMap::All()) adapters->Clear();
    Sessions().emplace_back();
}

KwoMain::KwoMain() {
    m_logonLevel = 9;
    m_useDerivedPassword = true;
}

KwoMain::~KwoMain() {
    Shutdown();
    if (m_globals && m_globals == pGlobals) m_globals->m_pSymbolEventLog = nullptr;
}

std::string KwoMain::DataFolder() const {
    return m_globals && !m_globals->m_szProgramFolder.empty() ? m_globals->m_szProgramFolder : GetProgramFolder();
}

void KwoMain::SetGlobals(CGlobals* globals) {
    if (!globals) std::exit(1);
    if (m_globals) return;
    m_globals = globals;
    globals->m_bClientClosing = 0;
    globals->m_nPacketPad = std::min(globals->m_nPacketPad, kLongestPad);
    m_barCache.seconds = uint32_t(globals->m_nBarCacheTimeoutDefaultSecs);
    m_tickCache.seconds = uint32_t(globals->m_nTsCacheTimeoutDefaultSecs);
    m_snapshotCache.seconds = uint32_t(globals->m_nSnapshotCacheTimeoutDefaultSecs);
    m_symbolEvents = std::make_unique<MySymbolEventLog>();
    globals->m_pSymbolEventLog = m_symbolEvents.get();
    m_host.CreateTexts(globals->m_nMsgBufPool_BufCt);
    CreateQueues(uint32_t(std::max(globals->m_nPacketQ_SizeBytes, kSmallestRing)));
    if (globals->m_bMaintainZentrikConnection) E_ASSERT(CreateLocalService());
    if (globals->m_LogonSettings.UseZentrik) TheRefData().sessions.SetBackstop();
    TheRefData().a2z.Load(DataFolder());
    if (!NetworkLib::NetworkLibHolder::init()) E_ASSERT(!"KwoMain::KwoMain: Failed to init NetworkLib");
    if (globals->m_LogonSettings.UseZentrik && !globals->m_bMaintainArkwellConnection)
        TheWebData().shareServer.Start(DataFolder(), globals->m_nZentrikHotlistRefreshInterval, SendTopList);
}

void KwoMain::CommonInitialisation() {
    if (m_initialised || m_closingStage) return;
    m_initialised = true;
    m_operators = std::make_unique<OperatorMgr>(*this);
    const std::string folder = DataFolder();
    if (Globals().m_bMaintainArkwellConnection) {
        if (DNS* names = Globals().m_pDnsCache) {
            names->SetPath(folder + "DNS.dat");
            names->Load();
        }
        m_registration = std::make_unique<ServerRegistration>(folder);
        m_registration->Init();
        ReadIni();
    }
    m_files.LoadAtStart();
    TheWebData().fields.init(Globals().m_TableFiles.back().tablePath);
    TheWebData().sectors.requestSectorList();
    m_names.Load(folder, Globals().m_sIndustryGroupsPath);
}

// The logon dialog begins with the last account; its password is known as a hash only.
void KwoMain::ReadIni() {
    const StoredLogon logon = ReadStoredLogon();
    if (!m_logonValuesValid && !logon.user.empty()) {
        m_userName = logon.user;
        m_password = m_derivedPassword = logon.hash;
    }
    m_networkIsFast = IsNetworkSetFast();
    m_verifiesStreams = AreStreamsVerified();
    if (const std::string server = GetForcedServer(); !server.empty()) AddServer(server);
}

bool KwoMain::IsFastNetwork() { return m_networkIsFast.value_or(m_fastLink || Globals().m_LogonSettings.UseZentrik); }

// Symbols

ServerKey KwoMain::GetServerKey(SymbolHandle symbol) {
    const SymbolRecord* record = m_symbols.Find(symbol);
    if (record && record->key) return record->key;
    return TheRefData().serverKeys.Get(TheRefData().atoms.GetString(symbol));
}

void KwoMain::AskAnew(SymbolHandle symbol) {
    m_host.Queue([this, symbol] { // its quote is still telling this
        const ServerKey key = GetServerKey(symbol);
        QuoteListeners().GetAdapter(key).ResolveAnew();
        TicSetListeners().ForEach([key](MyListener& adapter) {
            if (adapter.GetServerKey() == key) static_cast<MyTicSetListener&>(adapter).AskAnew();
        });
        if (m_operators) m_operators->AskAnew(symbol);
    });
}

uint8_t KwoMain::GetDelayMinutes(SymbolHandle symbol) {
    const SymbolRecord* record = m_symbols.Find(symbol);
    if (record && record->delayKnown) return record->delayMinutes;
    E_LOG("Delay minutes unknown");
    return 0;
}

uint16_t KwoMain::GetCurrencyCode(SymbolHandle symbol) {
    const SymbolRecord* record = m_symbols.Find(symbol);
    return record ? record->currencyCode : 0;
}

std::vector<uint16_t> KwoMain::GetExchangeList(SymbolHandle symbol) {
    const SymbolRecord* record = m_symbols.Find(symbol);
    return record ? record->exchanges : std::vector<uint16_t>();
}

std::string KwoMain::GetExchangeText(uint16_t code, SymbolHandle) { return Symbology::ExgCodeToAbbr(code); }

// Live data

bool KwoMain::SubscribeRTMsgs(ServerKey key, const Operator& op, int list) {
    if (!key) return false;
    if (list != kDepthList) m_notifications[list == kRealTimeList ? kDelayedList : kRealTimeList].Remove(key, op.GetId());
    m_notifications[size_t(list)].Add(key, op.GetId());
    return true;
}

bool KwoMain::UnsubscribeRTMsgs(SymbolHandle symbol, const Operator& op) {
    const ServerKey key = GetServerKey(symbol);
    bool removed = false;
    for (int list = kRealTimeList; list <= kDepthList; ++list) {
        MsgNotifList& ids = m_notifications[size_t(list)];
        if (!ids.Remove(key, op.GetId())) continue;
        removed = true;
        if (!ids.Get(key)) m_requests.Halt(key, list);
    }
    return removed;
}

bool KwoMain::UnsubscribeLevelII(SymbolHandle symbol, const Operator& op) {
    const ServerKey key = GetServerKey(symbol);
    if (!m_notifications[kDepthList].Remove(key, op.GetId())) return false;
    if (!m_notifications[kDepthList].Get(key)) m_requests.Halt(key, kDepthList);
    return true;
}

bool KwoMain::IsRegistered(SymbolHandle symbol, const Operator& op, bool delayed) {
    return m_notifications[delayed ? kDelayedList : kRealTimeList].Contains(GetServerKey(symbol), op.GetId());
}

void KwoMain::ForgetOperator(OpId id) {
    for (int list = kRealTimeList; list <= kDepthList; ++list)
        for (const ServerKey key : m_notifications[size_t(list)].RemoveEverywhere(id)) m_requests.Halt(key, list);
}

void KwoMain::DeliverTrade(ServerKey key, uint8_t type, const void* data, uint32_t length, int list) {
    const std::vector<OpId>* wanted = m_notifications[size_t(list)].Get(key);
    if (!wanted || !m_operators) return;
    // Listeners may join, leave or end inside. The buffer is kept, so that a trade costs no allocation.
    std::vector<OpId> ids = std::move(m_deliveryBuffer);
    ids.assign(wanted->begin(), wanted->end());
    for (const OpId id : ids) {
        Operator* op = m_operators->LockOperator(id);
        if (!op) continue;
        if (op->IsDeleted()) {
            E_LOG(">>>>>>> Forcefully removing Operator %x", id);
            m_notifications[size_t(list)].Remove(key, id);
            continue;
        }
        const DispatchGuard guard(*op);
        op->OnMsgDataRcv(type, data, length); // some answer false although they want more
    }
    m_deliveryBuffer = std::move(ids);
}

// Connections and inputs

EClient* KwoMain::GetDefaultClient() { return GetClient(Globals().m_LogonSettings.UseZentrik); }

void KwoMain::ReceiveLocal(std::span<const uint8_t> packet) { ServerSends().Put(packet); }

TRecordSet* KwoMain::CreateTRecordSetFromExpr(const OpRequest& request, int mode) {
    return m_operators ? m_operators->CreateTRecordSetFromExpr(request, mode) : nullptr;
}

SnapshotSet* KwoMain::CreateSnapshotSet(const char* symbol) { return m_operators ? m_operators->CreateSnapshotSet(symbol) : nullptr; }

ETime KwoMain::GetServerETime() {
    if (m_serverTimeClock) return m_serverTime + ETime((uint32_t(ClockMs()) - m_serverTimeClock) / 2000);
    Quillmod* manager = Globals().m_pQuillmod;
    if (Globals().m_LogonSettings.UseZentrik && manager) return UtcToMarket(manager->GetServerTime());
    return MarketNow();
}
