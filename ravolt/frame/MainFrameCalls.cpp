// What the rest of the program asks of the frame, handed to the part that knows. Parts ask too while later ones are not made yet.
#include "ravolt/frame/MainFrame.h"

#include "platform/core/include/Bus.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Notice.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/base/commands.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/frame/Connection.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/Interruptions.h"
#include "ravolt/frame/StatusPanes.h"
#include "ravolt/frame/WindowSequencer.h"
#include "ravolt/frame/Workspace.h"

std::string CMainFrame::ArkwellUser() const { return m_connection ? m_connection->ArkwellUser() : ""; }

void CMainFrame::AddToWindowSequence(CWnd& child) { WindowSequencer().AddWindow(child); }

void CMainFrame::SetWorkspaceDirty(bool dirty) {
    if (m_workspace) m_workspace->MarkDirty(dirty);
}
bool CMainFrame::IsReadingWorkspace() const { return m_workspace && m_workspace->IsReading(); }
void CMainFrame::RecordWorkspaceContentProblem(const std::string& text) {
    if (m_workspace) m_workspace->RecordProblem(text);
}
void CMainFrame::ForgetWorkspaceContentProblems() {
    if (m_workspace) m_workspace->ForgetProblems();
}
void CMainFrame::ReportWorkspaceContentProblems(const std::string& file) {
    if (m_workspace) m_workspace->ReportProblems(file);
}
std::string CMainFrame::GetWorkspacePath() const { return m_workspace ? m_workspace->Path() : ""; }
void CMainFrame::OpenWorkspace(const std::string& path) {
    WhenNoDialog([this, path] {
        if (m_workspace) m_workspace->OpenIfOther(path);
    });
}

bool CMainFrame::AskNewAlarm(const AlarmPreset& preset) {
    if (IsReady()) return ::AskNewAlarm(preset);
    ShowNotice("The data service is away. New alerts can be set once it is back."); // else the target is typed into the expression bar
    return false;
}

void CMainFrame::TellLater(const std::string& text) {
    if (m_interruptions) m_interruptions->TellLater(text);
}

void CMainFrame::TellRefusal(const std::string& text) {
    SetNote(text); // the message waits for a pause
    if (m_interruptions) m_interruptions->TellLater(text, Interruptions::Refused::kSymbol);
}

bool CMainFrame::TellWaitingRefusal() { return m_interruptions && m_interruptions->TellRefusal(); }

void CMainFrame::TellRefusedStudy(const std::string& text) {
    if (m_interruptions) m_interruptions->TellLater(text, Interruptions::Refused::kStudy);
}

void CMainFrame::KeepRefusal(const std::string& text) {
    if (m_interruptions) m_interruptions->KeepRefusal(text);
}

void CMainFrame::ShowExpressionInToolbar(const std::string& expression, ShowExpressionOptions options) {
    const auto show = [this, expression, options] {
        if (!m_expression) return;
        if (options.posted)
            m_expression->Request(expression, options);
        else
            m_expression->Show(expression, options);
    };
    if (options.apply && !m_waiting.empty()) // it is meant for the workspace that waits
        WhenNoDialog(show);
    else
        show();
}
bool CMainFrame::GetToolbarExpression(std::string& text, bool map, bool withInterval) {
    return m_expression && m_expression->GetExpression(text, map, withInterval);
}
bool CMainFrame::GetToolbarInterval(std::string& text) const { return m_expression && m_expression->GetInterval(text); }
bool CMainFrame::HasTypedSymbol() const { return m_expression && m_expression->HasTypedSymbol(); }
void CMainFrame::EnableToolbarSymbol(bool enable) {
    if (m_expression) m_expression->EnableSymbol(enable);
}
void CMainFrame::LeaveClosedInterval() {
    if (IsReadingWorkspace()) return;     // which brings its own
    PostFunction([this, frame = m_hWnd] { // once the next window has come up
        if (IsWindow(frame) && m_expression) m_expression->LeaveClosedInterval();
    });
}
void CMainFrame::ForwardKeyToToolbar(UINT character, CWnd* from) {
    if (m_expression && IsWindowEnabled()) m_expression->ForwardKey(character, from);
}
std::string CMainFrame::TranslateSymbol(const std::string& text) const {
    return m_expression ? m_expression->SymbolMap().Translate(text) : text;
}
void CMainFrame::AddRecentSymbol(const std::string& symbol) {
    if (m_expression) m_expression->AddRecentSymbol(symbol);
}

void CMainFrame::SetStatusText(const std::string& text) {
    m_statusText = text;
    if (!text.empty()) m_note.clear();
    SetMessageText(text.empty() ? GetMessageString(kIdleMessage) : text);
}

void CMainFrame::SetNote(const std::string& note, const void* about) {
    if (note.empty() && !HasNote(about)) return;
    m_note = note;
    m_noteAbout = about;
    SetMessageText(kIdleMessage);
}

void CMainFrame::PutToolAway() { ChooseTool(ID_TOOL_POINTER); }

void CMainFrame::SetIndicator(UINT pane, bool on) {
    if (m_panes) m_panes->SetIndicator(pane, on);
}

std::string CMainFrame::TakeHandedText() {
    if (IsIconic()) ShowWindow(SW_RESTORE);
    SetForegroundWindow();
    std::string text;
    GetClipboardText(text);
    return text;
}
