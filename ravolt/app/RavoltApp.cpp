#include "ravolt/app/RavoltApp.h"

#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "outside/pardo/pardo.h"
#include "platform/core.h"
#include "platform/core/include/EndRequests.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/StoredLook.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/OwnSounds.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/Closing.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/panes/ChartPrefPool.h"
#include "ravolt/statistics/RavoltStatistics.h"
#include "vantriq/include/Requests.h"

constexpr int kVantriqVersion = 7;
constexpr DWORD kOtherCopyMs = 15000, kLookAgainMs = 100;

static std::unique_ptr<DataTestRun> TestRunOf(const std::vector<std::string>& arguments) {
    for (size_t i = 0; i < arguments.size(); ++i)
        if (CompareNoCase(arguments[i], "/out") == 0)
            return std::make_unique<DataTestRun>(FindOptionFile(i + 1 < arguments.size() ? arguments[i + 1] : ""));
    return nullptr;
}

RavoltApp::RavoltApp() : CWinApp("Ravolt"), m_globals(std::make_unique<CGlobals>()) {
    OnCommand(ID_FILE_NEW, &RavoltApp::OnFileNew);
    OnCommand(ID_FILE_PRINT_SETUP, &RavoltApp::OnFilePrintSetup);
    OnCommandRange(ID_FILE_MRU_FIRST, ID_FILE_MRU_LAST, &RavoltApp::OnOpenRecentFile);
    BindUpdate(ID_FILE_MRU_FIRST, ID_FILE_MRU_LAST, [this](CCmdUI& ui) {
        if (m_pRecentFileList && ui.m_nID == ID_FILE_MRU_FIRST) m_pRecentFileList->UpdateMenu(ui);
        if (!Frame().IsReady()) ui.Enable(FALSE);
    });
}
RavoltApp::~RavoltApp() {
    ForgetWindowTemplates();
    m_onlyCopy.Unlock();
}

// ---- Start

BOOL RavoltApp::InitInstance() {
    RavoltStatistics::Start();
    std::vector<std::string>& arguments = ProgramArguments();
    arguments = WithoutOptions(SplitCommandLine(m_lpCmdLine));
    if (!arguments.empty() && IsWorkspaceName(arguments[0])) arguments[0] = AbsolutePath(arguments[0]);
    m_testRun = TestRunOf(SplitCommandLine(m_lpCmdLine));
    if (m_testRun && !m_testRun->HasTests()) return FALSE;
    std::string wrong = MistypedOption(SplitCommandLine(m_lpCmdLine));
    if (wrong.empty() && !HasDisplay() && !arguments.empty() && IsWorkspaceName(arguments[0]) && !FileExists(arguments[0]))
        wrong = arguments[0] + " does not exist"; // a window would ask about it
    if (!wrong.empty() && !TellMistyped(wrong)) return FALSE;
    if (!HandOverToRunningInstance()) {
        if (!wrong.empty()) m_exitCode = EXIT_FAILURE;
        return FALSE;
    }
    CreateUserFolders();
    CreateOwnSounds();
    m_name = "Ravolt_6_2_1"; // the profile's
    SetRegistryKey("Zentrik");
    m_name = "Ravolt";
    if (!CGlobalsHelper::InitGlobals(*m_globals)) {
        RavoltStatistics::Stop();
        EndProcess(1);
    }
    LoadStdProfileSettings(10);

    StreamData preferences;
    if (preferences.Open(ChartPrefsFile(), false)) ChartPrefs().Load(preferences);
    m_chartPrefsRead = true;

    auto* frame = new CMainFrame; // belongs to its window
    if (!frame->LoadFrame(kMainFrameResource, WS_OVERLAPPEDWINDOW)) return FALSE;
    m_pMainWnd = frame;
    Frame().UpdateTitle();
    pArkwellClient->SetMainWindow(frame->m_hWnd);
    for (const WindowKind& kind : WindowKinds()) RegisterWindowKind(kind);
    RestorePlacement(*frame);
    if (frame->m_toolbars) frame->m_toolbars->LoadState();
    frame->UpdateWindow();
    m_endRequests = std::make_unique<EndRequests>([this] { OnEndSession(); });
    if (!arguments.empty() && IsWorkspaceName(arguments[0]) && frame->m_workspace) frame->m_workspace->SetPath(arguments[0]);
    if (!PardoInit(PathJoin(ProgramFolder(), "Ravolt.chm").c_str(), 1)) return FALSE;
    if (Kvr_VantriqInit(kVantriqVersion)) return TRUE;
    AfxMessageBox("Vantriq.dll is too old.  Upgrade to latest version.");
    return FALSE;
}

bool RavoltApp::IsWorkspaceName(const std::string& text) { return Upper(text).ends_with(".RVW"); }

std::vector<std::string> RavoltApp::SplitCommandLine(const std::string& text) {
    std::string rest = Trim(text);
    const bool option = WithoutOptions({rest.substr(0, rest.find(' '))}).empty();
    if (!option && !rest.starts_with('"') && IsWorkspaceName(rest)) return {rest}; // a path with blanks
    std::vector<std::string> arguments;
    while (!rest.empty()) {
        const bool quoted = rest[0] == '"';
        const size_t end = quoted ? rest.find('"', 1) : rest.find_first_of(" \t\r\n");
        arguments.push_back(rest.substr(quoted, end == std::string::npos ? end : end - quoted));
        rest = end == std::string::npos ? "" : Trim(rest.substr(end + quoted));
    }
    return arguments;
}

// False: nobody is there to see that the market's prices stand in place of his own.
bool RavoltApp::TellMistyped(const std::string& wrong) {
    if (m_testRun) {
        m_testRun->Refuse(wrong);
        return false;
    }
    std::fputs(ToUtf8(wrong + '\n').c_str(), stderr); // also beside the box, which the log of a script doesn't show
    if (HasDisplay()) {
        AfxMessageBox(wrong, MB_ICONEXCLAMATION);
        return true;
    }
    m_exitCode = EXIT_FAILURE;
    return false;
}

// False: another copy runs in this folder; it has been given what this one was asked to show.
bool RavoltApp::HandOverToRunningInstance() {
    HWND running = CGlobalsHelper::FindInstanceInFolder();
    // One that is still starting or already ending has no window to ask, but the lock. A crashed one ends when its user closes the report.
    for (uint64_t begun = TickCount64(); !running && TickCount64() - begun < kOtherCopyMs;) {
        if (m_onlyCopy.Lock(kLookAgainMs)) return true;
        if (!m_testRun && FrostelClient::IsCrashReportOpen()) begun = TickCount64();
        running = CGlobalsHelper::FindInstanceInFolder();
    }
    if (m_testRun) {
        m_testRun->Refuse("Another copy of Ravolt runs in this folder");
        return false;
    }
    const std::vector<std::string>& arguments = ProgramArguments();
    if (!running || arguments.empty()) {
        AfxMessageBox("You cannot run two copies of Ravolt from the same directory.");
        return false;
    }
    // Sent, so that the first text has been read before the second one takes its place.
    if (arguments[0] != "-" && IsWorkspaceName(arguments[0])
        && (!SetClipboardText(arguments[0]) || ::SendMessage(running, WM_OPEN_WORKSPACE_FROM_CLIPBOARD) == kWorkspaceStaysClosed)) {
        std::fputs(ToUtf8(arguments[0] + " wasn't opened\n").c_str(), stderr);
        m_exitCode = EXIT_FAILURE;
    }
    if (arguments.size() > 1 && SetClipboardText(arguments[1])) ::SendMessage(running, WM_SHOW_EXPRESSION_FROM_CLIPBOARD);
    return false;
}

void RavoltApp::RestorePlacement(CMainFrame& frame) {
    WINDOWPLACEMENT placement;
    if (GetProfileBinaryById("Frame", "State", &placement, sizeof placement))
        ShowAsStored(frame, placement);
    else
        frame.ShowWindow(SW_SHOWMAXIMIZED);
}

// ---- Loop

BOOL RavoltApp::OnIdle(int count) {
    if (CMainFrame* frame = GetMainFrame(); frame && count == 0) {
        if (!frame->IsResting()) frame->StartIdleTimer(); // messages of the market's connections come all the time
        return FALSE;
    }
    return CWinApp::OnIdle(std::max(count, 0));
}

BOOL RavoltApp::ProcessMessageFilter(int code, MSG& message) {
    const CMainFrame* frame = GetMainFrame();
    if (frame && frame->m_expression && frame->m_expression->DeleteListedSymbol(message)) return TRUE;
    return CWinApp::ProcessMessageFilter(code, message);
}

void RavoltApp::OnFileNew() { OpenWindowOfKind(kChartWindow); }
void RavoltApp::OnFilePrintSetup() { AskPrinterSetup(GetMainFrame()); }

BOOL RavoltApp::OnOpenRecentFile(UINT id) {
    const int index = int(id - ID_FILE_MRU_FIRST);
    const CMainFrame* frame = GetMainFrame();
    if (!Frame().IsReady() || !frame->m_workspace || !m_pRecentFileList || index >= m_pRecentFileList->GetSize()) return TRUE;
    const std::string path = (*m_pRecentFileList)[index];
    if (!frame->m_workspace->Open(path) && !FileExists(path)) // the list may have changed meanwhile
        for (int i = 0; i < m_pRecentFileList->GetSize(); ++i)
            if ((*m_pRecentFileList)[i] == path) m_pRecentFileList->Remove(i);
    return TRUE;
}

// ---- Windows

void RavoltApp::RegisterWindowKind(const WindowKind& kind) {
    auto docTemplate = std::make_unique<CMultiDocTemplate>(kind.resource, kind.makeDocument, MakeFrame<CChildFrame>(), kind.makeView);
    SetWindowTemplate(kind.kind, *docTemplate);
    AddDocTemplate(std::move(docTemplate));
}

// ---- End

BOOL RavoltApp::OnSaveSession(bool) {
    if (m_pMainWnd && !m_testRun) static_cast<CMainFrame*>(m_pMainWnd)->m_workspace->KeepUnsaved();
    return TRUE;
}

BOOL RavoltApp::OnEndSession() {
    if (!m_pMainWnd) return FALSE;
    if (m_testRun) {
        m_testRun->GiveUp("the program was asked to end.");
        return TRUE;
    }
    static_cast<CMainFrame*>(m_pMainWnd)->m_closing->CloseUnasked();
    return TRUE;
}

void RavoltApp::OnDisplayLost() { OnSaveSession(false); }

int RavoltApp::ExitInstance() {
    m_endRequests.reset();
    if (m_chartPrefsRead) SaveStream(ChartPrefsFile(), "The chart preferences", [](StreamData& stream) { ChartPrefs().Save(stream); });
    const int code = CWinApp::ExitInstance();
    if (m_testRun) m_testRun->Stop();
    pArkwellClient->Shutdown();
    Kvr_VantriqExit();
    RavoltStatistics::Stop(); // a start that gets no frame ends here
    if (!m_testRun || !m_testRun->HasFailures()) return CGlobalsHelper::HasUntoldPrices() ? EXIT_FAILURE : std::max(code, m_exitCode);
    std::fputs(ToUtf8("Failed tests:\n" + m_testRun->GetFailures()).c_str(), stderr);
    return 1;
}
