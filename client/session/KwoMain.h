// The session behind the facade. It connects the parts below and answers operators and adapters.
#pragma once
#include "client/bridge/AdapterSession.h"
#include "client/operators/MySymbolEventLog.h"
#include "client/session/DataFiles.h"
#include "client/session/HostLink.h"
#include "client/session/MsgNotifList.h"
#include "client/session/NameTables.h"
#include "client/session/Requests.h"
#include "client/session/SymbolBook.h"
#include "client/transport/EClientThread.h"
#include "client/transport/TradeCompression.h"

#include <array>
#include <deque>
#include <memory>
#include <optional>
#include <unordered_map>

class CGlobals;

class KwoMain : public EClientThread, public AdapterSession {
public:
    static KwoMain& Instance();   // made by the first call
    static void FollowShutdown(); // a session that has ended makes room for another
    KwoMain();
    ~KwoMain() override;

    // Start-up and closing
    void SetGlobals(CGlobals* globals); // only the first call counts; null ends the process
    void CommonInitialisation();        // by the first connection
    void BeginClosing();                // parameter Param::BeginClosing
    void Unsubscribe();                 // parameter Param::FinishClosing: everything that uses the data-manager library
    void Shutdown();
    bool IsClosingStageDone(int stage) const;

    // The facade's tables of rows
    void Invoke(int step);
    void SetParam(Param id, uintptr_t value);
    uintptr_t GetParam(Param id) override;

    std::string DataFolder() const; // ends in its separator
    std::vector<uint32_t>& Permissions() { return m_permissions; }

    // Parts
    HostLink& Host() { return m_host; }
    SymbolBook& Symbols() { return m_symbols; }
    Requests& GetRequests() { return m_requests; }
    MsgNotifList& Notifications(int list) { return m_notifications[size_t(list)]; }

    // Sets whose operator is bound later, between parameters Param::DeferSnapshots and Param::EndDeferral and for a while after
    SnapshotSet* CreateDeferredSnapshotSet(const char* symbol);
    void ForgetDeferred(SnapshotSet* set);

    // For support
    std::vector<std::string> DescribeSession(); // the parts that the settings name
    void DumpSession();                         // opens it as a text
    void PostServerKeyDump();
    void CapturePacket(std::span<const uint8_t> packet);

    // Data that a message brings
    void DeliverTrade(ServerKey key, uint8_t type, const void* data, uint32_t length, int list);

    // AdapterSession
    OperatorMgr* FindOperatorMgr() override { return m_operators.get(); }
    bool IsWanted(ServerKey key, int list) const override { return m_notifications[size_t(list)].Get(key) != nullptr; }

    // SessionServices
    OperatorMgr& GetOperatorMgr() override { return *m_operators; }
    SymbolHandle GetEASymbol(const char* text, uint8_t* delayed, Operator* notify) override {
        return m_symbols.GetEASymbol(text, delayed, notify);
    }
    bool GetSymbolText(SymbolHandle symbol, std::string& text, bool mark) override { return m_symbols.GetSymbolText(symbol, text, mark); }
    bool GetSymbolTitle(SymbolHandle symbol, std::string& text) override { return m_symbols.GetSymbolTitle(symbol, text); }
    bool GetSymbolExpr(SymbolHandle symbol, std::string& text, bool prefix, uint8_t* delayed) override {
        return m_symbols.GetSymbolExpr(symbol, text, prefix, delayed);
    }
    ServerKey GetServerKey(SymbolHandle symbol) override;
    uint8_t GetDelayMinutes(SymbolHandle symbol) override;
    uint16_t GetCurrencyCode(SymbolHandle symbol) override;
    uint16_t GetSessionInfoID(SymbolHandle symbol) override { return m_symbols.GetSessionInfoID(symbol); }
    std::vector<uint16_t> GetExchangeList(SymbolHandle symbol) override;
    std::string MapOfficialSymbol(const char* text) override { return m_symbols.MapOfficialSymbol(text); }
    void AskAnew(SymbolHandle symbol) override;
    bool SubscribeRTMsgs(ServerKey key, const Operator& op, int list) override;
    bool UnsubscribeRTMsgs(SymbolHandle symbol, const Operator& op) override;
    bool UnsubscribeLevelII(SymbolHandle symbol, const Operator& op) override;
    bool IsRegistered(SymbolHandle symbol, const Operator& op, bool delayed) override;
    void ForgetOperator(OpId id) override;
    bool RqSnapshot(SymbolHandle symbol, const Operator& op, bool delayed, uint8_t chunks) override {
        return m_requests.RqSnapshot(symbol, op, delayed, chunks);
    }
    bool RqLevelII(SymbolHandle symbol, const Operator& op, bool marketMakers) override {
        return m_requests.RqLevelII(symbol, op, marketMakers);
    }
    bool RqDBMsgs(const HistoryQuery& query, const Operator& op) override { return m_requests.RqDBMsgs(query, op); }
    bool RqSymbolSet(uint8_t setType, const char* argument, const Operator& op) override {
        return m_requests.RqSymbolSet(setType, argument, op);
    }
    void RqMMNames(const Operator& op, std::span<const uint16_t> ids) override { m_requests.RqMMNames(op, ids); }
    EClient* GetDefaultClient() override;
    using SessionServices::ReceiveLocal;
    void ReceiveLocal(std::span<const uint8_t> packet) override;
    TRecordSet* CreateTRecordSetFromExpr(const OpRequest& request, int mode) override;
    SnapshotSet* CreateSnapshotSet(const char* symbol) override;
    ETime GetServerETime() override;
    bool IsFastNetwork() override;
    const char* GetCategoryName(uint16_t code) override { return NameTables::GetCategoryName(code); }
    const char* GetIndustryName(int code) override { return m_names.GetIndustryName(code); }
    std::string GetIndustryGroupName(int number) override { return m_names.GetIndustryGroupName(number); }
    std::string GetExchangeText(uint16_t code, SymbolHandle symbol) override;
    std::string GetMarketMakerName(uint16_t id) override { return m_names.GetMarketMakerName(id); }
    uint16_t GetMarketMakerId(const char* name) override { return m_names.GetMarketMakerId(name); }
    void PostSnapshotsChanged() override { m_host.PostWork(1 << (kInvokeSnapshots - 1)); }
    void PostItem(uintptr_t code, intptr_t data) override { m_host.PostItem(WM_OMBRISKCLIENT, code, data); }
    void PostText(const std::string& text, uintptr_t value) override { m_host.PostText(WM_OMBRISKCLIENT_REPORTER, text, value); }
    void PostDiagnosticText(const std::string& text, uintptr_t value) override {
        m_host.PostText(WM_OMBRISKCLIENT_DIAGNOSTIC, text, value);
    }
    void RunOnGuiThread(std::function<void()> work) override { m_host.Queue(std::move(work)); }

    // What the connection threads report
    std::vector<ServerService> GetServerList() override;
    void ShowStatus(const std::string& text) override;
    bool OnProcessMsg(std::span<const uint8_t> packet) override;
    void OnLogOn_Arkwell(int8_t result, uint32_t value) override;
    void OnLogOn_Zentrik(int8_t result, uint32_t value) override;
    bool OnAskUserToLogOn_Arkwell() override;
    bool OnAskUserToLogOn_Zentrik() override;
    bool OnAskChangeLogon_Zentrik() override;
    int OnAskUserToTryLogOn() override;
    void OnTimer() override;
    void OnFileReceived(const std::string& name, int result) override;
    void OnDisconnected_Arkwell() override;
    void OnDisconnected_Zentrik() override;
    void OnNotification() override;
    void PostWork(int bit) override { m_host.PostWork(bit); }
    void rqLoggedOnMsg_Zentrik() override;

private:
    friend struct SessionParameters; // SetParam, GetParam and Invoke
    friend struct SessionMessages;   // OnProcessMsg
    friend struct SessionDumps;

    void ReadIni();
    void AddServer(const std::string& text); // "host" or "host:port"
    void AddResolvedServers();
    void CompleteZentrikLogon();
    void BindDeferredSnapshots();
    void ForgetRemoteKeys();

    HostLink m_host;
    SymbolBook m_symbols{*this};
    Requests m_requests{*this};
    DataFiles m_files{*this};
    NameTables m_names;
    std::array<MsgNotifList, 3> m_notifications;
    std::unique_ptr<OperatorMgr> m_operators;
    std::unique_ptr<ServerRegistration> m_registration;
    std::unique_ptr<MySymbolEventLog> m_symbolEvents;
    std::array<ETradeMsgCompressArray, 3> m_tradeStreams; // by notification list

    struct NamedServer { // waits for its address
        std::string host;
        uint16_t port;
        uint32_t asked; // clock
    };
    std::vector<NamedServer> m_namedServers;
    std::deque<TextMsg> m_serverTexts; // the first one is on the screen

    CGlobals* m_globals = nullptr;
    bool m_verifiesStreams = false; // the servers append each compressed trade in full
    bool m_initialised = false;
    int m_closingStage = 0;
    bool m_hasEnded = false;
    bool m_zentrikLogonWaits = false; // the local server has answered, the data manager is not there yet
    int m_logoffReason = 0;           // of a forced one, from 23 on
    int m_noticeLogon = 0;            // values of the notices that Invoke hands to the operators
    std::atomic<uint8_t> m_noticeLost{0};
    uint32_t m_lastLogonValue = 0;
    std::optional<bool> m_networkIsFast; // the user's word
    ETime m_serverTime;                  // of the last time message, and the clock at its arrival
    uint32_t m_serverTimeClock = 0;

    struct CacheRule { // for operators that have lost their last user
        static constexpr uint32_t kDefaultSeconds = 300;
        bool on = true;
        uint32_t seconds = 0;
        uint32_t Seconds() const { return seconds ? seconds : kDefaultSeconds; }
    } m_barCache, m_tickCache, m_snapshotCache;
    bool m_continueSwitch = false;
    bool m_priceConversion = false; // of parameter 14
    size_t m_adapterCount = 0;      // last told to the host
    std::string m_permissionsText;
    std::vector<uint32_t> m_permissions;
    std::vector<OpId> m_deliveryBuffer;
    int m_deferral = 0;                                       // nesting
    std::unordered_map<SnapshotSet*, std::string> m_deferred; // with their symbols
    std::deque<SnapshotSet*> m_deferredOrder;                 // also those that have been deleted since
};
