// What the rest of the program asks of the frame, handed to the part that knows. All of it may be called without a frame.
#include "ravolt/frame/MainFrame.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/Services.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/FrameCommands.h"
#include "ravolt/frame/StatusPanes.h"
#include "ravolt/frame/Workspace.h"

const UINT WM_RAVOLT_EXPR_SEND = RegisterWindowMessage("RAVOLT_EXPR_SEND");
const UINT WM_RAVOLT_WORKSPACE_SEND = RegisterWindowMessage("RAVOLT_WORKSPACE_SEND");

static ExpressionBar* Expression() {
    CMainFrame* frame = RavoltApp::GetMainFrame();
    return frame ? frame->m_expression.get() : nullptr;
}
static Workspace* OpenWorkspace() {
    CMainFrame* frame = RavoltApp::GetMainFrame();
    return frame ? frame->m_workspace.get() : nullptr;
}

unsigned CMainFrame::GetDataStatus() { return Session().programReady ? unsigned(kReady) : Session().dataStatus; }

void CMainFrame::SetQDataStatus(unsigned status) {
    if (status > kReady) ReportCheck(__FILE__, __LINE__, __func__, "status <= kReady");
    Session().dataStatus = status;
}

std::vector<CView*> CMainFrame::ChildViews() {
    std::vector<CView*> views;
    const CMainFrame* frame = RavoltApp::GetMainFrame();
    if (!frame || !frame->MDIClient()) return views;
    for (CWnd* child : frame->MDIClient()->GetChildren()) {
        const CFrameWnd* childFrame = child->AsFrameWnd();
        if (childFrame && childFrame->GetActiveView()) views.push_back(childFrame->GetActiveView());
    }
    return views;
}

CView* CMainFrame::GetTopView() {
    const CMainFrame* frame = RavoltApp::GetMainFrame();
    CMDIChildWnd* child = frame ? frame->MDIGetActive() : nullptr;
    return child ? child->GetActiveView() : nullptr;
}

bool CMainFrame::IsTopView(const CWnd* view) { return view && GetTopView() == view; }

bool CMainFrame::IsAppActive() {
    const CMainFrame* frame = RavoltApp::GetMainFrame();
    return frame && frame->m_bAppActive;
}

void CMainFrame::SendMessageToAllViews(UINT message, WPARAM wParam, LPARAM lParam) {
    std::vector<HWND> windows; // a view may close others
    for (const CView* view : ChildViews()) windows.push_back(view->m_hWnd);
    for (const HWND window : windows) ::SendMessage(window, message, wParam, lParam);
}

void CMainFrame::MarkWorkspaceDirty(bool dirty) {
    if (Workspace* workspace = OpenWorkspace()) workspace->MarkDirty(dirty);
}
bool CMainFrame::IsReadingWorkspace() {
    const Workspace* workspace = OpenWorkspace();
    return workspace && workspace->IsReading();
}
void CMainFrame::RecordWorkspaceContentProblem(const std::string& text, int kind) {
    if (Workspace* workspace = OpenWorkspace()) workspace->RecordProblem(text, kind);
}
void CMainFrame::ForgetWorkspaceContentProblems() {
    if (Workspace* workspace = OpenWorkspace()) workspace->ForgetProblems();
}
void CMainFrame::ReportWorkspaceContentProblems(const std::string& file) {
    if (Workspace* workspace = OpenWorkspace()) workspace->ReportProblems(file);
}
std::string CMainFrame::GetWorkspacePath() {
    const Workspace* workspace = OpenWorkspace();
    return workspace ? workspace->Path() : "";
}

void CMainFrame::ShowExpressionInToolbar(const std::string& expression, bool tickWord, bool apply, bool topViewOnly) {
    if (ExpressionBar* bar = Expression()) bar->Show(expression, tickWord, apply, topViewOnly);
}
bool CMainFrame::GetToolbarExpression(std::string& text, bool map, bool withInterval) {
    ExpressionBar* bar = Expression();
    return bar && bar->GetExpression(text, map, withInterval);
}
bool CMainFrame::GetToolbarInterval(std::string& text) {
    const ExpressionBar* bar = Expression();
    return bar && bar->GetInterval(text);
}
void CMainFrame::EnableToolbarSymbol(bool enable) {
    if (ExpressionBar* bar = Expression()) bar->EnableSymbol(enable);
}
void CMainFrame::ForwardKeyToToolbar(UINT character) {
    if (ExpressionBar* bar = Expression()) bar->ForwardKey(character);
}
void CMainFrame::AddRecentSymbol(const std::string& symbol) {
    if (ExpressionBar* bar = Expression()) bar->AddRecentSymbol(symbol);
}

void CMainFrame::BroadcastSymbol(const std::string& expression) {
    if (!Prefs().m_bExprSend) return;
    const WORD atom = GlobalAddAtom(expression);
    if (!atom) return;
    BroadcastMessage(WM_RAVOLT_EXPR_SEND, 0, atom);
    GlobalDeleteAtom(atom);
}

std::string CMainFrame::FormatChildWindowTitle(const std::string& title, const std::string& expression, const std::string& extra,
                                               const std::string& interval) {
    return FormatWindowTitle(Prefs().m_nChildWindowTitleFormat, title, expression, extra, interval);
}

const char* CMainFrame::GetCurrencyName(int code) {
    static constexpr const char* kNames[] = {"none", "$US", "$CD", "EUR", "$MX"};
    return code >= 1 && code <= int(std::size(kNames)) ? kNames[code - 1] : "";
}

void CMainFrame::PruneFeatureMenu(CMenu& menu) { FrameCommands::PruneMenu(menu); }

void CMainFrame::SetStatusText(const std::string& text) {
    CMainFrame* frame = RavoltApp::GetMainFrame();
    if (!frame) return;
    frame->m_statusText = text;
    frame->SetMessageText(text);
}

void CMainFrame::SetIndicator(UINT pane, bool on) {
    CMainFrame* frame = RavoltApp::GetMainFrame();
    if (frame && frame->m_panes) frame->m_panes->SetIndicator(pane, on);
}

std::string CMainFrame::TakeHandedText() {
    if (IsIconic()) ShowWindow(SW_RESTORE);
    SetForegroundWindow();
    std::string text;
    GetClipboardText(text);
    return text;
}
