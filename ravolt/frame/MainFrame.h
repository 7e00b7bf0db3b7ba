// The program's one main window. It holds the parts that do its work, and offers the others what they ask of it.
#pragma once
#include "platform/ui/include/Document.h"
#include "platform/ui/include/StatusBar.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/frame/Wallpaper.h"
#include "ravolt/studies/Jrsut.h"

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class AlarmDelivery;
class ClientPump;
class Closing;
class Connection;
class DaskelWatch;
class DepthWindows;
class ExpressionBar;
class FrameBars;
class FrameCommands;
class FramePart;
class HelpLinks;
class Interruptions;
class NewWindows;
class PreferenceCommands;
class StatusPanes;
class Workspace;

constexpr UINT kIdleMessage = 57345; // what the status line says when no menu item has the attention

class CMainFrame : public CMDIFrameWnd, public FrameCalls {
public:
    CMainFrame();
    ~CMainFrame() override;

    // What lower floors ask (MainFrameCalls.cpp)
    std::string ArkwellUser() const override;
    CMDIFrameWnd* GetFrameWindow() override { return this; }
    bool IsAppActive() const override { return m_bAppActive; }
    void AddToWindowSequence(CWnd& child) override;
    void RefreshEverythingSoon() override;
    void SetWorkspaceDirty(bool dirty) override;
    bool IsReadingWorkspace() const override;
    void RecordWorkspaceContentProblem(const std::string& text) override;
    void ForgetWorkspaceContentProblems() override;
    void ReportWorkspaceContentProblems(const std::string& file) override;
    std::string GetWorkspacePath() const override;
    void OpenWorkspace(const std::string& path) override;
    bool AskNewAlarm(const AlarmPreset& preset) override;
    void TellLater(const std::string& text) override;
    void TellRefusal(const std::string& text) override;
    bool TellWaitingRefusal() override;
    void TellRefusedStudy(const std::string& text) override;
    void KeepRefusal(const std::string& text) override;
    void ShowExpressionInToolbar(const std::string& expression, ShowExpressionOptions options) override;
    bool GetToolbarExpression(std::string& text, bool map, bool withInterval) override;
    bool GetToolbarInterval(std::string& text) const override;
    bool HasTypedSymbol() const override;
    void EnableToolbarSymbol(bool enable) override;
    void LeaveClosedInterval() override;
    void ForwardKeyToToolbar(UINT character, CWnd* from) override;
    std::string TranslateSymbol(const std::string& text) const override;
    void AddRecentSymbol(const std::string& symbol) override;
    void SetStatusText(const std::string& text) override;
    void SetNote(const std::string& note, const void* about = nullptr) override;
    bool HasNote(const void* about) const override { return !m_note.empty() && m_noteAbout == about; }
    bool HasOtherNote(const void* about) const { return !m_note.empty() && m_noteAbout != about; }
    void DropNote() { SetNote("", m_noteAbout); } // whatever it is about: he does the next thing
    void SetIndicator(UINT pane, bool on) override;
    void UpdateTitle() override;
    void PutToolAway() override;

    std::string TakeHandedText(); // what a second start in the same folder has left on the clipboard; comes to the front

    // A timer whose work ends for good once the client library has closed. Starting it again restarts it.
    void StartTimer(UINT id, UINT ms, std::function<void()> tick, bool once = false);
    void WhenNoDialog(std::function<void()> work); // now, or once no dialog counts on a window that the work may close
    void StartIdleTimer();                         // one idle pass, half a second after the first call
    bool IsResting() const;                        // nothing has happened since the last idle pass
    void FinishClose() { CMDIFrameWnd::OnClose(); }

    CStatusBar m_wndStatusBar;
    Wallpaper m_wallpaper;
    CJrsut m_jurik;

    // Parts; one that is not there yet is null
    std::unique_ptr<ClientPump> m_pump;
    std::unique_ptr<Connection> m_connection;
    std::unique_ptr<Closing> m_closing;
    std::unique_ptr<StatusPanes> m_panes;
    std::unique_ptr<FrameBars> m_toolbars;
    std::unique_ptr<FrameCommands> m_commands;
    std::unique_ptr<ExpressionBar> m_expression;
    std::unique_ptr<Workspace> m_workspace;
    std::unique_ptr<NewWindows> m_newWindows;
    std::unique_ptr<DepthWindows> m_depth;
    std::unique_ptr<Interruptions> m_interruptions;
    std::unique_ptr<AlarmDelivery> m_alarms;
    std::unique_ptr<DaskelWatch> m_daskel;
    std::unique_ptr<HelpLinks> m_help;
    std::unique_ptr<PreferenceCommands> m_preferences;

    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    std::string GetMessageString(UINT id) const override;
    BOOL PreTranslateMessage(MSG& message) override;

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnClose() override;
    void OnDestroy() override;
    void OnActivate(UINT state, CWnd* other, BOOL minimized) override;
    void OnActivateApp(BOOL active, DWORD thread) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnChar(UINT character, UINT repeat, UINT flags) override;
    void OnDrawItem(UINT id, DRAWITEMSTRUCT& item) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;

private:
    template <class T> void AddPart(std::unique_ptr<T>& part);
    LRESULT OnQueryProgramFolder(WPARAM, LPARAM);
    LRESULT OnUpdateTitle(WPARAM, LPARAM);
    void Housekeeping(); // each second
    void UpdateCommands();
    void RunWaiting();

    std::deque<std::function<void()>> m_waiting;
    std::vector<FramePart*> m_parts;
    CMDIClientWnd m_wndMDIClient{m_wallpaper};
    std::string m_statusText, m_note; // shown while no menu item has a prompt
    const void* m_noteAbout = nullptr;
    bool m_bAppActive = false;
    WPARAM m_keyForView = 0; // pressed in a bar's box, and still held
    bool m_idleDue = false;
    uint32_t m_activitySeen = 0; // at the last full idle pass
    int m_rests = 0;             // passes since then that left the buttons alone
};

CMainFrame* GetMainFrame(); // null before the frame exists and after its end
