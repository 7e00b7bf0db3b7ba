// The numbers of Invoke, SetParam and GetParam.
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/bridge/MyListenerMap.h"
#include "client/bridge/WorkItems.h"
#include "client/include/DNS.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Text.h"

#include <cstring>

struct ParameterRow {
    UINT id;
    void (*set)(KwoMain&, uintptr_t);
    bool needsOperators = false;
};

struct SessionParameters {
    static constexpr uint16_t kArkwellPort = 23100;
    static constexpr size_t kSymbolBuffer = 260;

    template <class T> static T* Record(uintptr_t value) { return reinterpret_cast<T*>(value); }

    static void ForcedLogoff(KwoMain& session, uintptr_t) {
        session.m_forcedLogoff = true;
        session.DisconnectArkwell();
    }
    static void FileNames(KwoMain& session, uintptr_t value) {
        auto* check = Record<UrlFileCheck>(value);
        check->acknowledge = 1;
        session.m_files.AddNames(check->table);
    }
    static void ServerList(KwoMain& session, uintptr_t value) {
        auto* query = Record<ServerListQuery>(value);
        query->servers.clear();
        for (const ServerService& service : session.GetServerList())
            query->servers.push_back({service.address, 0, service.port, service.kind, service.ping});
        query->result = !query->servers.empty();
    }
    static void ChooseServer(KwoMain& session, uintptr_t value) {
        ServerChoice choice;
        std::memcpy(&choice, Record<void>(value), sizeof choice);
        session.SetOverrideServer(choice.ip, choice.port);
        session.m_userDisconnect = true;
    }
    static void Splits(KwoMain&, uintptr_t value) {
        auto* query = Record<SplitQuery>(value);
        TheRefData().corpActions.DumpSplits(query->symbol, *query->lines);
    }
    static void AddServer(KwoMain& session, uintptr_t value) {
        const std::string text = Trim(Record<const char>(value));
        const size_t colon = text.find(':');
        const std::string host = text.substr(0, colon);
        ServerService service;
        service.kind = 2;
        service.port = colon == std::string::npos ? kArkwellPort : uint16_t(atoi(text.c_str() + colon + 1));
        service.address = ParseIpAddress(host);
        if (!service.address && Globals().m_pDnsCache) service.address = Globals().m_pDnsCache->GetHostAddr(host.c_str());
        if (!service.address) return;
        if (session.m_registration && !session.m_registration->FindService(service))
            session.m_registration->AddRemoteService(service, true);
        if (!session.m_remoteConnected) session.SetOverrideServer(service.address, service.port);
    }
    static void CompositeSymbol(KwoMain& session, uintptr_t value) {
        if (value) session.m_files.MapCompositeSymbol(*Record<MapSymbol_FindTagOrChain>(value));
    }
    static void KeepDeletions(KwoMain& session, uintptr_t) { session.m_operators->RestampPendingDeletions(); }
    static void Continue(KwoMain& session, uintptr_t value) {
        session.m_continueSwitch = value != 0;
        if (value && session.m_localClient) session.m_localClient->Send(BareMsg(KWOMSG_ECHO_ZENTRIK));
    }
    static void TranslateSymbol(KwoMain&, uintptr_t value) {
        char* buffer = Record<char>(value);
        std::string symbol = Upper(buffer);
        if (Globals().m_LogonSettings.UseZentrik) symbol = TheRefData().a2z.Map(symbol.c_str());
        CopyText(symbol, buffer, int(kSymbolBuffer));
    }
    static void NewDailyBar(KwoMain& session, uintptr_t value) {
        if (!session.m_localClient) return;
        SymbolInfoRequest request;
        request.type = KWOMSG_ADD_NEW_DAILY_BAR_ZENTRIK;
        request.symbol = value ? Record<const char>(value) : "";
        session.m_localClient->Send(request);
    }
    static void ReturnItem(KwoMain& session, uintptr_t value) {
        const ClientItem item = *Record<ClientItem>(value);
        HandleWorkItem(session, item.code, item.data);
    }
    static void LogonStep(KwoMain& session, uintptr_t value) { session.SetStatus(value == 2 ? int(kPreparing) : int(value)); }
    static void LogonSupplied(KwoMain& session, uintptr_t supplied) {
        if (supplied)
            session.CompleteZentrikLogon();
        else
            session.m_changeLogonHandled = true;
    }
    static void SendQuotesAnew(KwoMain& session, uintptr_t) {
        Adapters([](MyListener& adapter) { adapter.Refresh(); });
        session.m_operators->RefreshSnapshotOperators();
    }
    static void ReportSymbol(KwoMain& session, uintptr_t key) {
        std::vector<std::string> lines;
        session.m_operators->DumpOperatorsOfSymbol(ServerKey(key), lines);
        Adapters([&](MyListener& adapter) {
            if (adapter.GetServerKey() == ServerKey(key)) adapter.Dump(lines);
        });
        std::string text;
        for (const std::string& line : lines) text += line + "\r\n";
        session.m_host.PostText(WM_OMBRISKCLIENT_REPORT, text, key);
    }
    static void ReportAll(KwoMain& session, uintptr_t key) {
        const char* internal = TheRefData().serverKeys.GetSymbol(ServerKey(key));
        if (internal && *internal) Globals().m_sReportSymbol = internal + 1;
        session.DumpSession();
    }
    static void Defer(KwoMain& session, uintptr_t) { ++session.m_deferral; }
    static void EndDeferral(KwoMain& session, uintptr_t) {
        if (session.m_deferral > 0) --session.m_deferral;
    }
    static void IsDeferring(KwoMain& session, uintptr_t value) { *Record<int>(value) = session.m_deferral || !session.m_deferred.empty(); }
    static void TestTrade(KwoMain& session, uintptr_t value) { // a large one outside the session, to try what filters do with it
        const SymbolHandle symbol = session.GetEASymbol(Record<const char>(value), nullptr, nullptr);
        if (!symbol) return;
        ETrade trade;
        trade.SetETime(session.GetServerETime());
        trade.wFlags = kTradeExtended | kTradeVolume;
        trade.dwIndcs_Container = kExtHoursIndicator;
        trade.dwSize = 1000000;
        session.DeliverTrade(session.GetServerKey(symbol), KWOMSG_BASALE, &trade, sizeof trade, kRealTimeList);
    }
    static void RefreshAdapters(KwoMain&, uintptr_t) {
        Adapters([](MyListener& adapter) { adapter.Refresh(); });
    }
    template <int item> static void PostAdapters(KwoMain& session, uintptr_t) {
        Adapters([&](MyListener& adapter) { session.m_host.PostItem(WM_OMBRISKCLIENT, item, LPARAM(&adapter)); });
    }
    static void RefreshSnapshots(KwoMain& session, uintptr_t) { session.m_operators->RefreshSnapshotOperators(); }
    static void SendWaitingBars(KwoMain& session, uintptr_t) {
        Adapters([](MyListener& adapter) { adapter.SendPending(); });
        const size_t count = ListenerMap::CountAll();
        if (std::exchange(session.m_adapterCount, count) != count) session.m_host.PostItem(WM_OMBRISKCLIENT_ADAPTERS, 0, LPARAM(count));
    }
    template <class F> static void Adapters(F work) {
        for (ListenerMap* map : ListenerMap::All()) map->ForEach(work);
    }

    static constexpr ParameterRow kRows[] = {
        {0, [](KwoMain& s, uintptr_t v) { s.m_cacheSeconds[0] = uint32_t(v); }},
        {1, [](KwoMain& s, uintptr_t v) { s.m_cacheSeconds[1] = uint32_t(v); }},
        {2, [](KwoMain& s, uintptr_t v) { s.m_cacheSeconds[2] = uint32_t(v); }},
        {3, [](KwoMain&, uintptr_t v) { Globals().m_nHotlistItems = uint8_t(v); }},
        {8, FileNames},
        {11, ForcedLogoff},
        {14, [](KwoMain& s, uintptr_t v) { s.m_priceConversion = v == 1; }}, // 2: the session's own choice, off
        {28, [](KwoMain&, uintptr_t v) { SetDisplayTimeZone(int(intptr_t(v))); }},
        {34, ServerList},
        {35, ChooseServer},
        {36, Splits},
        {43, AddServer},
        {48, CompositeSymbol},
        {60, KeepDeletions, true},
        {63, Continue},
        {65, TranslateSymbol},
        {68, NewDailyBar},
        {0x60000, [](KwoMain& s, uintptr_t v) { s.SetGlobals(Record<CGlobals>(v)); }},
        {0x60005, [](KwoMain& s, uintptr_t v) { s.m_host.ReturnText(Record<const char>(v)); }},
        {0x60009, ReturnItem},
        {0x6000A, LogonStep},
        {0x6000B, LogonSupplied},
        {0x6000D, LogonSupplied},
        {0x60017, [](KwoMain& s, uintptr_t) { s.BeginClosing(); }},
        {0x60018, [](KwoMain& s, uintptr_t) { s.Unsubscribe(); }},
        {0x60019, SendQuotesAnew, true},
        {0x6001A, ReportAll},
        {0x6001B, Defer},
        {0x6001C, EndDeferral},
        {0x6001D, IsDeferring},
        {0x60020, TestTrade, true},
        {0x60021, RefreshAdapters},
        {0x60022, PostAdapters<kItemSubscribeAnew>},
        {0x60023, PostAdapters<kItemSendAnew>},
        {0x60025, RefreshSnapshots, true},
        {0x60026, ReportSymbol, true},
        {0x60028, SendWaitingBars}, // minute bars; the next two, daily bars and ticks, come together with it
        {0x6002C, SendQuotesAnew, true},
        {0x6002F, KeepDeletions, true},
        {0x60031, [](KwoMain& s, uintptr_t v) { s.m_cacheSwitches[0] = v != 0; }},
        {0x60032, [](KwoMain& s, uintptr_t v) { s.m_cacheSwitches[1] = v != 0; }},
        {0x60033, [](KwoMain& s, uintptr_t v) { s.m_cacheSwitches[2] = v != 0; }},
    };
};

void KwoMain::SetParam(UINT id, uintptr_t value) {
    for (const ParameterRow& row : SessionParameters::kRows)
        if (row.id == id) {
            if (!row.needsOperators || m_operators) row.set(*this, value);
            return;
        }
}

uintptr_t KwoMain::GetParam(UINT id) {
    constexpr uint32_t kDefaultSeconds = 300;
    switch (id) {
    case 0:
    case 1:
    case 2: return m_cacheSeconds[id] ? m_cacheSeconds[id] : kDefaultSeconds;
    case 14: return m_priceConversion;
    case 25: return 6;
    case 13:
    case 27:
    case 34:
    case 35:
    case 36: return 1;
    case 61: return uintptr_t(m_files.GetTable());
    case 7006: return uintptr_t(m_derivedPassword.c_str());
    case 0x60008:
        m_permissionsText = "Permissions for user:\nThis ArkwellClient.dll cannot report information about the current session.";
        return uintptr_t(m_permissionsText.c_str());
    case 0x60017: return IsClosingStageDone(1);
    case 0x60018: return IsClosingStageDone(2);
    case 0x60031:
    case 0x60032:
    case 0x60033: return m_cacheSwitches[id - 0x60031];
    default: return 0;
    }
}

void KwoMain::Invoke(int step) {
    if (step >= kInvokeTimer && step != kInvokeCallables && step != kInvokeServerRequests && !m_operators) return;
    switch (step) {
    case kInvokeLocalPackets: return ProcessLocalPackets();
    case kInvokeRemotePackets: return ProcessRemotePackets();
    case kInvokeTimer: return OnTimer();
    case kInvokeCallables: return m_host.RunQueued();
    case kInvokeServerRequests: return ProcessAllTheLocalClientsRequests();
    case kInvokeLogonNotice: return m_operators->BroadcastFirstFlag(m_noticeLogon != 0);
    case kInvokeDisconnectNotice: return m_operators->BroadcastSecondFlag(m_noticeLost);
    case kInvokeSnapshots: return m_operators->PumpSnapshotOperators();
    default: return;
    }
}
