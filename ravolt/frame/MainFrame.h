// The program's one main window. It holds the parts that do its work, and offers the others what they ask of it.
#pragma once
#include "platform/ui/include/Document.h"
#include "platform/ui/include/StatusBar.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SessionState.h"
#include "ravolt/frame/Wallpaper.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class ClientPump;
class Closing;
class Connection;
class DaskelWatch;
class ExpressionBar;
class FrameBars;
class FrameCommands;
class FramePart;
class HelpLinks;
class NewWindows;
class StatusPanes;
class Workspace;

class CMainFrame : public CMDIFrameWnd {
public:
    CMainFrame();
    ~CMainFrame() override;

    // What windows, dialogs, studies and drawing tools ask. Without a frame, as in tests, these do nothing or answer the empty result.
    static unsigned GetDataStatus(); // of DataStatus; kReady as long as the program is ready, whatever was set last
    static void SetQDataStatus(unsigned status);
    static bool IsReady() { return GetDataStatus() == kReady; }

    static CView* GetTopView();
    static bool IsTopView(const CWnd* view); // and is it the one the user works with?
    static bool IsAppActive();
    static std::vector<CView*> ChildViews(); // topmost first
    static void SendMessageToAllViews(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);

    static void MarkWorkspaceDirty(bool dirty = true);
    static bool IsReadingWorkspace();
    static void RecordWorkspaceContentProblem(const std::string& text, int kind = 0);
    static void ForgetWorkspaceContentProblems();
    static void ReportWorkspaceContentProblems(const std::string& file);
    static std::string GetWorkspacePath();

    static void ShowExpressionInToolbar(const std::string& expression, bool tickWord, bool apply, bool topViewOnly);
    static bool GetToolbarExpression(std::string& text, bool map, bool withInterval);
    static bool GetToolbarInterval(std::string& text);
    static void EnableToolbarSymbol(bool enable);
    static void ForwardKeyToToolbar(UINT character);
    static void AddRecentSymbol(const std::string& symbol);
    static void BroadcastSymbol(const std::string& expression); // to other programs, when the user wants it

    static std::string FormatChildWindowTitle(const std::string& title, const std::string& expression, const std::string& extra,
                                              const std::string& interval);
    static const char* GetCurrencyName(int code);
    static void PruneFeatureMenu(CMenu& menu);
    static void SetStatusText(const std::string& text);
    static void SetIndicator(UINT pane, bool on);
    static void UpdateTitle();
    std::string TakeHandedText(); // what a second start in the same folder has left on the clipboard; comes to the front

    // A timer whose work ends for good once the client library has closed. Starting it again restarts it.
    void StartTimer(UINT id, UINT ms, std::function<void()> tick, bool once = false);
    void StartIdleTimer(); // one idle pass, half a second after the first call
    void FinishClose() { CMDIFrameWnd::OnClose(); }

    CStatusBar m_wndStatusBar;
    Wallpaper m_wallpaper;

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
    std::unique_ptr<DaskelWatch> m_daskel;
    std::unique_ptr<HelpLinks> m_help;

    BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr) override;
    std::string GetMessageString(UINT id) const override;

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
    int OnCreate(CREATESTRUCT& create) override;
    void OnClose() override;
    void OnDestroy() override;
    void OnActivateApp(BOOL active, DWORD thread) override;
    void OnKeyDown(UINT key, UINT repeat, UINT flags) override;
    void OnDrawItem(UINT id, DRAWITEMSTRUCT& item) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;
    void OnInitMenuPopup(CMenu& menu, UINT index, BOOL systemMenu) override;

private:
    template <class T> void AddPart(std::unique_ptr<T>& part);
    LRESULT OnQueryProgramFolder(WPARAM, LPARAM);
    LRESULT OnUpdateTitle(WPARAM, LPARAM);
    void Housekeeping(); // each second

    std::vector<FramePart*> m_parts;
    CMDIClientWnd m_wndMDIClient{m_wallpaper};
    std::string m_statusText; // shown while no menu item has a prompt
    bool m_bAppActive = false;
    bool m_idleDue = false;
};
