#include "ravolt/frame/ExpressionBar.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "ravolt/base/IntervalText.h"
#include "ravolt/base/LastDay.h"
#include "ravolt/base/NewsSources.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/Interruptions.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/grid/GridView.h"

#include <algorithm>
#include <utility>

enum BarControl : UINT { kSymbolBox = 1005, kIntervalBox = 1008, kWholeDayBox = 1011, kBarId = 111 };

struct ExpressionRequest {
    std::string expression;
    ShowExpressionOptions options;
};

ExpressionBar::ExpressionBar(CMainFrame& frame) : FramePart(frame) {
    for (const UINT box : {kSymbolBox, kIntervalBox}) OnControlRange(box, box, CBN_EDITCHANGE, &ExpressionBar::OnTyped);
    OnControl(kSymbolBox, CBN_SELENDOK, &ExpressionBar::OnSymbolChosen);
    for (const int code : {CBN_SETFOCUS, CBN_DROPDOWN}) OnControl(kSymbolBox, code, &ExpressionBar::SelectSymbol);
    OnControl(kSymbolBox, CBN_CLOSEUP, &ExpressionBar::OnSymbolsClosed);
    OnControl(kIntervalBox, CBN_SELENDOK, &ExpressionBar::OnIntervalChosen);
    OnControl(kIntervalBox, CBN_SETFOCUS, &ExpressionBar::OnIntervalFocused);
    for (const UINT box : {kSymbolBox, kIntervalBox}) OnControl(box, CBN_KILLFOCUS, &ExpressionBar::OnFocusLeft);
    OnCommand(kWholeDayBox, &ExpressionBar::OnWholeDay);
    OnCommand(ID_EXPRESSION_GO, &ExpressionBar::OnGo);
    OnCommand(IDOK, &ExpressionBar::OnEnter); // in one of the boxes
    OnCommand(ID_ADD_DAILY_BAR, &ExpressionBar::OnAddDailyBar);
    OnCommand(IDCANCEL, &ExpressionBar::OnGiveUp);
    OnMessage(WM_REQUEST_EXPRESSION, &ExpressionBar::OnRequest);
    OnMessage(WM_TOOLBAR_SYMBOL, &ExpressionBar::OnToolbarSymbol);
    OnMessage(WM_SHOW_EXPRESSION_FROM_CLIPBOARD, &ExpressionBar::OnShowFromClipboard);
}

bool ExpressionBar::Create() {
    using namespace dlg;
    static const DlgRow rows[] = {Choice(kSymbolBox, "Symbol:").Editable().Sorted().Size(210),
                                  Choice(kIntervalBox, "Interval:").Editable().Limit(64).Size(92), Check(kWholeDayBox, "All Sessions")};
    constexpr DWORD style = WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_TOOLTIPS | CBRS_FLYBY;
    if (!m_wndExpressionBar.Create(&m_frame, rows, nullptr, style, kBarId)) return false;
    m_wndExpressionBar.SetWindowText("Expression");
    m_wndExpressionBar.EnableDocking(CBRS_ALIGN_TOP | CBRS_ALIGN_BOTTOM);
    RefreshWholeDay("");
    return true;
}

CComboBox* ExpressionBar::SymbolBox() const { return dynamic_cast<CComboBox*>(m_wndExpressionBar.GetDlgItem(kSymbolBox)); }
CComboBox* ExpressionBar::IntervalBox() const { return dynamic_cast<CComboBox*>(m_wndExpressionBar.GetDlgItem(kIntervalBox)); }
CButton* ExpressionBar::WholeDayBox() const { return dynamic_cast<CButton*>(m_wndExpressionBar.GetDlgItem(kWholeDayBox)); }

void ExpressionBar::OnTyped(UINT box) {
    box == kSymbolBox ? OnSymbolChanged() : OnIntervalChanged();
    TellTyped();
}

bool ExpressionBar::HasFocus(const CWnd& box) {
    const CWnd* focus = CWnd::GetFocus();
    return focus && (focus == &box || box.IsChild(focus));
}

void ExpressionBar::RefreshWholeDay(const std::string& interval) {
    CButton* box = WholeDayBox();
    if (!box) return;
    const bool allowed = AllowsAllSessions(interval);
    if (allowed == box->IsWindowEnabled()) return;
    if (!allowed) m_wholeDay = box->GetCheck() == BST_CHECKED;
    box->SetCheck(allowed && m_wholeDay ? BST_CHECKED : BST_UNCHECKED);
    box->EnableWindow(allowed);
}

// ---- Reading

// What a colon or a comma behind it was to begin was never typed. "3,0" is 30 with a slip, but what "5,15" was to be nobody knows.
std::string ExpressionBar::IntervalText() const {
    const CComboBox* box = IntervalBox();
    std::string text = box ? box->GetWindowText() : "";
    text = Trim(text.substr(0, std::min(text.find(':'), text.find_last_not_of(", ") + 1)));
    std::string joined = text;
    std::erase_if(joined, [](char character) { return character == ',' || character == ' '; });
    return std::ranges::find(kUsualIntervals, joined) == std::end(kUsualIntervals) ? text : joined;
}

bool ExpressionBar::GetInterval(std::string& text) const {
    text = IntervalText();
    if (text.empty()) return false;
    if (!IsIntervalText(text)) text = m_strToolbarInterval; // it is refused at Enter
    const bool wholeDay = WholeDayBox()->GetCheck() && AllowsAllSessions(text);
    if (ToUpper(text[0]) == 'T') text = "0";
    if (wholeDay) text += kAllSessions;
    return true;
}

bool ExpressionBar::GetExpression(std::string& text, bool map, bool withInterval) {
    CComboBox *symbolBox = SymbolBox(), *intervalBox = IntervalBox();
    if (!symbolBox) return false;
    if (IsWriting() && m_typedFor != Frame().GetTopView()) DropTyped(); // it was for a window that he has left since
    std::string symbol = Trim(symbolBox->GetWindowText());
    if (!symbol.empty() && map) {
        symbol = Upper(m_symbolMap.Translate(symbol));
        symbolBox->SetWindowText(symbol);
        if (HasFocus(*symbolBox)) symbolBox->SetEditSel(0, -1);
    }
    if (!withInterval) {
        if (symbol.empty()) return false;
        text = symbol;
        if (!IsWriting()) m_strToolbarSymbol = symbol; // else Escape still brings the old one back
        return true;
    }

    std::string interval = IntervalText();
    if (!interval.empty() && !IsIntervalText(interval)) intervalBox->SetWindowText(interval = m_strToolbarInterval);
    if (map && StartsWithDigit(interval) && intervalBox->FindStringExact(-1, interval) < 0) intervalBox->AddString(interval);
    if (HasFocus(*intervalBox)) intervalBox->SetEditSel(0, -1);
    if (symbol.empty()) return false;
    if (StartsWithDigit(interval) && ParseInt(interval) > kMinutesPerDay) {
        intervalBox->SetEditSel(0, -1);
        MessageBeep();
        return false;
    }
    RefreshWholeDay(interval);
    if (interval.starts_with('t') || interval.starts_with('T')) interval = "0";
    text = symbol + "," + interval;
    if (WholeDayBox()->GetCheck() && AllowsAllSessions(interval)) text += kAllSessions;
    m_strToolbarSymbol = symbol;
    m_strToolbarInterval = interval == "0" ? "Tick" : interval;
    return true;
}

// ---- Showing and applying

// What stands there may be the others' symbol, and the next alert is meant for it. Only a click means the window on top.
void ExpressionBar::KeepDuring(const std::function<void()>& activate) {
    m_isReturning = m_hasReturned = true;
    activate();
    m_isReturning = false;
}

void ExpressionBar::NoteRestored(const ExprLink& link) {
    m_restored->symbol |= link.m_nSymbolLink == kLinkAlways;
    m_restored->interval |= link.m_nIntervalLink == kLinkAlways;
}

void ExpressionBar::Show(std::string expression, const ShowExpressionOptions& options) {
    CComboBox* symbolBox = SymbolBox();
    if (!symbolBox || (!options.apply && (m_isReturning || IsTyping()))) return;
    NoteLinkedContract(SymbolPart(expression), options.lastDay);
    m_frame.KeepRefusal("");
    if (m_restored) {
        const size_t end = std::min(expression.rfind(','), expression.size());
        const bool hasInterval = end < expression.size();
        if (hasInterval && m_restored->interval) expression.resize(end);
        if (m_restored->symbol) expression.replace(0, end, symbolBox->GetWindowText());
    }
    DropTyped();
    m_onlyFor = options.topViewOnly ? Frame().GetTopView() : nullptr;
    const size_t comma = expression.rfind(',');
    if (comma != std::string::npos) ShowInterval(expression.substr(comma + 1), options);
    symbolBox->SetWindowText(expression.substr(0, comma));
    symbolBox->EnableWindow();
    if (HasFocus(*symbolBox)) symbolBox->SetEditSel(0, -1);
    if (options.apply) {
        m_typed = {true, comma != std::string::npos};
        Apply();
    } else
        m_strToolbarSymbol = expression.substr(0, comma);
    RefreshWholeDay(IntervalBox()->GetWindowText());
    NameInRows();
}

void ExpressionBar::ShowInterval(const std::string& text, const ShowExpressionOptions& options) {
    CComboBox& box = *IntervalBox();
    const std::vector<std::string> parts = Split(text, ':');
    std::string interval = parts[0];
    if (interval.starts_with('0')) interval = options.tickWord || HasAllSessionTicks() ? "Tick" : "";
    if (!interval.empty()) box.SetWindowText(interval);
    if (!interval.empty() && !options.apply) m_strToolbarInterval = interval; // what a symbol that begins like an interval leaves in force
    if (HasFocus(box)) box.SetEditSel(0, -1);                                 // the next symbol is typed over it
    WholeDayBox()->EnableWindow();                                            // until the interval is looked at
    WholeDayBox()->SetCheck(parts.size() > 1 ? BST_CHECKED : BST_UNCHECKED);
}

// Beside a sheet's symbol it would look as if a window showed that, and the next chart would take it.
void ExpressionBar::LeaveClosedInterval() {
    if (!SymbolBox() || IsTyping()) return;
    const CQView* shown = nullptr; // the topmost, or rather the one which the next symbol turns
    for (const CView* view : Frame().ChildViews()) {
        const auto* window = dynamic_cast<const CQView*>(view);
        if (!window || window->Interval().empty()) continue;
        if (Frame().GetTopView() == window) return; // it has shown its own
        const bool follows = window->Link().m_nSymbolLink == kLinkAlways;
        if (!shown || (follows && shown->Link().m_nSymbolLink != kLinkAlways)) shown = window;
    }
    if (!shown) return;
    ShowInterval(shown->Interval(), {.tickWord = true});
    RefreshWholeDay(IntervalBox()->GetWindowText());
}

void ExpressionBar::NameInRows() const {
    if (auto* rows = dynamic_cast<GridView*>(Frame().GetTopView())) rows->NoteNamed(m_strToolbarSymbol);
}

// All that was typed stays in the boxes, for another try. Beside the old interval the symbol would look as if a window showed it. Only a
// price goes: the next Ctrl+A is to bring the dialog that it was meant for, for the window's symbol.
bool ExpressionBar::RefusesTyped(bool isTyped) {
    const std::string symbol = Trim(SymbolBox()->GetWindowText()), interval = IntervalText();
    const bool isPrice = isTyped && IsNumber(symbol);                 // the windows would draw a line there
    const bool isSlip = isTyped && symbol.find_first_of("+-*/") == 0; // no symbol or formula begins so
    std::string refusal = isTyped || StartsWithDigit(interval) ? IntervalRefusal(interval) : "";
    if (isPrice || isSlip) refusal = symbol + " is no symbol.";
    if (refusal.empty()) return false;
    m_frame.SetNote(refusal);
    if (isPrice)
        DropTyped();
    else
        Enter(Phase::Interval);
    IntervalBox()->SetEditSel(0, -1);
    MessageBeep();
    return true;
}

// Which parts of an expression at least one of the windows takes now.
ExprLink::Wanted ExpressionBar::TakenBy(const std::vector<CView*>& views) {
    ExprLink::Wanted taken{false, false};
    for (const CView* view : views) {
        const auto* window = dynamic_cast<const CQView*>(view);
        if (!window) continue;
        const ExprLink::Wanted wanted = window->Link().Wants(false, false, Frame().IsTopView(window));
        taken.symbol |= wanted.symbol;
        taken.interval |= wanted.interval;
    }
    return taken;
}

static bool TakesOnlyInterval(const CView* view) {
    const auto* window = dynamic_cast<const CQView*>(view);
    const ExprLink::Wanted wanted = window ? window->Link().Wants(false, false, false) : ExprLink::Wanted{false, false};
    return wanted.interval && !wanted.symbol;
}

// A symbol that is refused leaves the other windows their intervals, too.
void ExpressionBar::TellInterval(const std::string& expression) {
    if (TRecordSet* set = pArkwellClient->CreateTRecordSet((SymbolPart(expression) + ",D").c_str())) {
        ArkwellClient::DeleteTRecordSet(set);
        m_lookup.Forget();
        std::vector<CView*> views = GetAllViews();
        std::erase_if(views, std::not_fn(TakesOnlyInterval));
        TellViews(views, [interval = expression.substr(FindTopLevelComma(expression))](CQView& view) { view.FollowExpression(interval); });
    } else if (!m_lookup.Refused(expression)) {
        m_lookup.Forget();
        m_applied->interval = false; // the next Enter is about what has taken its place in the bar
    }
}

// An interval that nobody has taken would stand there as if it were in force. A symbol stays for the next alert.
void ExpressionBar::TellUntaken(CComboBox& box, const std::string& current, const std::string& before, const char* name,
                                const char* button) {
    if (before.empty() || before == current) return;
    if (&box == IntervalBox()) box.SetWindowText(m_strToolbarInterval = before);
    if (HasFocus(box)) box.SetEditSel(0, -1);
    m_frame.SetNote(Format("No window follows the %s now. The button %s in a window's caption says when it does.", name, button));
}

// The others would take it for a stock.
static void KeepHeadlinesWindows(std::vector<CView*>& views) {
    const auto isOther = [](const CView* view) {
        const auto* window = dynamic_cast<const CQView*>(view);
        return !window || window->GetKind() != kHeadlinesWindow;
    };
    if (!std::ranges::all_of(views, isOther)) std::erase_if(views, isOther);
}

static std::string AsChartsWrite(const std::string& interval, bool allSessions) {
    if (interval == "0") return "Tick";
    if (interval == std::to_string(kMinutesPerDay) && !allSessions) return "D";
    return interval.size() == 1 ? Upper(interval) : interval;
}

void ExpressionBar::Apply() {
    if (Globals().m_bClientClosing) return;
    m_frame.SetNote("");
    const bool isTyped = IsWriting(), endsWithComma = m_phase == Phase::Comma;
    Enter(Phase::Resting);
    const std::string entered = SymbolBox()->GetWindowText();
    m_formula = isTyped && m_typed.symbol && entered.find_first_of("()+-*/") != entered.npos ? entered : "";
    if (isTyped && m_typed.symbol) {
        NoteLinkedContract("", 0);
        m_frame.KeepRefusal("");
        m_frame.PutToolAway(); // as behind a click on a quote sheet's row
    }
    if (isTyped) IntervalBox()->SetWindowText(AsChartsWrite(IntervalText(), WholeDayBox()->GetCheck() != 0));
    const std::string symbol = m_strToolbarSymbol, interval = m_strToolbarInterval;
    for (const auto& [box, inForce] : {std::pair(SymbolBox(), symbol), {IntervalBox(), interval}}) // an emptied box means what is in force
        if (isTyped && Trim(box->GetWindowText()).empty()) box->SetWindowText(inForce);
    std::string text;
    if (RefusesTyped(isTyped) || !GetExpression(text, true, true)) return;
    text = Trim(Upper(text));
    if (isTyped && m_typed.symbol) m_frame.m_interruptions->ForgetRefusals();
    const CView* topView = Frame().GetTopView();
    std::vector<CView*> views = GetAllViews();
    if (m_onlyFor && m_onlyFor == topView) std::erase_if(views, [=](const CView* view) { return view != topView; });
    if (WholeFeedOf(text)) KeepHeadlinesWindows(views);
    const ExprLink::Wanted taken = isTyped && !views.empty() ? TakenBy(views) : ExprLink::Wanted{true, true};
    const auto* top = dynamic_cast<const CQView*>(topView);
    const bool keepsSymbol = isTyped && taken.symbol && top && top->Link().FollowsAny() && !top->Link().Wants(false, false, true).symbol;
    // Who has typed only one part leaves the other in all windows as it is.
    const ExprLink::Wanted typed = std::exchange(m_typed, {false, false});
    const bool hasParts = typed.symbol || typed.interval, onlySessions = isTyped && !hasParts;
    m_applied = isTyped || hasParts ? std::optional(typed) : std::nullopt;
    std::string told = text;
    if (const size_t comma = FindTopLevelComma(text); comma != text.npos) {
        if (typed.symbol && !typed.interval) told.resize(comma);
        if ((isTyped || typed.interval) && !typed.symbol) told.erase(0, comma);
        if (onlySessions) told = "," + std::string(WholeDayBox()->GetCheck() ? kAllSessions : ":");
    }
    std::ranges::partition(views, [=](const CView* view) { return view == topView; }); // which answers for those that refuse
    std::vector<CView*> toldNow = views;
    const bool mayBeRefused = typed.symbol && typed.interval && taken.symbol;
    const bool someWait =
        mayBeRefused && std::erase_if(toldNow, [=](const CView* view) { return view != topView && TakesOnlyInterval(view); }) > 0;
    m_lookup.Forget();
    TellViews(toldNow, [&](CQView& view) { view.FollowExpression(told); });
    if (someWait) TellInterval(text);
    const bool wasElsewhere = std::exchange(m_typedElsewhere, false) || isTyped;
    if (auto* rows = dynamic_cast<GridView*>(Frame().GetTopView()); rows && wasElsewhere) rows->DoubtCursor(Doubt::Typed);
    NameInRows();
    if (!m_windowsMayOpen) { // they have their own intervals, unless he has typed one
        const bool hasInterval = (typed.interval && !endsWithComma) || FindTopLevelComma(m_forFirstWindows) != text.npos;
        m_forFirstWindows = hasInterval ? text : text.substr(0, FindTopLevelComma(text));
    } else if (views.empty() && Frame().IsReady())
        m_frame.OnCmdMsg(ID_NEW_CHART, CN_COMMAND);
    Frame().BroadcastSymbol(text);
    if (!taken.interval) {
        TellUntaken(*IntervalBox(), m_strToolbarInterval, interval, "interval", "Intv");
        RefreshWholeDay(m_strToolbarInterval);
    }
    if (!taken.symbol) TellUntaken(*SymbolBox(), m_strToolbarSymbol, symbol, "symbol", "Sym");
    const bool isRefused = !IsSameSymbol(SymbolPart(text), m_strToolbarSymbol); // which has been told
    if (keepsSymbol && !isRefused && !IsSameSymbol(SymbolPart(text), symbol)) m_frame.SetNote(kKeepsSymbol);
    if (const std::string counted = m_frame.HasNote(nullptr) || !typed.symbol ? "" : CountedAs(SymbolPart(text)); !counted.empty())
        m_frame.SetNote(Format("Counted as %s: without brackets, the last operation comes first.", counted));
}

void ExpressionBar::OpenFirstWindows(const std::function<void()>& open) {
    const bool isTyping = IsTyping(), atInterval = HasFocus(*IntervalBox());
    CComboBox& box = atInterval ? *IntervalBox() : *SymbolBox();
    int from = 0, to = 0;
    box.GetEditSel(from, to);
    const bool isMarked = from < to; // the next letter replaces it
    const Phase phase = m_phase;
    const ExprLink::Wanted typed = m_typed;
    const std::string symbol = SymbolBox()->GetWindowText(), interval = IntervalBox()->GetWindowText();
    m_windowsMayOpen = m_goesOnTyping = true;
    open();
    if (const std::string text = std::exchange(m_forFirstWindows, {}); !text.empty()) Show(text, {.apply = true});
    if (!isTyping || !m_goesOnTyping) return;
    if (!symbol.empty()) SymbolBox()->SetWindowText(symbol);
    if (atInterval && !isMarked) IntervalBox()->SetWindowText(interval); // else the windows' own stands there until he types his
    box.SetFocus();
    const int end = int(box.GetWindowText().size());
    box.SetEditSel(isMarked ? 0 : end, end);
    Enter(phase);
    m_typed = typed;
}

void ExpressionBar::Request(const std::string& expression, const ShowExpressionOptions& options) {
    const auto request = WPARAM(new ExpressionRequest{expression, options});
    if (Globals().m_bMainFrameSendOrPostSetExpression_Send)
        OnRequest(request, 0);
    else
        m_frame.PostMessage(WM_REQUEST_EXPRESSION, request);
}

// What is asked for while an expression is being applied comes from the windows that follow it, and is dropped.
LRESULT ExpressionBar::OnRequest(WPARAM wParam, LPARAM) {
    const std::unique_ptr<ExpressionRequest> request{reinterpret_cast<ExpressionRequest*>(wParam)};
    if (!request || m_requesting) return 1;
    m_requesting = true;
    Show(request->expression, request->options);
    m_requesting = false;
    return 1;
}

LRESULT ExpressionBar::OnToolbarSymbol(WPARAM wParam, LPARAM tickWord) {
    const std::unique_ptr<std::string> text{reinterpret_cast<std::string*>(wParam)};
    if (!text) return 1;
    if (Globals().m_bTestFixToExprSetEditSel && SymbolBox()) {
        Show(*text, {.tickWord = tickWord != 0});
        SymbolBox()->SetWindowText(*text);
        IntervalBox()->SetFocus();
        IntervalBox()->SetEditSel(0, -1);
    }
    m_strToolbarSymbol = *text;
    return 1;
}

LRESULT ExpressionBar::OnShowFromClipboard(WPARAM, LPARAM) {
    if (const std::string text = m_frame.TakeHandedText(); !text.empty())
        m_frame.ShowExpressionInToolbar(text, {.tickWord = true, .apply = true});
    return 0;
}

void ExpressionBar::OnAddDailyBar() {
    std::string symbol;
    if (!GetExpression(symbol, false, false)) return;
    pArkwellClient->SetParam(Param::NewDailyBar, symbol.c_str());
    m_frame.SetNote("There is nothing to add: each day's bar begins by itself.");
}

void ExpressionBar::EnableSymbol(bool enable) {
    if (CComboBox* box = SymbolBox()) box->EnableWindow(enable);
}
