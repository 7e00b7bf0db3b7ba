// What the frame does when the client library reports its connections: logons, the boxes shown meanwhile, and the steps that follow the
// first "Ready".
#pragma once
#include "ravolt/frame/FramePart.h"

#include <memory>
#include <string>

class DlgModelessMsg;
class Workspace;

enum FrameNotice : uint32_t { kLogonCompleted = 11, kAccountRefused = 13 }; // the frame's own codes among those of the library

class Connection : public FramePart {
public:
    explicit Connection(CMainFrame& frame);
    ~Connection() override;

    void Begin(); // asks for the first connection; the frame calls it once its window stands
    void CheckProgramReady();
    void AwaitQuotes(); // after a while without them, that is told
    void OnQuotesConnected();
    void OnQuotesLost(); // the program is not ready until the permissions come again
    bool HasQuotes() const { return m_quotesConnected; }
    void OnEndCalledOff();
    void CloseStandByBox();
    void CloseBoxes(); // at the end
    const std::string& ArkwellUser() const { return m_strArkwellSendUser; }

    int m_nOpenType; // workspace to open at the first "Ready": 0 the last one, 1 the default one, 2 none

private:
    LRESULT OnConnectArkwell(WPARAM, LPARAM);
    LRESULT OnConnectZentrik(WPARAM, LPARAM);
    LRESULT OnWmOmbriskClientConnection(WPARAM code, LPARAM value);
    LRESULT OnZentrikPermissions(WPARAM, LPARAM);
    LRESULT OnCheckProgramReady(WPARAM, LPARAM);
    LRESULT OnDataFeedTooOld(WPARAM, LPARAM);
    LRESULT OnOpenStartWorkspace(WPARAM, LPARAM);

    void OnLogonWanted();
    void OnLogonResult(bool accepted);
    void OnConnectionLost(LPARAM reason);
    void OnFeedReady();
    void OnStatusText(const char* text);
    void OnLogonCompleted();
    int AskToSwitchService();
    void CheckSlowServer();
    bool LogonArkwell();
    bool LogonZentrik();
    bool AskZentrikAccount(std::string& user, std::string& password);
    void OnAccountRefused();
    void ShowStandByBox(const std::string& text);
    void RunReadySteps();
    void OpenStartWorkspace(Workspace& workspace);

    std::unique_ptr<DlgModelessMsg> m_pStandByBox;
    HWND m_syncFilesWindow = 0; // which the user may have closed
    std::string m_strArkwellSendUser;
    bool m_sessionEnded = false, m_askingAgain = false, m_lacksAccount = false;
    bool m_quotesConnected = false;
    int m_nZentrikLogonAttempts = 0, m_nArkwellLogonAttempts = 0;
    int m_completedLogons = 0;
    bool m_askForBetterServer = false;
    uint64_t m_slowServerSince = 0; // tick count, 0: not seen
};
