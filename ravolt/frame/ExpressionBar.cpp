#include "ravolt/frame/ExpressionBar.h"

#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/IntervalText.h"
#include "ravolt/base/NewsSources.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/Interruptions.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/quotes/LastDay.h"

#include <algorithm>
#include <utility>

enum BarControl : UINT { kSymbolBox = 1005, kIntervalBox = 1008, kWholeDayBox = 1011, kBarId = 111 };
constexpr LPARAM kTopViewOnly = 1, kApply = 2, kTickWord = 4; // of a request

ExpressionBar::ExpressionBar(CMainFrame& frame) : FramePart(frame) {
    OnControl(kSymbolBox, CBN_EDITCHANGE, &ExpressionBar::OnSymbolChanged);
    OnControl(kSymbolBox, CBN_SELENDOK, &ExpressionBar::OnSymbolChosen);
    OnControl(kIntervalBox, CBN_EDITCHANGE, &ExpressionBar::OnIntervalChanged);
    for (const int code : {CBN_DROPDOWN, CBN_CLOSEUP}) OnControl(kSymbolBox, code, &ExpressionBar::SelectSymbol);
    OnControl(kIntervalBox, CBN_SELENDOK, &ExpressionBar::OnIntervalChosen);
    OnControl(kIntervalBox, CBN_SETFOCUS, &ExpressionBar::SelectInterval);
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

static bool HasFocus(const CWnd& box) {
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

bool ExpressionBar::GetInterval(std::string& text) const {
    const CComboBox* box = IntervalBox();
    text = box ? Trim(box->GetWindowText()) : "";
    if (text.empty()) return false;
    const bool wholeDay = WholeDayBox()->GetCheck() && AllowsAllSessions(text);
    if (ToUpper(text[0]) == 'T') text = "0";
    if (wholeDay) text += kAllSessions;
    return true;
}

bool ExpressionBar::GetExpression(std::string& text, bool map, bool withInterval) {
    CComboBox *symbolBox = SymbolBox(), *intervalBox = IntervalBox();
    if (!symbolBox) return false;
    if (m_typedFor && m_typedFor != Frame().GetTopView()) DropTyped(); // it was for a window that he has left since
    std::string symbol = Trim(symbolBox->GetWindowText());
    if (!symbol.empty() && map) {
        symbol = m_symbolMap.Translate(symbol);
        symbolBox->SetWindowText(symbol);
        if (HasFocus(*symbolBox)) symbolBox->SetEditSel(0, -1);
    }
    if (!withInterval) {
        if (symbol.empty()) return false;
        text = m_strToolbarSymbol = symbol;
        return true;
    }

    std::string interval = Trim(intervalBox->GetWindowText());
    interval.resize(std::min(interval.find(':'), interval.size())); // whose end was never typed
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

// The window may still tell what it has made of the last expression while the user is at the next one.
bool ExpressionBar::IsTyping() const { return m_typedFor == Frame().GetTopView() && (HasFocus(*SymbolBox()) || HasFocus(*IntervalBox())); }

// The keys stay in the interval box for the next symbol, while these still mean the window, unless he has clicked into the bar since.
bool ExpressionBar::LeavesToView(const MSG& message) {
    constexpr UINT kKeys[] = {VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_PRIOR, VK_NEXT, VK_HOME, VK_END, VK_DELETE};
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    const CComboBox* box = IntervalBox();
    const bool leaves = std::ranges::find(kKeys, message.wParam) != std::end(kKeys) && box && target && box->IsChild(target)
                        && !box->GetDroppedState() && !m_isClicked && !IsTyping() && Frame().GetTopView();
    m_viewHasKeys |= leaves;
    return leaves;
}

// Behind such keys Enter means the window, too.
void ExpressionBar::OnEnter() {
    CView* view = Frame().GetTopView();
    if (view && m_viewHasKeys && !m_isClicked && !m_typedFor)
        view->SendMessage(WM_KEYDOWN, VK_RETURN, 1);
    else
        OnGo();
}

// Whoever clicks an interval or a symbol means to type another one. Only in a formula he may look for a place.
void ExpressionBar::NoteClick(const CWnd* target) {
    m_isClicked = target && m_wndExpressionBar.IsChild(target);
    if (!m_isClicked) {
        CView* top = Frame().GetTopView();
        const CWnd* frame = top ? top->GetParentFrame() : nullptr;
        if (frame && target && (target == frame || frame->IsChild(target)) && std::exchange(m_hasReturned, false))
            top->OnActivateView(TRUE, top, top);
        return;
    }
    const bool atInterval = IntervalBox()->IsChild(target);
    if (!atInterval && (!SymbolBox()->IsChild(target) || IsFormula(SymbolBox()->GetWindowText().c_str()))) return;
    PostFunction([this, atInterval, frame = m_frame.m_hWnd] { // after the click's own work
        if (IsWindow(frame)) atInterval ? SelectInterval() : SelectSymbol();
    });
}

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

bool ExpressionBar::BeginsOnButton(const MSG& message) {
    const CWnd* box = WholeDayBox();
    if (message.message != WM_CHAR || !box || message.hwnd != box->m_hWnd || !BeginsSymbol(UINT(message.wParam))) return false;
    ForwardKey(UINT(message.wParam));
    return true;
}

void ExpressionBar::Show(std::string expression, bool tickWord, bool apply, bool topViewOnly) {
    CComboBox *symbolBox = SymbolBox(), *intervalBox = IntervalBox();
    if (!symbolBox || (!apply && (m_isReturning || IsTyping()))) return;
    if (m_restored) {
        const size_t end = std::min(expression.rfind(','), expression.size());
        const bool hasInterval = end < expression.size();
        if (hasInterval && m_restored->interval) expression.resize(end);
        if (m_restored->symbol) expression.replace(0, end, symbolBox->GetWindowText());
    }
    DropTyped();
    m_bToolbarToTopViewOnly = topViewOnly;
    const size_t comma = expression.rfind(',');
    if (comma != std::string::npos) {
        const std::vector<std::string> parts = Split(expression.substr(comma + 1), ':');
        std::string interval = parts[0];
        if (interval.starts_with('0')) interval = tickWord || HasAllSessionTicks() ? "Tick" : "";
        if (!interval.empty()) intervalBox->SetWindowText(interval);
        if (!interval.empty() && !apply) m_strToolbarInterval = interval; // what a symbol that begins like an interval leaves in force
        if (HasFocus(*intervalBox)) intervalBox->SetEditSel(0, -1);       // the next symbol is typed over it
        WholeDayBox()->EnableWindow();                                    // until the interval is looked at, below
        WholeDayBox()->SetCheck(parts.size() > 1 ? BST_CHECKED : BST_UNCHECKED);
    }
    symbolBox->SetWindowText(expression.substr(0, comma));
    symbolBox->EnableWindow();
    if (HasFocus(*symbolBox)) symbolBox->SetEditSel(0, -1);
    if (apply)
        Apply(comma == std::string::npos);
    else
        m_strToolbarSymbol = expression.substr(0, comma);
    RefreshWholeDay(intervalBox->GetWindowText());
}

// The symbol stays in its box, for another try.
bool ExpressionBar::RefusesInterval(bool behindComma) {
    CComboBox& box = *IntervalBox();
    const std::string text = Trim(box.GetWindowText()), interval = text.substr(0, text.find(':'));
    const std::string refusal = behindComma || IsIntervalText(interval) ? IntervalRefusal(interval) : "";
    if (!refusal.empty() || m_refused) m_frame.SetStatusText(refusal);
    m_refused = !refusal.empty();
    if (!m_refused) return false;
    box.SetWindowText(m_strToolbarInterval);
    box.SetEditSel(0, -1);
    MessageBeep();
    return true;
}

// Which parts of an expression at least one of the windows takes now.
static ExprLink::Wanted TakenBy(const std::vector<CView*>& views) {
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

// An interval that nobody has taken would stand there as if it were in force. A symbol stays for the next alert.
void ExpressionBar::TellUntaken(CComboBox& box, const std::string& current, const std::string& before, const char* name,
                                const char* button) {
    if (before.empty() || before == current) return;
    if (&box == IntervalBox()) box.SetWindowText(m_strToolbarInterval = before);
    if (HasFocus(box)) box.SetEditSel(0, -1);
    m_frame.SetStatusText(Format("No window follows the %s now. The button %s in a window's caption says when it does.", name, button));
    m_refused = true;
}

// The others would take it for a stock.
static void KeepHeadlinesWindows(std::vector<CView*>& views) {
    const auto isOther = [](const CView* view) {
        const auto* window = dynamic_cast<const CQView*>(view);
        return !window || window->GetKind() != kHeadlinesWindow;
    };
    if (!std::ranges::all_of(views, isOther)) std::erase_if(views, isOther);
}

void ExpressionBar::Apply(bool symbolAlone) {
    if (Globals().m_bClientClosing) return;
    m_isClicked = m_viewHasKeys = m_isCommaLast = false;
    const bool isTyped = m_typedFor.has_value(), intervalAlone = isTyped && !m_isSymbolNew;
    const bool mayBeSymbolAlone = isTyped && m_isSymbolNew && !m_intervalFromComma;
    m_typedFor.reset();
    if (isTyped) NoteLinkedContract("", 0);
    const std::string symbol = m_strToolbarSymbol, interval = m_strToolbarInterval;
    for (const auto& [box, inForce] : {std::pair(SymbolBox(), symbol), {IntervalBox(), interval}}) // an emptied box means what is in force
        if (isTyped && Trim(box->GetWindowText()).empty()) box->SetWindowText(inForce);
    std::string text;
    if (RefusesInterval(std::exchange(m_intervalFromComma, false)) || !GetExpression(text, true, true)) return;
    m_isSymbolNew = false;
    text = Trim(Upper(text));
    if (isTyped && m_strToolbarSymbol != symbol) m_frame.m_interruptions->ForgetRefusals();
    std::vector<CView*> views = GetAllViews();
    if (m_bToolbarToTopViewOnly) std::erase_if(views, [](const CView* view) { return !Frame().IsTopView(view); });
    if (WholeFeedOf(text)) KeepHeadlinesWindows(views);
    const ExprLink::Wanted taken = isTyped && !views.empty() ? TakenBy(views) : ExprLink::Wanted{true, true};
    const auto* top = dynamic_cast<const CQView*>(Frame().GetTopView());
    const bool keepsSymbol = isTyped && taken.symbol && top && top->Link().FollowsAny() && !top->Link().Wants(false, false, true).symbol;
    // Who has typed only one part leaves the other in all windows as it is.
    const size_t comma = FindTopLevelComma(text);
    symbolAlone |= mayBeSymbolAlone && m_strToolbarInterval == interval;
    const std::string told = symbolAlone ? text.substr(0, comma) : intervalAlone && comma != text.npos ? text.substr(comma) : text;
    TellViews(views, [&](CQView& view) { view.FollowExpression(told); });
    m_refused |= isTyped && top && !top->Link().FollowsAny(); // the status line will say so when the others don't know it
    if (!m_windowsMayOpen)
        m_forFirstWindows = text;
    else if (views.empty() && Frame().IsReady())
        m_frame.OnCmdMsg(ID_NEW_CHART, CN_COMMAND);
    Frame().BroadcastSymbol(text);
    if (!taken.interval) {
        TellUntaken(*IntervalBox(), m_strToolbarInterval, interval, "interval", "Intv");
        RefreshWholeDay(m_strToolbarInterval);
    }
    if (!taken.symbol) TellUntaken(*SymbolBox(), m_strToolbarSymbol, symbol, "symbol", "Sym");
    if (!keepsSymbol || IsSameSymbol(SymbolPart(text), symbol)) return;
    m_frame.SetStatusText(kKeepsSymbol);
    m_refused = true;
}

void ExpressionBar::OpenFirstWindows(const std::function<void()>& open) {
    const bool isTyping = IsTyping(), atInterval = HasFocus(*IntervalBox()), isSymbolNew = m_isSymbolNew;
    const std::string symbol = SymbolBox()->GetWindowText(), interval = IntervalBox()->GetWindowText();
    m_windowsMayOpen = true;
    open();
    if (std::string text = std::exchange(m_forFirstWindows, {}); !text.empty()) {
        if (text.ends_with(',')) text.pop_back(); // the windows have their intervals
        Show(text, false, true, false);
    }
    if (!isTyping) return;
    if (!symbol.empty()) SymbolBox()->SetWindowText(symbol);
    if (atInterval) IntervalBox()->SetWindowText(interval);
    CComboBox& box = atInterval ? *IntervalBox() : *SymbolBox();
    box.SetFocus();
    box.SetEditSel(int(box.GetWindowText().size()), int(box.GetWindowText().size()));
    m_typedFor = Frame().GetTopView();
    m_isSymbolNew = isSymbolNew;
}

void ExpressionBar::Request(const std::string& expression, bool tickWord, bool apply, bool topViewOnly) {
    const auto text = WPARAM(new std::string(expression));
    const LPARAM flags = (tickWord ? kTickWord : 0) | (apply ? kApply : 0) | (topViewOnly ? kTopViewOnly : 0);
    if (Globals().m_bMainFrameSendOrPostSetExpression_Send)
        OnRequest(text, flags);
    else
        m_frame.PostMessage(WM_REQUEST_EXPRESSION, text, flags);
}

// What is asked for while an expression is being applied comes from the windows that follow it, and is dropped.
LRESULT ExpressionBar::OnRequest(WPARAM wParam, LPARAM flags) {
    const std::unique_ptr<std::string> text{reinterpret_cast<std::string*>(wParam)};
    if (!text || m_requesting) return 1;
    m_requesting = true;
    Show(*text, flags & kTickWord, flags & kApply, flags & kTopViewOnly);
    m_requesting = false;
    return 1;
}

LRESULT ExpressionBar::OnToolbarSymbol(WPARAM wParam, LPARAM tickWord) {
    const std::unique_ptr<std::string> text{reinterpret_cast<std::string*>(wParam)};
    if (!text) return 1;
    if (Globals().m_bTestFixToExprSetEditSel && SymbolBox()) {
        Show(*text, tickWord != 0, false, false);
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

void ExpressionBar::OnGo() {
    if (CComboBox* box = IntervalBox()) box->SetFocus();
    Apply();
}

void ExpressionBar::OnWholeDay() {
    m_typedFor = Frame().GetTopView();
    OnGo(); // the check box would swallow the next symbol
}

void ExpressionBar::DropTyped() {
    if (m_typedFor) {
        SymbolBox()->SetWindowText(m_strToolbarSymbol);
        IntervalBox()->SetWindowText(m_strToolbarInterval);
        RefreshWholeDay(m_strToolbarInterval);
    }
    m_typedFor.reset();
    m_intervalFromComma = m_isSymbolNew = m_isCommaLast = false;
}

// Whoever leaves half-typed text for a window has given it up. A dialog, or the other box, only comes between.
void ExpressionBar::OnFocusLeft() {
    if (!m_typedFor) return;
    PostFunction([this, frame = m_frame.m_hWnd] {
        const CWnd* focus = IsWindow(frame) ? CWnd::GetFocus() : nullptr;
        if (focus && m_frame.MDIClient()->IsChild(focus)) DropTyped();
    });
}

// Escape also gives the keys to the window, as a click on it does.
void ExpressionBar::OnGiveUp() {
    if (m_isSymbolNew && !m_typedFor) m_typedFor = Frame().GetTopView(); // its interval was refused, and it still stands there
    const bool wasTyping = m_typedFor.has_value();
    DropTyped();
    CView* view = Frame().GetTopView();
    if (!view) return;
    view->SetFocus();
    if (Frame().IsTopView(view)) view->OnActivateView(TRUE, view, view);
    if (!wasTyping) view->SendMessage(WM_KEYDOWN, VK_ESCAPE, 1); // he may have a drawing tool in hand
}

void ExpressionBar::OnAddDailyBar() {
    if (std::string symbol; GetExpression(symbol, false, false)) pArkwellClient->SetParam(Param::NewDailyBar, symbol.c_str());
}

// ---- The lists

void ExpressionBar::FillIntervals() {
    CComboBox* box = IntervalBox();
    if (!box) return;
    const std::string typed = box->GetWindowText();
    box->ResetContent();
    for (const char* interval : kUsualIntervals) box->AddString(interval);
    if (typed.empty()) {
        box->SelectString(-1, "Daily");
        if (HasFocus(*box)) box->SetEditSel(0, -1); // behind a symbol's comma he is about to type the interval
    } else
        box->SetWindowText(typed);
    RefreshWholeDay(box->GetWindowText());
}

void ExpressionBar::AddRecentSymbol(const std::string& symbol) {
    CComboBox* box = SymbolBox();
    if (!box || !Prefs().m_nMRUMax || symbol.empty()) return;
    const MapSymbol_FindTagOrChain mapped(symbol.c_str(), 1);
    const std::string text = mapped ? static_cast<const char*>(mapped) : symbol;
    int index = box->FindStringExact(-1, text);
    if (index < 0) {
        TrimRecentSymbols(Prefs().m_nMRUMax - 1);
        index = box->AddString(text);
    }
    box->SetItemData(index, pArkwellClient->GetServerETime().GetValue());
}

void ExpressionBar::TrimRecentSymbols(int most) {
    CComboBox* box = SymbolBox();
    if (!box) return;
    while (box->GetCount() > std::max(most, 0)) {
        int oldest = 0;
        for (int i = 1; i < box->GetCount(); ++i)
            if (box->GetItemData(i) < box->GetItemData(oldest)) oldest = i;
        box->DeleteString(oldest);
    }
}

bool ExpressionBar::DeleteListedSymbol(const MSG& message) {
    if (message.wParam != VK_DELETE || (message.message != WM_KEYDOWN && message.message != WM_KEYUP && message.message != WM_CHAR))
        return false;
    CComboBox* box = SymbolBox();
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    if (!box || !target || (target != box && !box->IsChild(target)) || !box->GetDroppedState()) return false;
    if (message.message == WM_KEYDOWN && box->GetCurSel() >= 0) box->DeleteString(box->GetCurSel());
    return true;
}

std::string ExpressionBar::SymbolListFile() { return PathJoin(GetUserFolder(), "MRUSymbolList.dat"); }

void ExpressionBar::LoadSymbolList(const std::string& path) {
    CComboBox* box = SymbolBox();
    StreamData stream;
    if (!box || !stream.Open(path, false)) return;
    stream.OpenBlock();
    for (int32_t count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) {
        const std::string symbol = stream.GetString();
        const uint32_t stamp = stream.GetDWord();
        if (!symbol.empty()) box->AddItem(symbol, stamp);
    }
    stream.CloseBlock();
}

void ExpressionBar::SaveSymbolList(const std::string& path) const {
    const CComboBox* box = SymbolBox();
    if (!box) return;
    SaveStream(path, "The list of symbols", [&](StreamData& stream) {
        stream.OpenBlock();
        stream.PutLong(box->GetCount());
        for (int i = 0; i < box->GetCount(); ++i) {
            stream.PutString(box->GetLBText(i));
            stream.PutLong(int32_t(box->GetItemData(i)));
        }
        stream.CloseBlock();
    });
}
