#include "ravolt/frame/MainFrame.h"

#include "client/include/ArkwellClient.h"
#include "client/include/DNS.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/BusFilter.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/SuiteTime.h"
#include "ravolt/base/UnsavedValues.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/AlarmDelivery.h"
#include "ravolt/frame/ClientPump.h"
#include "ravolt/frame/Closing.h"
#include "ravolt/frame/Connection.h"
#include "ravolt/frame/CustomColors.h"
#include "ravolt/frame/DaskelWatch.h"
#include "ravolt/frame/DepthWindows.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/frame/FrameCommands.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/HelpLinks.h"
#include "ravolt/frame/Interruptions.h"
#include "ravolt/frame/NewWindows.h"
#include "ravolt/frame/PreferenceCommands.h"
#include "ravolt/frame/StatusPanes.h"
#include "ravolt/frame/Workspace.h"
#include "ravolt/grid/GridView.h"
#include "ravolt/panes/ChartHost.h"
#include "ravolt/quotes/SelectCleardownFields.h"
#include "ravolt/statistics/RavoltStatistics.h"

CMainFrame* GetMainFrame() { return dynamic_cast<CMainFrame*>(&Frame()); }

enum FrameTimer : UINT { kTimerHousekeeping = 1, kTimerAdapters = 996, kTimerRefresh = 999, kTimerNoDialog = 1231, kTimerIdle = 10666 };

template <class T> void CMainFrame::AddPart(std::unique_ptr<T>& part) {
    part = std::make_unique<T>(*this);
    m_parts.push_back(part.get());
}

CMainFrame::CMainFrame() {
    SetFrame(this);
    CGlobalsHelper::Init();
    Globals().m_pDnsCache = new DNS;
    Prefs().Read();
    CDlgSelectCleardownFields::ReadCleardownArrayFromRegistry();
    Cpu().Load();
    AllCharts().Load();
    LoadLineDefaults(); // a dialog that is confirmed later writes them all
    LoadNamedUrls();
    StoreAdUrls();
    if (!DataTestRun::Current()) ShowTimesInZone(); // exports are in New York's time, whoever runs them
    pArkwellClient->SetParam(Param::HostOption2, 1);
    pArkwellClient->SetParam(Param::HostOption1, 1);
    if (pArkwellClient->GetParam(Param::CanConvertPrices))
        pArkwellClient->SetParam(Param::ConvertPrices, uintptr_t(Prefs().m_nConvert4DigitFractionPrices));

    // The parts see commands and messages in this order.
    AddPart(m_pump);
    AddPart(m_connection);
    AddPart(m_closing);
    AddPart(m_panes);
    AddPart(m_toolbars);
    AddPart(m_expression);
    AddPart(m_commands);
    AddPart(m_workspace);
    AddPart(m_newWindows);
    AddPart(m_depth);
    AddPart(m_interruptions);
    AddPart(m_alarms);
    AddPart(m_daskel);
    AddPart(m_help);
    AddPart(m_preferences);

    TakeFromBus({WM_SHOW_EXPRESSION_FROM_CLIPBOARD, WM_OPEN_WORKSPACE_FROM_CLIPBOARD, WM_QUERY_PROGRAM_FOLDER});
    OnMessage(WM_QUERY_PROGRAM_FOLDER, &CMainFrame::OnQueryProgramFolder);
    OnMessage(WM_UPDATE_TITLE, &CMainFrame::OnUpdateTitle);
    m_wallpaper.Set(Prefs().m_bUseWallpaper, Prefs().m_strWallpaperPath);
}

CMainFrame::~CMainFrame() {
    RavoltStatistics::Stop();
    CGlobalsHelper::StopDataManager();
    Session() = {};
    SetFrame(nullptr);
}

BOOL CMainFrame::PreCreateWindow(CREATESTRUCT& create) {
    static const bool registered = [] {
        RegisterWindowClass("RavoltMain", {CS_VREDRAW | CS_HREDRAW, -1, 0});
        return true;
    }();
    if (!CMDIFrameWnd::PreCreateWindow(create)) return FALSE;
    create.lpszClass = "RavoltMain"; // a second start looks for it
    create.style &= ~FWS_ADDTOTITLE;
    return registered;
}

int CMainFrame::OnCreate(CREATESTRUCT& create) {
    Globals().m_hMainWnd = m_hWnd;
    create.style |= WS_HSCROLL | WS_VSCROLL; // of the middle
    if (CMDIFrameWnd::OnCreate(create) == -1 || !m_wndMDIClient.SubclassWindow(*MDIClient())) return -1;

    SetIcon(LoadIcon("ravolt"));
    m_toolbars->Create();
    m_wndStatusBar.Create(this);
    m_panes->Create(m_wndStatusBar, CGlobalsHelper::NeedsDataManagerProgram());
    m_expression->Create();
    m_expression->LoadSymbolList();
    m_toolbars->DockAll();
    LoadCustomColors();

    StartTimer(kTimerHousekeeping, 1000, [this] { Housekeeping(); });
    if (Globals().m_LogonSettings.UseZentrik)
        StartTimer(kTimerAdapters, 7000, [] {
            for (const Param adapters : {Param::SendWaitingBars, Param::SendWaitingDays, Param::SendWaitingTicks, Param::CheckClearDown})
                pArkwellClient->SetParam(adapters);
        });
    m_connection->Begin();
    return 0;
}

// ---- Routing

BOOL CMainFrame::OnCmdMsg(UINT id, int code, void* extra, CCmdInfo* info) {
    if (code == CN_COMMAND && !info) NoteActivity();
    for (FramePart* part : m_parts)
        if (part->OnCmdMsg(id, code, extra, info)) return TRUE;
    return CMDIFrameWnd::OnCmdMsg(id, code, extra, info);
}

LRESULT CMainFrame::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    LRESULT result = 0;
    if (message >= WM_USER)
        for (FramePart* part : m_parts)
            if (part->DispatchMessage(message, wParam, lParam, result)) return result;
    return CMDIFrameWnd::WindowProc(message, wParam, lParam);
}

// Behind a command's dialog the next symbol would go into a cell or a note that is still open.
BOOL CMainFrame::OnCommandNotice(UINT id, int code, CWnd* control) {
    const bool isKept = id == ID_SAVE_WORKSPACE && KeepField(); // who saves by habit writes on
    const FieldEnd end = !control && code == CN_COMMAND && !isKept ? LeaveField() : FieldEnd::None;
    if (end == FieldEnd::Refused && id != ID_SAVE_WORKSPACE) return TRUE; // it was for the symbol that he hasn't taken
    if (end != FieldEnd::None) return PostMessage(WM_COMMAND, id);        // it may be for the symbol written there
    return CMDIFrameWnd::OnCommandNotice(id, code, control);
}

void CMainFrame::StartTimer(UINT id, UINT ms, std::function<void()> tick, bool once) {
    SetTimer(id, ms, [this, id, once, tick = std::move(tick)] {
        const auto work = tick; // which may start this timer anew
        if (once) KillTimer(id);
        if (Globals().m_nCloseStage < 2) work();
    });
}

void CMainFrame::WhenNoDialog(std::function<void()> work) {
    m_waiting.push_back(std::move(work));
    RunWaiting();
}

void CMainFrame::RunWaiting() {
    constexpr UINT kLookMs = 200;
    while (IsWindowEnabled() && !m_waiting.empty()) {
        const auto work = std::move(m_waiting.front());
        m_waiting.pop_front();
        work();
    }
    if (!m_waiting.empty())
        StartTimer(
            kTimerNoDialog, kLookMs, [this] { RunWaiting(); }, true);
}

void CMainFrame::StartIdleTimer() {
    if (std::exchange(m_idleDue, true)) return;
    StartTimer(
        kTimerIdle, 500,
        [this] {
            m_idleDue = false;
            UpdateCommands();
        },
        true);
}

bool CMainFrame::IsResting() const { return ActivityCount() == m_activitySeen && !m_layoutDue; }

// Asking some hundred commands for their state is most of what an idle program does. While it rests, only the status line needs it, for its
// clock and lamps. Now and then the buttons follow all the same, as a state may hang on something that no window shows.
void CMainFrame::UpdateCommands() {
    constexpr int kMostRests = 3;
    if (IsResting() && m_rests < kMostRests) {
        ++m_rests;
        m_wndStatusBar.OnUpdateCmdUI(this, TRUE);
        return;
    }
    m_rests = 0;
    m_activitySeen = ActivityCount();
    if (CWinApp* app = AfxGetApp()) app->OnIdle(-1);
}

void CMainFrame::RefreshEverythingSoon() {
    constexpr UINT kDelayMs = 2000;
    const auto refresh = [this] { OnCmdMsg(ID_REFRESH_EVERYTHING, CN_COMMAND); };
    StartTimer(kTimerRefresh, kDelayMs, refresh, true);
}

void CMainFrame::Housekeeping() {
    const auto& queue = Globals().m_pMessageQueue;
    if (queue && queue->HasPendingItems()) PostMessage(WM_QMESSAGEQUEUE); // a wake-up may have been lost
    StartIdleTimer(); // a busy market leaves no idle moment, and the clock and the buttons would stand still
    m_alarms->Housekeeping();
    m_interruptions->Housekeeping();
    RetryUnsavedValues();
    if (m_closing->IsClosing()) m_closing->Step();
}

// ---- What happens to it

void CMainFrame::OnClose() { m_closing->OnClose(); }

void CMainFrame::OnDestroy() {
    m_closing->OnDestroy();
    m_wndMDIClient.UnsubclassWindow();
    CMDIFrameWnd::OnDestroy();
    delete std::exchange(Globals().m_pDnsCache, nullptr);
}

void CMainFrame::OnActivate(UINT state, CWnd* other, BOOL minimized) {
    m_expression->KeepDuring([&] { CMDIFrameWnd::OnActivate(state, other, minimized); });
    m_alarms->OnActivated();
}

BOOL CMainFrame::PreTranslateMessage(MSG& message) {
    if (m_expression->TakesInput(message) || CMDIFrameWnd::PreTranslateMessage(message)) return TRUE;
    // The focus stays in a bar's box after Enter. It would keep what means the window on top, such as F1.
    if (message.message == WM_KEYUP && std::exchange(m_keyForView, 0) == message.wParam) {
        if (CView* top = GetTopView()) top->SendMessage(WM_KEYUP, message.wParam, message.lParam);
        return TRUE;
    }
    const CWnd* target = FromWindowHandle(message.hwnd);
    if (message.message == WM_KEYDOWN && message.wParam == VK_F1 && LeaveField() != FieldEnd::None)
        return OnKeyDown(VK_F1, 1, 0), TRUE; // the help takes the keys
    const bool isInView =
        m_wndMDIClient.IsChild(target) && !dynamic_cast<const CChildFrame*>(target); // a minimised one's frame has the keys
    if (message.message != WM_KEYDOWN || isInView) return FALSE;
    if (message.wParam != VK_F1 && !m_expression->LeavesToView(message)) return FALSE;
    // In rows, Enter, Space and F2 then mean the one that the arrows have reached.
    if (auto* rows = dynamic_cast<GridView*>(GetTopView()); rows && message.wParam != VK_DELETE && message.wParam != VK_F1)
        rows->SetFocus();
    m_keyForView = message.wParam;
    OnKeyDown(UINT(message.wParam), 1, 0);
    return TRUE;
}

void CMainFrame::OnActivateApp(BOOL active, DWORD thread) {
    CMDIFrameWnd::OnActivateApp(active, thread);
    m_bAppActive = active;
}

// Keys that nobody wanted go to the window on top. While it is minimised, nobody could see what they do there.
void CMainFrame::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    CView* top = GetTopView();
    if (top && (key == VK_F1 || !top->GetParentFrame()->IsIconic()))
        top->SendMessage(WM_KEYDOWN, key, LPARAM(MAKELONG(repeat, flags)));
    else if (!top && key == VK_F1)
        WinHelp(0);
}

void CMainFrame::OnChar(UINT character, UINT, UINT) {
    if (!GetTopView()) m_expression->ForwardKey(character); // a symbol typed into the empty frame opens its chart
}

void CMainFrame::OnDrawItem(UINT id, DRAWITEMSTRUCT& item) {
    if (m_panes && id == m_wndStatusBar.GetDlgCtrlID())
        m_panes->Draw(item);
    else
        CMDIFrameWnd::OnDrawItem(id, item);
}

void CMainFrame::OnContextMenu(CWnd*, CPoint screen) {
    if (m_commands) m_commands->ShowContextMenu(screen);
}

void CMainFrame::OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) {
    PruneFeatureMenu(menu);
    CMDIFrameWnd::OnInitMenuPopup(menu, index, systemMenu);
}

std::string CMainFrame::GetMessageString(UINT id) const {
    if (id != kIdleMessage) return CMDIFrameWnd::GetMessageString(id);
    if (!m_note.empty()) return m_note;
    const std::string typed = m_expression ? m_expression->HiddenText() : "";
    return !typed.empty() ? typed : IsReady() ? "Ready" : m_statusText;
}

// One that is closing can take nothing over from a second start, which waits for its end instead.
LRESULT CMainFrame::OnQueryProgramFolder(WPARAM, LPARAM) { return m_closing->HasBegun() ? 0 : GlobalAddAtom(GetProgramFolder()); }

// ---- Title

// "Ravolt 6.2.1 (Feed Z) - 'Name' *"
void CMainFrame::UpdateTitle() {
    if (!m_hWnd) return;
    const CGlobals& globals = Globals();
    std::string title = VersionText();
    const bool zentrik = globals.m_bMaintainZentrikConnection, arkwell = globals.m_bMaintainArkwellConnection;
    if (zentrik != arkwell)
        title += zentrik ? " (Feed Z)" : " (Feed A)";
    else if (zentrik && !(globals.m_LogonSettings.EnableBothFeedsInSingleSession && globals.m_LogonSettings.UseZentrik))
        title += " (Feeds A,z)";
    if (const Workspace* workspace = m_workspace.get()) {
        const std::string& name = Prefs().m_bShowFullWorkspaceOnTitleBar ? workspace->Path() : workspace->Name();
        if (!name.empty()) title += " - '" + name + "'";
        if (workspace->IsDirty()) title += " *";
    }
    if (!globals.m_bReleasableToInternalTesters) title += " NOT RELEASABLE TO TESTERS";
    if (title != GetWindowText()) SetWindowText(title);
}

LRESULT CMainFrame::OnUpdateTitle(WPARAM, LPARAM) {
    UpdateTitle();
    return 0;
}
