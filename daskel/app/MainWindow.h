// The shell of the program: it owns all other objects, hands each what it needs, and drives them by its 10 ms tick. It is a window that
// shows nothing, so all of it runs without a screen; what the user sees hangs on it as a ShellFace. One object, made by the application.
#pragma once
#include "daskel/app/MovingAverage.h"
#include "daskel/app/StatusSymbols.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/FeedState.h"
#include "daskel/base/RecDiag.h"
#include "daskel/delivery/ClientHost.h"
#include "daskel/feed/FeedHost.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tasks/DiskRecord.h"
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/MsgWnd.h"

#include <deque>

class CDDE;
class CDkApi;
class CDkAuths;
class CDkSocks;
class CDkTables;
class CPelmor;
class CUDPFlow;
class Delivery;
class FileInput;
class FileRequests;
class ServerRecords;

// What the shell asks of the visible frame.
class ShellFace {
public:
    virtual void StatusChanged() = 0;
    virtual bool IsOutOfSight() const = 0; // hidden or minimised
    virtual void Show(bool show) = 0;
    virtual void ShowNotification(UINT title, UINT notice) = 0;
    virtual void MonitoredRecordChanged() = 0;
    virtual void ShellClosed() = 0;

protected:
    ~ShellFace() = default;
};

class CMainWindow : public CMsgWnd, public SubscriptionHost, public ClientHost, public FeedHost, public TaskHost {
public:
    enum Message : UINT { kNotice = 1028, kService = 1034, kTask = 1036, kLinkState = 1047 };
    enum NoticeKind : WPARAM { kProfileChanged = 8, kShowText = 1510 };
    enum ServiceKind : WPARAM { kGear = 1, kStartDde = 4 };
    enum LinkNews : WPARAM { kRedirect = 0, kState = 2, kCloseOnRequest = 3 }; // with kState, lParam is a LinkState

    explicit CMainWindow(std::string_view arguments = ""); // nothing runs before Start
    ~CMainWindow() override;

    // The objects. Those that come and go may be missing.
    CCmdLine& GetOptions() { return m_options; }
    const CRecDiag& Counters() const { return m_counters; }
    FeedState& Feed() { return m_feed; }
    CDkTables& Tables() const { return *m_tables; }
    CND& Database() const { return *m_db; }
    CVesk& Subscriptions() const { return *m_subscriptions; }
    CDkAuths& Users() const { return *m_users; }
    Delivery& Clients() const { return *m_delivery; }
    CPelmor& Receiver() const { return *m_receiver; }
    FileRequests& Files() const { return *m_files; }
    DiskTaskQueue& Tasks() { return m_tasks; }
    const CDkApi* Api() const { return m_api.get(); }
    CDkSocks* Sockets() const { return m_socks.get(); }
    CDDE* Dde() const { return m_dde.get(); }
    std::string ServedPrograms() const; // a line with the name for each connection, and one for the links of DDE
    CDkSock* Link() const override { return m_link.get(); }
    CDkHl* News() const override { return m_news.get(); }
    const FileInput* GetFileInput() const { return m_file.get(); }

    void SetFace(ShellFace* face) { m_face = face; }
    void Start(); // tables, socket server, timer, input
    void Tick();
    void Wake() override; // work has come: a resting shell ticks at its full pace again

    // Life. WM_CLOSE saves what is to be kept, takes everything down and tells the face.
    bool IsReady() const override { return m_ready; }
    bool IsRunning() const override { return m_running; } // false from the exit task on
    bool IsClosing() const override { return m_closing; }
    void CloseOnRequest() override;
    void HideOnRequest(bool hide) override; // only undoes what the option HIDE or an earlier request did

    // The servers
    void StartSocketServer();
    void StartDde();
    void EndDde() override;
    int CheckDataFolders(); // makes what is missing; bit 1 the program folder, 2 the file folder is there

    // The inputs
    void PumpFeed() override; // loads what has arrived, for 8 ms at most
    void ReconnectFeed() override;
    void PostReconnect() override;
    void ClearFailoverCount() override;
    void RequestCloseConnection() override;
    void Redirect(std::string address) override;
    // A local host's account; an empty text leaves what is in use.
    AccountState ApplyRemoteSettings(std::string_view user, std::string_view password, std::string_view client) override;
    void OnProfileReceived(std::string_view text, Profile profile);
    void OnDisconnectNotice(int reason, std::string_view text);
    void SyncClock(uint32_t recordTime);
    FailoverState GetFailoverState() const override { return m_failover; }
    const std::string& ServerAddress() const { return m_serverAddress; }
    void SetLinkDown(bool down) override;
    void TellLinkDown(UINT notice) override;

    // News and categories
    void RunNewsStep();
    void StopNewsConnection(int reason) override;
    void SwitchOn(Category category) override;

    // Telling clients and user
    void PublishFeedStatus();
    void BroadcastStatus();
    void PostNotice(UINT text) override;
    void ShowProblem(std::string_view text); // in the status area and the log
    void InvalidateStatusArea();
    const std::string& LastNotice() const { return m_lastNotice; }
    const std::string& GetMonitoredSymbol() const { return m_monitoredSymbol; } // empty while the monitor is closed
    void SetMonitoredSymbol(std::string symbol) { m_monitoredSymbol = std::move(symbol); }
    int AverageLoad() const override { return m_load.Average(); }

    // The user's commands
    void SaveDatabase();
    void Resynchronise();
    void ResetStatistics();
    void CancelAll();
    [[nodiscard]] bool StoreAccount(const std::string& user, const std::string& password);
    void OnSettingsChanged();

private:
    enum Timer : UINT { kTickTimer = 1, kReconnectTimer };
    struct Account {
        std::string user, password;
        bool operator==(const Account&) const = default;
    };

    // A host's account that the data server is asked about beside the link.
    struct Trial {
        Account account;
        std::string client;
        tolbrin::RawConnection answer;
        ~Trial() { tolbrin::AbortRaw(&answer); }
    };

    // What the subscriptions ask,
    void QueuePurge(SymbolKind kind) override { m_tasks.QueuePurge(kind); }
    void OnGear(intptr_t notice) override { PostMessage(kService, kGear, notice); }
    size_t RequestsOnLink() const override;
    bool CanProcessRequests() const override { return m_running && m_ready; }
    // the clients,
    void RequestSymbol(std::string_view text) override;
    void QueueRelayed(std::string_view text) override;
    void CountBlock() override;
    bool RequestStory(const CLastRecType& request) override;
    const ServerFacts* GetServerFacts() const override;
    void QueueNewsSymbols() override { PostMessage(kTask, WPARAM(DiskTask::InsertNewsSymbols), 1); }
    bool IsUnderMaintenance(int symbolKind) const override;
    void OnRecordChanged(std::string_view symbol) override;
    // the inputs,
    HWND LibraryWindow() const override { return m_hWnd; }
    void PostLinkState(LinkState state) override { PostMessage(kLinkState, kState, LPARAM(state)); }
    void OnFeedStatus() override;
    void OnStatusCode() override { InvalidateStatusArea(); }
    void OnFeedReady() override;
    void ForwardTypedRecord(std::string_view symbol, std::span<const uint8_t> fieldArea) override;
    void OnFileArrived(const std::string& name) override;
    // and the disk tasks.
    void RequestHeadlines() override;
    void OnExitTask() override;

    LRESULT OnClose(WPARAM, LPARAM);
    LRESULT OnNotice(WPARAM kind, LPARAM text);
    LRESULT OnService(WPARAM kind, LPARAM value);
    LRESULT OnTask(WPARAM task, LPARAM);
    LRESULT OnLinkState(WPARAM news, LPARAM state);
    LRESULT OnRawConnect(WPARAM, LPARAM);
    void TakeDown();

    bool HasWork() const;
    void SetTickPeriod(UINT ms);
    void ServeRequestsToFeed();
    void MeasureLoad(uint64_t now);
    void EverySecond();
    void WatchSchedule(int64_t now);
    void OnDayChange();
    void WatchSocketServer();
    void WriteRunEntry();

    void OpenInput();
    Account CurrentAccount();
    void ChangeAccount(const Account& account);
    void StartTrial();
    LRESULT OnAccountTried(WPARAM, LPARAM);
    void OpenLink();
    void ReopenLink();
    void CloseLink();
    void OnLinkConnected();
    void ReconnectIn(DWORD ms);
    void WatchLink();
    void CountFailover();
    void OpenInputWithoutLink();
    bool LoadNextBlock();
    void PumpNews();
    void RepeatProfileRequests();
    void ChooseServer(int server);

    // Each may use those before it.
    CCmdLine m_options;
    CRecDiag m_counters;
    FeedState m_feed;
    const std::unique_ptr<CDkTables> m_tables;
    const std::unique_ptr<CND> m_db;
    const std::unique_ptr<CVesk> m_subscriptions;
    const std::unique_ptr<CDkAuths> m_users;
    const std::unique_ptr<Delivery> m_delivery;
    const std::unique_ptr<CPelmor> m_receiver;
    const std::unique_ptr<ServerRecords> m_serverRecords;
    const std::unique_ptr<CDkApi> m_api;
    const std::unique_ptr<CUDPFlow> m_broadcast;
    const std::unique_ptr<FileRequests> m_files;
    std::unique_ptr<CDkSocks> m_socks;
    std::unique_ptr<CDkSock> m_link;
    std::unique_ptr<FileInput> m_file;
    std::unique_ptr<CDkHl> m_news;
    std::unique_ptr<CDDE> m_dde;
    DiskTaskQueue m_tasks;

    ShellFace* m_face = nullptr;
    bool m_ready = false, m_running = true, m_closing = false, m_hidden = false;
    bool m_inTick = false, m_inPump = false, m_dataSeen = false, m_woken = false;
    UINT m_tickPeriod = 0;
    int m_idleHook = 0;
    uint64_t m_nextSecond = 0, m_lastTick = 0, m_processorTime = 0;
    uint32_t m_seconds = 0;
    int64_t m_scheduleSeen = 0;
    int m_publishedPort = 0;
    CDkMovingAverage m_load;
    StatusSymbols m_statusSymbols{*this};

    std::string m_serverAddress, m_redirect;
    bool m_redirected = false; // to the present address
    int m_server = 0;          // which of the four
    FailoverState m_failover = FailoverState::None;
    int m_failoverCount = 0, m_failoverPeriods = 0;
    bool m_linkDown = false, m_hadLink = false, m_closeRequested = false, m_clockCompared = false;
    uint32_t m_timebase = 0;
    Account m_triedAccount, m_iniAccount;
    bool m_accountAccepted = false; // the tried one, since it was first tried
    std::deque<Trial> m_trials;     // the first is under way

    int m_newsStopReason = 0, m_disconnectReason = 0;
    uint64_t m_newsMade = 0;
    std::string m_disconnectText;

    UINT m_linkNotice = 0;
    std::string m_lastNotice, m_monitoredSymbol;
};
