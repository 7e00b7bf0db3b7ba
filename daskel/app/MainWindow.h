// The shell of the program: it owns the inputs, the servers and the 10 ms tick that drives them. It is a window that shows nothing, so
// all of it runs without a screen; what the user sees hangs on it as a ShellFace. One object, made by the application.
#pragma once
#include "daskel/app/MovingAverage.h"
#include "daskel/app/StatusSymbols.h"
#include "daskel/feed/PelmorSetup.h"
#include "daskel/tasks/DiskRecord.h"
#include "platform/core/include/MsgWnd.h"

class CDkApi;
class CDkHl;
class CDkSock;
class CDkSocks;
class CDkTables;
class CDDE;
class CPelmor;
class CUDPFlow;
class FileInput;
class FileRequests;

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

enum class Profile { Other = 28, News = 29, Tick = 30 };
enum class FailoverState { None, Leaving, Away, Returning, Back };

// Why a server sends its clients away, and the statuses by which it tells so.
constexpr int kEndOfDay = 1, kAddressChange = 2;
constexpr int kEndOfDayStatus = -13, kAddressChangeStatus = -12;
constexpr int StopReasonOf(int status) {
    return status == kEndOfDayStatus ? kEndOfDay : status == kAddressChangeStatus ? kAddressChange : 0;
}

class CMainWindow : public CMsgWnd {
public:
    enum Message : UINT { kNotice = 1028, kService = 1034, kTask = 1036, kLinkState = 1047, kRawConnect = 1054, kNewsWaits };
    enum NoticeKind : WPARAM { kProfileChanged = 8, kShowText = 1510 };
    enum ServiceKind : WPARAM { kGear = 1, kStartDde = 4 };
    enum LinkNews : WPARAM { kRedirect = 0, kState = 2, kCloseOnRequest = 3 }; // with kState, lParam is a LinkState

    CMainWindow(); // the option set must exist
    ~CMainWindow() override;

    void SetFace(ShellFace* face) { m_face = face; }
    void Start(); // tables, socket server, timer, input
    void Tick();
    void Wake(); // work has come: a resting shell ticks at its full pace again

    // Life. WM_CLOSE saves what is to be kept, takes everything down and tells the face.
    bool IsReady() const { return m_ready; }
    bool IsRunning() const { return m_running; } // false from the exit task on
    bool IsClosing() const { return m_closing; }
    void CloseOnRequest();
    void OnExitTask();
    void HideOnRequest(bool hide); // only undoes what the option HIDE or an earlier request did

    // Disk tasks and the servers
    DiskTaskQueue& Tasks() { return m_tasks; }
    void StartSocketServer();
    void StartDde();
    void EndDde();
    int CheckDataFolders(); // makes what is missing; bit 1 the program folder, 2 the file folder is there

    // The inputs
    void PumpFeed(); // loads what has arrived, for 8 ms at most
    void ReconnectFeed();
    void PostReconnect();
    void ClearFailoverCount();
    void RequestCloseConnection();
    void Redirect(std::string address);
    // A local host's account; an empty text leaves what is in use.
    void ApplyRemoteSettings(std::string_view user, std::string_view password);
    void OnProfileReceived(std::string_view text, Profile profile);
    void OnDisconnectNotice(int reason, std::string_view text);
    void SyncClock(uint32_t recordTime);
    FailoverState GetFailoverState() const { return m_failover; }
    const std::string& ServerAddress() const { return m_serverAddress; }
    void SetLinkDown(bool down);
    void TellLinkDown(UINT notice); // once for a series of failed attempts

    // News, categories and files
    void RunNewsStep();
    void StopNewsConnection(int reason);
    void SwitchOn(Category category);                                   // a client wants it: stores the switch and tells the feed
    bool HasNewsServer() const { return m_news && m_newsWasConnected; } // headlines then come from there
    void ResetNewsCounters();
    FileRequests& Files() { return *m_files; }

    // Telling clients and user
    void PublishFeedStatus();
    void BroadcastStatus();
    void PostNotice(UINT text);
    void ShowProblem(std::string_view text); // in the status area and the log
    void InvalidateStatusArea();
    const std::string& LastNotice() const { return m_lastNotice; }
    const std::string& GetMonitoredSymbol() const { return m_monitoredSymbol; } // empty while the monitor is closed
    void SetMonitoredSymbol(std::string symbol) { m_monitoredSymbol = std::move(symbol); }
    void OnMonitoredRecordChanged();
    int AverageLoad() const { return m_load.Average(); }
    const CDkApi* Api() const { return m_api.get(); }
    const FileInput* GetFileInput() const { return m_file.get(); }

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

    ShellFace* m_face = nullptr;
    std::unique_ptr<CPelmor> m_receiver;
    std::unique_ptr<CDkTables> m_tables;
    std::unique_ptr<CDkApi> m_api;
    std::unique_ptr<CUDPFlow> m_broadcast;
    std::unique_ptr<FileRequests> m_files;
    std::unique_ptr<CDkSocks> m_socks;
    std::unique_ptr<CDkSock> m_link;
    std::unique_ptr<FileInput> m_file;
    std::unique_ptr<CDkHl> m_news;
    std::unique_ptr<CDDE> m_dde;
    DiskTaskQueue m_tasks;

    bool m_ready = false, m_running = true, m_closing = false, m_hidden = false;
    bool m_inTick = false, m_inPump = false, m_dataSeen = false, m_woken = false;
    UINT m_tickPeriod = 0;
    int m_idleHook = 0;
    uint64_t m_nextSecond = 0, m_lastTick = 0, m_processorTime = 0;
    uint32_t m_seconds = 0;
    int64_t m_scheduleSeen = 0;
    int m_publishedPort = 0;
    CDkMovingAverage m_load;
    StatusSymbols m_statusSymbols;

    std::string m_serverAddress, m_redirect;
    bool m_redirected = false; // to the present address
    int m_server = 0;          // which of the four
    FailoverState m_failover = FailoverState::None;
    int m_failoverCount = 0, m_failoverPeriods = 0;
    bool m_linkDown = false, m_hadLink = false, m_closeRequested = false, m_clockCompared = false;
    uint32_t m_timebase = 0;
    Account m_triedAccount, m_iniAccount;

    int m_newsStopReason = 0, m_disconnectReason = 0;
    bool m_newsWasConnected = false;
    uint64_t m_newsMade = 0;
    std::string m_disconnectText;

    UINT m_linkNotice = 0;
    std::string m_lastNotice, m_monitoredSymbol;
};
