#include "ravolt/base/FrameCalls.h"

#include "ECommon/Currency.h"
#include "ECommon/Globals.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/InPlaceEdit.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"

const UINT WM_RAVOLT_EXPR_SEND = RegisterWindowMessage("RAVOLT_EXPR_SEND");
const UINT WM_RAVOLT_WORKSPACE_SEND = RegisterWindowMessage("RAVOLT_WORKSPACE_SEND");

static FrameCalls* s_frame = nullptr;

FrameCalls& Frame() {
    static FrameCalls none;
    return s_frame ? *s_frame : none;
}

void SetFrame(FrameCalls* frame) { s_frame = frame; }

unsigned FrameCalls::GetDataStatus() const { return Session().programReady ? unsigned(kReady) : Session().dataStatus; }

void FrameCalls::SetQDataStatus(unsigned status) {
    if (status > kReady) ReportCheck(__FILE__, __LINE__, __func__, "status <= kReady");
    Session().dataStatus = status;
}

void FrameCalls::PostToFrame(UINT message, WPARAM wParam) {
    if (CWnd* frame = GetFrameWindow()) frame->PostMessage(message, wParam);
}

// An empty note goes as it ends, and must not be saved before.
bool FrameCalls::KeepField() {
    const auto* field = dynamic_cast<const CInPlaceEdit*>(CWnd::GetFocus());
    auto* view = field ? dynamic_cast<CQView*>(field->GetParent()) : nullptr;
    return view && !field->HasTurnedElsewhere() && !field->GetWindowText().empty() && view->KeepTyped();
}

FrameCalls::FieldEnd FrameCalls::LeaveField() {
    const auto* field = dynamic_cast<const CInPlaceEdit*>(CWnd::GetFocus());
    auto* view = field ? dynamic_cast<CQView*>(field->GetParent()) : nullptr;
    if (!view) return FieldEnd::None;
    return view->EndTyping() ? FieldEnd::Stored : FieldEnd::Refused;
}

std::vector<CView*> FrameCalls::ChildViews() {
    std::vector<CView*> views;
    const CMDIFrameWnd* frame = GetFrameWindow();
    if (!frame || !frame->MDIClient()) return views;
    for (CWnd* child : frame->MDIClient()->GetChildren()) {
        const CFrameWnd* childFrame = child->AsFrameWnd();
        if (childFrame && childFrame->GetActiveView()) views.push_back(childFrame->GetActiveView());
    }
    return views;
}

CView* FrameCalls::GetTopView() {
    const CMDIFrameWnd* frame = GetFrameWindow();
    CMDIChildWnd* child = frame ? frame->MDIGetActive() : nullptr;
    return child ? child->GetActiveView() : nullptr;
}

bool FrameCalls::IsTopView(const CWnd* view) { return view && GetTopView() == view; }

void FrameCalls::SendMessageToAllViews(UINT message, WPARAM wParam, LPARAM lParam) {
    std::vector<HWND> windows; // a view may close others
    for (const CView* view : ChildViews()) windows.push_back(view->m_hWnd);
    for (const HWND window : windows) ::SendMessage(window, message, wParam, lParam);
}

void FrameCalls::BroadcastSymbol(const std::string& expression) const {
    if (!Prefs().m_bExprSend) return;
    const WORD atom = GlobalAddAtom(expression);
    if (!atom) return;
    BroadcastMessage(WM_RAVOLT_EXPR_SEND, 0, atom);
    GlobalDeleteAtom(atom);
}

std::string FrameCalls::FormatChildWindowTitle(const std::string& title, const std::string& expression, const std::string& extra,
                                               const std::string& interval) const {
    return FormatWindowTitle(Prefs().m_nChildWindowTitleFormat, title, expression, extra, interval);
}

std::string FrameCalls::GetCurrencyName(int code) const { return CurrencyName(uint32_t(code)); }

static constexpr struct {
    bool (*isWanted)();
    UINT commands[3];
} kFeatures[] = {
    {[] { return Globals().m_LogonSettings.UseZentrik != 0; }, {33486}}, // chain preferences
    {[] { return Globals().m_LogonSettings.UseZentrik && Globals().m_bRavoltDiagnosticPanelAvailable; },
     {33439, 33442}}, // they empty a sheet
    {[] { return !Globals().m_LogonSettings.UseZentrik || Globals().m_bEnableBASFilterForZentrik; }, {ID_FILTER}},
    {[] { return Globals().m_bZentrikFeedImplementsHotlists || Globals().m_bMaintainArkwellConnection; }, {ID_NEW_HOT_LIST, ID_HOT_LISTS}},
    {[] { return Globals().m_bEnableOrvaneCyclesStudy != 0; }, {ID_STUDY_CYCLES}},
    {[] { return Prefs().m_bAdaptiveAverage != 0; }, {ID_STUDY_ADAPTIVE_AVERAGE}},
    {[] { return Prefs().m_bExtendedCursorTracking != 0; }, {ID_EXT_CURSOR_SEND, ID_EXT_CURSOR_RECEIVE}},
};

void FrameCalls::PruneFeatureMenu(CMenu& menu) const {
    for (const auto& feature : kFeatures)
        if (!feature.isWanted())
            for (const UINT command : feature.commands)
                if (command) menu.DeleteMenu(command);
}

std::string FormatWindowTitle(int format, const std::string& title, const std::string& expression, const std::string& extra,
                              const std::string& interval) {
    constexpr size_t kLongest = 259;
    std::string behind = interval == "0" && !HasAllSessionTicks() ? "T" : interval;
    if (behind.ends_with(kAllSessions)) behind.replace(behind.size() - kAllSessions.size(), kAllSessions.size(), " (all sessions)");
    if (!behind.empty()) behind = ',' + behind;
    const std::string symbol = format == 4 || format == 6 ? GetSymbolWithoutPrefix(expression) : expression;
    std::string text;
    switch (format) {
    case 1: text = title + behind; break;
    case 2: text = expression + extra; break;
    case 3:
    case 4:
        text = symbol + behind;
        if (CompareNoCase(title, symbol) != 0) text += " -- " + title;
        break;
    case 5:
    case 6: text = symbol + behind; break;
    default: text = title + extra;
    }
    return std::string(WholeLetters(text, kLongest));
}
