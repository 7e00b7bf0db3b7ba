// The charting program: its start, its loop and its end. The one object lives in the program only; windows can be tested without it.
#pragma once
#include "platform/core/include/Threads.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/WindowKinds.h"

#include <span>
#include <string>
#include <vector>

class CGlobals;
class CMainFrame;
class DataTestRun;
class EndRequests;

std::span<const WindowKind> WindowKinds(); // all that the program has, in the order of registration

class RavoltApp : public CWinApp {
public:
    RavoltApp();
    ~RavoltApp() override;

    BOOL InitInstance() override;
    int ExitInstance() override;
    BOOL OnSaveSession(bool mayAsk) override;
    BOOL OnEndSession() override;
    void OnDisplayLost() override;
    BOOL OnIdle(int count) override; // the work itself follows half a second after activity has stopped
    BOOL ProcessMessageFilter(int code, MSG& message) override;

    void RegisterWindowKind(const WindowKind& kind);

    static bool IsWorkspaceName(const std::string& text); // ends in .rvw
    static std::vector<std::string> SplitCommandLine(const std::string& text);

private:
    bool TellMistyped(const std::string& wrong);
    bool HandOverToRunningInstance();
    void RestorePlacement(CMainFrame& frame);
    void OnFileNew();
    void OnFilePrintSetup();
    BOOL OnOpenRecentFile(UINT id);

    CMutex m_onlyCopy{"ravolt"}; // held from start to end
    std::unique_ptr<CGlobals> m_globals;
    std::unique_ptr<DataTestRun> m_testRun; // with "/out"
    std::unique_ptr<EndRequests> m_endRequests;
    int m_exitCode = 0;
    bool m_chartPrefsRead = false; // else another copy's file would be replaced at the end
};
