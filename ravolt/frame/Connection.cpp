#include "ravolt/frame/Connection.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/AlarmDelivery.h"
#include "ravolt/frame/ClientPump.h"
#include "ravolt/frame/Closing.h"
#include "ravolt/frame/ConnectionDialogs.h"
#include "ravolt/frame/DaskelWatch.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/LogonDialogs.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/StatusPanes.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/frame/YesNoXDialog.h"

enum : UINT { kTimerStatus = 28, kTimerAwaited = 29 };
enum ConnectionState { kStateClosed = 11, kStateSlow = 13 };

Connection::Connection(CMainFrame& frame) : FramePart(frame), m_nOpenType(Globals().m_LogonSettings.OpenType) {
    OnMessage(WM_CONNECT_ARKWELL, &Connection::OnConnectArkwell);
    OnMessage(WM_CONNECT_ZENTRIK, &Connection::OnConnectZentrik);
    OnMessage(WM_OMBRISKCLIENT_CONNECTION, &Connection::OnWmOmbriskClientConnection);
    OnMessage(WM_ZENTRIK_PERMISSIONS, &Connection::OnZentrikPermissions);
    OnMessage(WM_CHECK_PROGRAM_READY, &Connection::OnCheckProgramReady);
    OnMessage(WM_DATA_FEED_TOO_OLD, &Connection::OnDataFeedTooOld);
    OnMessage(WM_OPEN_START_WORKSPACE, &Connection::OnOpenStartWorkspace);
}
Connection::~Connection() = default;

void Connection::Begin() {
    CGlobals& globals = Globals();
    if (globals.m_bMaintainZentrikConnection) {
        globals.m_bMaintainZentrikConnection_Began = 1;
        m_frame.PostMessage(WM_CONNECT_ZENTRIK);
    } else if (globals.m_bMaintainArkwellConnection) {
        globals.m_bMaintainArkwellConnection_Began = 1;
        m_frame.PostMessage(WM_CONNECT_ARKWELL);
    }
}

// ---- Boxes

void Connection::ShowStandByBox(const std::string& text) {
    m_pStandByBox = std::make_unique<DlgModelessMsg>(&m_frame, text);
    m_pStandByBox->Create(&m_frame);
}

void Connection::CloseStandByBox() {
    if (!Globals().m_bDoNotKillModelessMessageBox) m_pStandByBox.reset();
}

void Connection::CloseBoxes() {
    m_pStandByBox.reset();
    ::PostMessage(std::exchange(m_syncFilesWindow, 0), WM_CLOSE);
}

// ---- Connecting

LRESULT Connection::OnConnectArkwell(WPARAM, LPARAM) {
    Frame().SetQDataStatus(kConnecting);
    if (!m_pStandByBox && !Session().readyStepsDone) ShowStandByBox("\nPlease stand by . . ."); // never over charts
    pArkwellClient->Connect_Arkwell(m_frame.m_hWnd);
    return 1;
}

LRESULT Connection::OnConnectZentrik(WPARAM, LPARAM) {
    if (Globals().m_bEnableZentrikSilentLogon)
        CGlobalsHelper::StartDataManager(pArkwellClient->GetUserName_Zentrik(), pArkwellClient->GetUserPswd_Zentrik(false));
    AwaitQuotes();
    pArkwellClient->Connect_Zentrik(m_frame.m_hWnd);
    if (m_frame.m_daskel) m_frame.m_daskel->Restart();
    return 1;
}

LRESULT Connection::OnWmOmbriskClientConnection(WPARAM code, LPARAM value) {
    switch (code) {
    case kAskArkwellLogon: OnLogonWanted(); break;
    case kArkwellLogonResult: OnLogonResult(value == 1); break;
    case kArkwellLost: OnConnectionLost(value); break;
    case kFilesReady: OnFeedReady(); break;
    case kStatusText: OnStatusText(reinterpret_cast<const char*>(value)); break;
    case kAskZentrikLogon:
        if (m_sessionEnded) break;
        CloseStandByBox();
        LogonZentrik();
        break;
    case kAskOtherZentrikLogon:
        if (m_frame.m_daskel) m_frame.m_daskel->ShowOrStart();
        break;
    case kLogonCompleted: OnLogonCompleted(); break;
    case kAccountRefused: OnAccountRefused(); break;
    case kArkwellFailed: return AskToSwitchService();
    }
    return 1;
}

void Connection::OnLogonWanted() {
    if (m_sessionEnded) return;
    CloseStandByBox();
    Frame().SetQDataStatus(kConnected);
    if (m_frame.m_panes) m_frame.m_panes->Layout();
    if (m_frame.m_daskel && !m_frame.m_daskel->CheckClientLibrary()) {
        m_frame.PostMessage(WM_CLOSE);
        return;
    }
    if ((pArkwellClient->GetParam(Param::InterfaceVersion) & 0xFF) < kClientInterfaceVersion) {
        m_frame.PostMessage(WM_DATA_FEED_TOO_OLD);
        return;
    }
    if (LogonArkwell() && !m_pStandByBox) ShowStandByBox("\nLogging on to Arkwell . . .");
    Frame().SetQDataStatus(kLogon);
}

void Connection::OnLogonResult(bool accepted) {
    if (!accepted) {
        Frame().SetQDataStatus(kConnected);
        if (AfxMessageBox(pArkwellClient->GetLogonResultString(), MB_RETRYCANCEL | MB_ICONEXCLAMATION) == IDRETRY)
            LogonArkwell();
        else
            m_frame.PostMessage(WM_CLOSE);
        return;
    }
    Frame().SetQDataStatus(kSynchronizing);
    if (!Globals().m_bMaintainArkwellConnection) return;
    if (++m_completedLogons == 1 && Frame().GetDataStatus() == kSynchronizing && !m_syncFilesWindow) {
        auto* window = new CDlgModelessSynchronizingArkwellFiles(&m_frame); // deletes itself
        if (window->Create(&m_frame)) m_syncFilesWindow = window->m_hWnd;
    }
}

void Connection::OnConnectionLost(LPARAM reason) {
    if (reason) {
        m_sessionEnded = true;
        m_frame.PostMessage(WM_SERVER_LOGOFF, 0, reason);
    }
    Frame().SetQDataStatus(kConnecting);
    CloseStandByBox();
    m_frame.m_pump->RefreshAllWindows();
}

void Connection::OnQuotesConnected() {
    m_quotesConnected = true;
    AwaitQuotes();
}

// A server that doesn't answer would leave the program waiting without a word.
void Connection::AwaitQuotes() {
    constexpr UINT kUsualWaitMs = 10000;
    const auto tell = [this] {
        if (Session().zentrikReady) return;
        Frame().SetIndicator(kPanePassword, false);
        Frame().SetStatusText(m_quotesConnected ? "Waiting for the data service to send your account's permissions..."
                                                : "Waiting for the data manager to get quotes...");
    };
    m_frame.StartTimer(kTimerAwaited, kUsualWaitMs, tell, true);
}

void Connection::OnQuotesLost() {
    m_quotesConnected = false;
    m_frame.KillTimer(kTimerAwaited);
    for (const UINT pane : {kPaneDataManager, kPanePassword}) Frame().SetIndicator(pane, false);
    Session().zentrikReady = false;
    if (!std::exchange(Session().programReady, false) || m_frame.m_closing->IsClosing()) return;
    Frame().SetQDataStatus(kConnecting);
    Frame().SetStatusText("No connection to the data service. Trying again...");
    m_frame.PostMessage(WM_REFRESH_ALL_WINDOWS); // last prices turn grey
}

void Connection::OnFeedReady() {
    if (m_frame.m_panes) m_frame.m_panes->Layout();
    CloseStandByBox();
    ::PostMessage(std::exchange(m_syncFilesWindow, 0), WM_CLOSE);
    m_frame.PostMessage(WM_OMBRISKCLIENT_CONNECTION, kLogonCompleted);
}

void Connection::OnStatusText(const char* text) {
    if (Globals().m_nCloseStage >= 2 || !text) return;
    Frame().SetStatusText(text);
    if (pArkwellClient->GetConnectionStatus() == kStateClosed) CloseStandByBox();
    CheckSlowServer();
}

// One slow answer may be chance; two within two minutes lead to another server.
void Connection::CheckSlowServer() {
    int32_t& mode = Prefs().m_nBetterServerMode;
    if (mode == 1 || !m_askForBetterServer || pArkwellClient->GetConnectionStatus() != kStateSlow
        || pArkwellClient->GetServerDelay() < 10000)
        return;
    const uint64_t now = TickCount64();
    if (!m_slowServerSince || now - m_slowServerSince > 120000) {
        m_slowServerSince = now;
        return;
    }
    m_slowServerSince = 0;
    if (mode != 0) {
        pArkwellClient->NextServer();
        return;
    }
    m_askForBetterServer = false;
    CDlgYesNoX dialog("A faster Kelfeed server has been found. Should we switch now?", mode);
    if (dialog.DoModal() == IDOK) pArkwellClient->NextServer();
    if (dialog.m_nSwitchMode != mode) WriteProfileIntById("Connection", "BetterServerMode", mode = dialog.m_nSwitchMode);
    m_askForBetterServer = true;
}

void Connection::OnLogonCompleted() {
    m_askForBetterServer = true;
    if (Session().arkwellReady) {
        m_frame.m_pump->RefreshAllWindows();
        return;
    }
    Prefs().HandOverCacheTimes();
    Session().arkwellReady = true;
    CheckProgramReady();
    CGlobalsHelper::SetQuillmodCacheSettings(0, 0);
}

int Connection::AskToSwitchService() {
    const int answer =
        AfxMessageBox("Arkwell connection failed. Would you like to switch to Zentrik-only Mode?", MB_YESNOCANCEL | MB_ICONQUESTION);
    if (answer == IDYES) {
        Session().arkwellStarted = false;
        Globals().m_bMaintainArkwellConnection = Globals().m_LogonSettings.EnableBothFeedsInSingleSession = 0;
        Frame().SetQDataStatus(kConnected);
        m_sessionEnded = true;
        CheckProgramReady();
        if (Session().programReady) Frame().SetStatusText(""); // in place of the failure
        Frame().UpdateTitle();
        m_frame.SetFocus();
    } else
        m_frame.PostMessage(answer == IDNO ? UINT(WM_CONNECT_ARKWELL) : UINT(WM_CLOSE));
    return answer;
}

LRESULT Connection::OnDataFeedTooOld(WPARAM, LPARAM) {
    AfxMessageBox("The data feed is too old for this version of Ravolt. Please update it.", MB_ICONEXCLAMATION);
    m_frame.PostMessage(WM_CLOSE);
    return 1;
}

// ---- Logons

static bool AskToExit(CMainFrame& frame) {
    if (frame.m_closing->IsClosing()) return true;
    if (AfxMessageBox("Exit Ravolt?", MB_YESNO | MB_ICONQUESTION) != IDYES) return false;
    frame.PostMessage(WM_CLOSE);
    return true;
}

bool Connection::LogonArkwell() {
    pArkwellClient->SetParam(Param::LogonStep, kAskingArkwell);
    const LogonSettings& choice = Globals().m_LogonSettings;
    if (++m_nArkwellLogonAttempts == 1 && choice.AutoFirstLogon_Arkwell) { // with the account of the other service
        m_nOpenType = choice.OpenType;
        const std::string user = pArkwellClient->GetUserName_Zentrik();
        m_strArkwellSendUser = user.substr(0, user.find('/'));
        pArkwellClient->SetParam(Param::LogonStep, kAccountSupplied);
        pArkwellClient->SendLogon_Arkwell(m_strArkwellSendUser.c_str(), pArkwellClient->GetUserPswd_Zentrik(false));
        ShowStandByBox("\nLogging on to Arkwell . . .");
        return true;
    }
    const std::string stored = pArkwellClient->GetUserPswd_Arkwell(false);
    do {
        CDlgLogon_Arkwell dialog(&m_frame);
        dialog.m_bFocusUserName = choice.AutoFirstLogon_Arkwell;
        dialog.m_sUserName = pArkwellClient->GetUserName_Arkwell();
        dialog.m_sPassword = stored;
        dialog.m_nWorkspaceChoice = m_nOpenType == 2 ? 1 : m_nOpenType;
        if (dialog.DoModal() != IDOK) continue;
        m_nOpenType = dialog.m_nWorkspaceChoice == 1 ? 2 : dialog.m_nWorkspaceChoice;
        m_strArkwellSendUser = dialog.m_sUserName;
        const std::string password = dialog.m_sPassword == stored ? stored : Lower(dialog.m_sPassword);
        pArkwellClient->SendLogon_Arkwell(m_strArkwellSendUser.c_str(), password.c_str());
        return true;
    } while (!AskToExit(m_frame));
    return true;
}

bool Connection::LogonZentrik() {
    pArkwellClient->SetParam(Param::LogonStep, kAskingZentrik);
    const auto start = [this](const std::string& user, const std::string& password) {
        AwaitQuotes();
        pArkwellClient->SetParam(Param::LogonStep, kAccountSupplied);
        CGlobalsHelper::StartDataManager(user, password);
        pArkwellClient->SetParam(Param::LogonSupplied, 1);
    };
    std::string user = pArkwellClient->GetUserName_Zentrik(), password = pArkwellClient->GetUserPswd_Zentrik(false);
    if (++m_nZentrikLogonAttempts == 1 && Globals().m_bLogonChoiceRead) { // the pre-logon program has asked already
        m_nOpenType = Globals().m_LogonSettings.OpenType;
        start(user, password);
        m_completedLogons = 1;
        m_frame.PostMessage(WM_OMBRISKCLIENT_CONNECTION, kLogonCompleted);
        return true;
    }
    if (AskZentrikAccount(user, password)) {
        start(user, password);
        return true;
    }
    if (!AskToExit(m_frame)) {
        pArkwellClient->SetParam(Param::LogonSupplied, 0);
        pArkwellClient->SetParam(Param::OtherLogonSupplied, 0);
    }
    return false;
}

bool Connection::AskZentrikAccount(std::string& user, std::string& password) {
    CDlgLogon_Zentrik dialog(&m_frame);
    dialog.m_sUserName = user;
    dialog.m_sPassword = password;
    dialog.m_nWorkspaceChoice = m_nOpenType > 0;
    if (dialog.DoModal() != IDOK) return false;
    m_nOpenType = dialog.m_nWorkspaceChoice ? 2 : 0;
    user = Trim(dialog.m_sUserName);
    password = Trim(dialog.m_sPassword);
    if (!password.empty()) CGlobalsHelper::StoreAccount(user, password); // a hasty Enter must not cost him the stored one
    return true;
}

// The library runs by then and goes on with another account.
void Connection::OnAccountRefused() {
    if (m_sessionEnded || m_frame.m_closing->IsClosing() || std::exchange(m_askingAgain, true)) return;
    CloseStandByBox();
    const std::string refusal = "The Zentrik data service does not accept this username and password.";
    if (DataTestRun* run = DataTestRun::Current()) return run->GiveUp(refusal);
    AfxMessageBox(refusal, MB_ICONEXCLAMATION);
    std::string user = pArkwellClient->GetUserName_Zentrik(), password;
    bool given = false;
    do given = AskZentrikAccount(user, password);
    while (!given && !AskToExit(m_frame));
    m_askingAgain = false;
    m_lacksAccount = !given;
    if (given) CGlobalsHelper::ChangeAccount(user, password);
}

// Who would end the program for want of an account, and stays after all, is asked for it again.
void Connection::OnEndCalledOff() {
    if (std::exchange(m_lacksAccount, false) && !Session().zentrikReady) m_frame.PostMessage(WM_OMBRISKCLIENT_CONNECTION, kAccountRefused);
}

// ---- Ready

LRESULT Connection::OnZentrikPermissions(WPARAM, LPARAM) {
    SessionState& session = Session();
    session.zentrikReady = true;
    Frame().SetIndicator(kPanePassword, true);
    if (Globals().m_bMaintainArkwellConnection && !std::exchange(session.arkwellStarted, true)) m_frame.PostMessage(WM_CONNECT_ARKWELL);
    CheckProgramReady();
    return 1;
}

LRESULT Connection::OnCheckProgramReady(WPARAM, LPARAM) {
    CheckProgramReady();
    return 1;
}

void Connection::CheckProgramReady() {
    SessionState& session = Session();
    session.zentrikSatisfied = !Globals().m_bMaintainZentrikConnection || session.zentrikReady;
    session.arkwellSatisfied = !Globals().m_bMaintainArkwellConnection || session.arkwellReady;
    if (session.zentrikSatisfied && session.arkwellSatisfied && !session.programReady) {
        session.programReady = true;
        Frame().SetQDataStatus(kReady);
        Frame().SetStatusText("");
        if (session.readyStepsDone) m_frame.PostMessage(WM_REFRESH_ALL_WINDOWS);
    }
    Frame().SetIndicator(kPaneDataManager, session.zentrikSatisfied);
    if (session.programReady && !std::exchange(session.readyStepsDone, true)) RunReadySteps();

    m_frame.StartTimer(kTimerStatus, 7000, [&frame = m_frame] {
        if (Globals().m_bClientClosing) return;
        if (frame.m_panes) frame.m_panes->RefreshMemory();
        Frame().UpdateTitle();
    });
    if (m_frame.m_daskel) m_frame.m_daskel->Restart();
}

// Once, at the first "Ready", in this order. Whoever has something to do then adds a line.
void Connection::RunReadySteps() {
    static constexpr void (*kSteps[])(CMainFrame & frame) = {
        [](CMainFrame& frame) {
            if (frame.m_expression) frame.m_expression->FillIntervals();
        },
        [](CMainFrame& frame) { frame.m_wallpaper.UpdateDefault(); },
        [](CMainFrame&) { LoadNamedUrls(); },
        [](CMainFrame& frame) {
            if (frame.m_expression) frame.m_expression->SymbolMap().LoadFile();
        },
        [](CMainFrame& frame) {
            const int openType = frame.m_connection->m_nOpenType;
            if (!frame.m_workspace || !frame.m_workspace->WasNamedAtStart()) WriteProfileIntById("Workspace", "OpenMode", openType);
        },
        [](CMainFrame& frame) {
            if (frame.m_wndStatusBar.m_hWnd) frame.m_wndStatusBar.Invalidate();
        },
        [](CMainFrame& frame) {
            if (!std::exchange(Session().startWorkspaceRequested, true)) frame.PostMessage(WM_OPEN_START_WORKSPACE);
        },
        [](CMainFrame& frame) {
            if (DataTestRun* run = DataTestRun::Current())
                run->Start();
            else if (Prefs().m_bShowTipsAtStartup && !Prefs().m_bTestZIzer)
                frame.PostMessage(WM_COMMAND, ID_TIP_OF_THE_DAY);
        },
        [](CMainFrame& frame) {
            if (!DataTestRun::Current()) frame.m_alarms->Start(); // nobody would see their dialogs
        },
    };
    for (const auto step : kSteps) step(m_frame);
}

LRESULT Connection::OnOpenStartWorkspace(WPARAM, LPARAM) {
    if (m_frame.m_workspace) m_frame.m_expression->OpenFirstWindows([this] { OpenStartWorkspace(*m_frame.m_workspace); });
    return 1;
}

void Connection::OpenStartWorkspace(Workspace& workspace) {
    if (m_nOpenType <= 0 || workspace.WasNamedAtStart()) {
        workspace.Reopen();
        if (ProgramArguments().size() > 1) Frame().ShowExpressionInToolbar(ProgramArguments()[1], {.apply = true});
        return;
    }
    if (m_nOpenType == 1) {
        const std::string path = PathJoin(GetUserFolder(), "DefaultWorkspace.dat");
        if (!workspace.Read(path) && FileExists(path)) workspace.OfferRemains("The default workspace", path);
    } else if (workspace.OfferUnsaved("")) {
        return;
    }
    workspace.Forget();
}
