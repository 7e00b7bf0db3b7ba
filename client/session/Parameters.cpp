// What Invoke, SetParam and GetParam do.
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/bridge/MyListenerMap.h"
#include "client/bridge/MyQuoteListener.h"
#include "client/bridge/WorkItems.h"
#include "client/include/DNS.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "client/session/Permissions.h"
#include "client/web/WebData.h"
#include "platform/core/include/Text.h"

#include <cstring>

struct ParameterRow {
    Param id;
    void (*set)(KwoMain&, uintptr_t);
    bool needsOperators = false;
};

struct SessionParameters {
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
        session.ChooseServer(choice.ip, choice.port);
    }
    static void AddServer(KwoMain& session, uintptr_t value) {
        if (value) session.AddServer(Record<const char>(value));
    }
    static void Splits(KwoMain&, uintptr_t value) {
        auto* query = Record<SplitQuery>(value);
        TheRefData().corpActions.DumpSplits(query->symbol, *query->lines);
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
        if (!buffer) return;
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
    static void LogonStep(KwoMain& session, uintptr_t value) {
        session.SetStatus(value == kAccountSupplied ? int(kPreparing) : int(value));
    }
    static void LogonSupplied(KwoMain& session, uintptr_t supplied) {
        if (supplied)
            session.CompleteZentrikLogon();
        else
            session.m_changeLogonHandled = true;
    }
    static void SendQuotesAnew(KwoMain& session, uintptr_t) {
        QuoteListeners().ForEach([](MyListener& adapter) { adapter.Refresh(); });
        session.m_operators->RefreshSnapshotOperators();
    }
    // Hosts ask every few seconds, and a quote that is sent anew flashes in every cell. Quotes watch their clear-down state themselves;
    // only a change of the chosen fields, while the user tries them out, escapes them.
    static void CheckClearDown(KwoMain& session, uintptr_t) {
        QuoteListeners().ForEach([](MyListener& adapter) { adapter.Refresh(); });
        if (Globals().m_bEnable_TurnCleardownFilterOn) session.m_operators->RefreshSnapshotOperators();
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
    static void TellAdapterCount(KwoMain& session, uintptr_t) {
        const size_t count = ListenerMap::CountAll();
        if (std::exchange(session.m_adapterCount, count) != count) session.m_host.PostItem(WM_OMBRISKCLIENT_ADAPTERS, 0, LPARAM(count));
    }
    template <class F> static void Adapters(F work) {
        for (ListenerMap* map : ListenerMap::All()) map->ForEach(work);
    }

    static constexpr ParameterRow kRows[] = {
        {Param::BarCacheSeconds, [](KwoMain& s, uintptr_t v) { s.m_barCache.seconds = uint32_t(v); }},
        {Param::TickCacheSeconds, [](KwoMain& s, uintptr_t v) { s.m_tickCache.seconds = uint32_t(v); }},
        {Param::SnapshotCacheSeconds, [](KwoMain& s, uintptr_t v) { s.m_snapshotCache.seconds = uint32_t(v); }},
        {Param::HotlistItems, [](KwoMain&, uintptr_t v) { Globals().m_nHotlistItems = uint8_t(v); }},
        {Param::FileNames, FileNames},
        {Param::ForceLogoff, ForcedLogoff},
        {Param::ConvertPrices, [](KwoMain& s, uintptr_t v) { s.m_priceConversion = v == 1; }},
        {Param::DisplayTimeZone, [](KwoMain&, uintptr_t v) { SetDisplayTimeZone(int(intptr_t(v))); }},
        {Param::ServerList, ServerList},
        {Param::ChooseServer, ChooseServer},
        {Param::Splits, Splits},
        {Param::AddServer, AddServer},
        {Param::CompositeSymbol, CompositeSymbol},
        {Param::KeepIdleOperators, KeepDeletions, true},
        {Param::Continue, Continue},
        {Param::TranslateSymbol, TranslateSymbol},
        {Param::NewDailyBar, NewDailyBar},
        {Param::Globals, [](KwoMain& s, uintptr_t v) { s.SetGlobals(Record<CGlobals>(v)); }},
        {Param::ReturnText, [](KwoMain& s, uintptr_t v) { s.m_host.ReturnText(Record<const char>(v)); }},
        {Param::ReturnItem, ReturnItem},
        {Param::LogonStep, LogonStep},
        {Param::LogonSupplied, LogonSupplied},
        {Param::OtherLogonSupplied, LogonSupplied},
        {Param::BeginClosing, [](KwoMain& s, uintptr_t) { s.BeginClosing(); }},
        {Param::FinishClosing, [](KwoMain& s, uintptr_t) { s.Unsubscribe(); }},
        {Param::SendQuotesAnew, SendQuotesAnew, true},
        {Param::ReportAll, ReportAll},
        {Param::DeferSnapshots, Defer},
        {Param::EndDeferral, EndDeferral},
        {Param::IsDeferring, IsDeferring},
        {Param::TestTrade, TestTrade, true},
        {Param::RefreshAdapters, RefreshAdapters},
        {Param::SubscribeAdaptersAnew, PostAdapters<kItemSubscribeAnew>},
        {Param::SendAdaptersAnew, PostAdapters<kItemSendAnew>},
        {Param::RefreshSnapshots, RefreshSnapshots, true},
        {Param::ReportSymbol, ReportSymbol, true},
        {Param::SendWaitingBars, TellAdapterCount},
        {Param::CheckClearDown, CheckClearDown, true},
        {Param::KeepIdleOperatorsToo, KeepDeletions, true},
        {Param::CacheBars, [](KwoMain& s, uintptr_t v) { s.m_barCache.on = v != 0; }},
        {Param::CacheTicks, [](KwoMain& s, uintptr_t v) { s.m_tickCache.on = v != 0; }},
        {Param::CacheSnapshots, [](KwoMain& s, uintptr_t v) { s.m_snapshotCache.on = v != 0; }},
    };
};

void KwoMain::SetParam(Param id, uintptr_t value) {
    for (const ParameterRow& row : SessionParameters::kRows)
        if (row.id == id) {
            if (!row.needsOperators || m_operators) row.set(*this, value);
            return;
        }
}

uintptr_t KwoMain::GetParam(Param id) {
    switch (id) {
    case Param::BarCacheSeconds: return m_barCache.Seconds();
    case Param::TickCacheSeconds: return m_tickCache.Seconds();
    case Param::SnapshotCacheSeconds: return m_snapshotCache.Seconds();
    case Param::ConvertPrices: return m_priceConversion;
    case Param::InterfaceVersion: return kClientInterfaceVersion;
    case Param::CanConvertPrices:
    case Param::CanShiftTimeZone:
    case Param::ServerList:
    case Param::ChooseServer:
    case Param::Splits: return 1;
    case Param::FileTable: return uintptr_t(m_files.GetTable());
    case Param::DerivedPassword: return uintptr_t(m_derivedPassword.c_str());
    case Param::PermissionsReport:
        m_permissionsText = "Permissions for user:\n" + FormatPermissionsReport(m_permissions, '\n');
        return uintptr_t(m_permissionsText.c_str());
    case Param::BeginClosing: return IsClosingStageDone(1);
    case Param::FinishClosing: return IsClosingStageDone(2);
    case Param::CacheBars: return m_barCache.on;
    case Param::CacheTicks: return m_tickCache.on;
    case Param::CacheSnapshots: return m_snapshotCache.on;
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
    case kInvokeLogonNotice: TheWebData().OnLogon(); return m_operators->BroadcastFirstFlag(m_noticeLogon != 0);
    case kInvokeDisconnectNotice: return m_operators->BroadcastSecondFlag(m_noticeLost);
    case kInvokeSnapshots: return m_operators->PumpSnapshotOperators();
    default: return;
    }
}
