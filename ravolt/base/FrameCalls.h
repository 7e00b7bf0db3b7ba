// What windows, dialogs, studies and drawing tools ask of the main frame, which lies floors above them: Frame().MarkWorkspaceDirty(). The
// main frame overrides the virtual calls. Without one, as in tests, they do nothing or answer the empty result.
#pragma once
#include "platform/core/include/Types.h"
#include "ravolt/base/SessionState.h"

#include <string>
#include <vector>

class CMDIFrameWnd;
class CMenu;
class CView;
class CWnd;
struct AlarmPreset;

struct ShowExpressionOptions {
    bool tickWord = false;    // the interval 0 is shown as a word
    bool apply = false;       // as if the user had pressed Enter
    bool topViewOnly = false; // linked windows do not follow
    bool posted = false;      // after the key or click that asks for it
    int32_t lastDay = 0;      // of the contract that the symbol means there; 0: it has none, or none is known yet
};

class FrameCalls {
public:
    FrameCalls() = default;
    virtual ~FrameCalls() = default;
    FrameCalls(const FrameCalls&) = delete;
    FrameCalls& operator=(const FrameCalls&) = delete;

    // The data services
    unsigned GetDataStatus() const; // of DataStatus; kReady as long as the program is ready, whatever was set last
    void SetQDataStatus(unsigned status);
    bool IsReady() const { return GetDataStatus() == kReady; }
    virtual std::string ArkwellUser() const { return ""; } // of the last logon there

    // The frame and its windows
    virtual CMDIFrameWnd* GetFrameWindow() { return nullptr; }
    void PostToFrame(UINT message, WPARAM wParam = 0);
    virtual bool IsAppActive() const { return false; }
    CView* GetTopView();
    bool IsTopView(const CWnd* view);              // and is it the one the user works with?
    std::vector<CView*> ChildViews();              // topmost first
    enum class FieldEnd { None, Stored, Refused }; // refused: to a question about it he has said No
    bool KeepField();      // for the key that saves: what is written there so far is kept, and the user writes on; false: it has to be left
    FieldEnd LeaveField(); // ends what is written in a cell, as Enter does, or in a note
    void SendMessageToAllViews(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    virtual void AddToWindowSequence(CWnd& /*child*/) {} // its caption was clicked with Ctrl held
    virtual void RefreshEverythingSoon() {}
    virtual void TellLater(const std::string& /*text*/) {}        // in a message box, once no keys are on their way to something else
    virtual void TellRefusal(const std::string& /*text*/) {}      // the same, unless he types another symbol first
    virtual bool TellWaitingRefusal() { return false; }           // now, if there is one: what he does next is meant for that symbol
    virtual void TellRefusedStudy(const std::string& /*text*/) {} // in any case; what he types meanwhile goes on to its window
    virtual void KeepRefusal(const std::string& /*text*/) {} // for who asks for an alert before the expression bar names another symbol

    // The workspace
    void MarkWorkspaceDirty() { SetWorkspaceDirty(true); }
    virtual void SetWorkspaceDirty(bool /*dirty*/) {}
    virtual bool IsReadingWorkspace() const { return false; }
    virtual void RecordWorkspaceContentProblem(const std::string& /*text*/) {}
    virtual void ForgetWorkspaceContentProblems() {}
    virtual void ReportWorkspaceContentProblems(const std::string& /*file*/) {}
    virtual std::string GetWorkspacePath() const { return ""; }
    virtual void OpenWorkspace(const std::string& /*path*/) {} // unless it is the open one

    // Alerts
    virtual bool AskNewAlarm(const AlarmPreset&) { return false; } // the one way to a new alert; true when one was added at once

    // The expression bar
    virtual void ShowExpressionInToolbar(const std::string& /*expression*/, ShowExpressionOptions = {}) {}
    virtual bool GetToolbarExpression(std::string& /*text*/, bool /*map*/, bool /*withInterval*/) { return false; }
    virtual bool GetToolbarInterval(std::string& /*text*/) const { return false; }
    virtual bool HasTypedSymbol() const { return false; } // which no window has taken yet
    virtual void EnableToolbarSymbol(bool /*enable*/) {}
    virtual void LeaveClosedInterval() {}                                             // that of a window which closes
    virtual void ForwardKeyToToolbar(UINT /*character*/, CWnd* /*from*/ = nullptr) {} // which gets the keys back behind Enter
    virtual void AddRecentSymbol(const std::string& /*symbol*/) {}
    virtual std::string TranslateSymbol(const std::string& text) const { return text; } // the user's own short names
    void BroadcastSymbol(const std::string& expression) const;                          // to other programs, when the user wants it

    // Titles, menus and the status bar
    std::string FormatChildWindowTitle(const std::string& title, const std::string& expression, const std::string& extra,
                                       const std::string& interval) const;
    std::string GetCurrencyName(int code) const;
    void PruneFeatureMenu(CMenu& menu) const; // takes out what is switched off or belongs to another service
    virtual void SetStatusText(const std::string& /*text*/) {}
    // A note stands over that text until the next key, click or note, or until `about` takes it back with an empty one.
    virtual void SetNote(const std::string& /*note*/, const void* /*about*/ = nullptr) {}
    virtual bool HasNote(const void* /*about*/) const { return false; }
    virtual void SetIndicator(UINT /*pane*/, bool /*on*/) {}
    virtual void UpdateTitle() {}

    virtual void PutToolAway() {} // which draws on every chart
};

FrameCalls& Frame();
void SetFrame(FrameCalls* frame); // null at the frame's end

// `expression` and `interval` as the client library writes them; `extra` only in some of the formats of
// Preferences::m_nChildWindowTitleFormat.
std::string FormatWindowTitle(int format, const std::string& title, const std::string& expression, const std::string& extra,
                              const std::string& interval);
