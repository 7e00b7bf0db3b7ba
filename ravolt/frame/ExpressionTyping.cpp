// What keys and clicks mean to the expression bar: which box a letter belongs to, where the keys go next, and what they leave to the
// window.
#include "ECommon/GUtil.h"
#include "ECommon/Globals.h"
#include "client/include/Formula.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/Notice.h"
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/IntervalText.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/sheet/PastedSymbols.h"

#include <algorithm>
#include <utility>

void ExpressionBar::Enter(Phase phase) {
    const bool wasTold = !HiddenText().empty();
    m_phase = phase;
    if (wasTold && !IsWriting()) {
        m_frame.SetNote("", this);
        m_frame.SetMessageText(kIdleMessage); // which it may have become again meanwhile
    }
    if (!IsWriting()) return;
    m_typedFor = Frame().GetTopView();
    m_formula.clear();
}

// The window may still tell what it has made of the last expression while the user is at the next one.
bool ExpressionBar::IsTyping() const {
    return IsWriting() && m_typedFor == Frame().GetTopView() && (HasFocus(*SymbolBox()) || HasFocus(*IntervalBox()));
}

bool ExpressionBar::HasTypedSymbol() const { return m_typed.symbol && (!IsWriting() || m_typedFor == Frame().GetTopView()); }

void ExpressionBar::DropTyped() {
    if (IsWriting() || m_typed.symbol) {
        SymbolBox()->SetWindowText(m_strToolbarSymbol);
        IntervalBox()->SetWindowText(m_strToolbarInterval);
        RefreshWholeDay(m_strToolbarInterval);
        NameInRows();
    }
    if (IsWriting()) Enter(Phase::Resting);
    m_typed = {false, false};
}

// ---- Typing

// Without a letter that no symbol has, the rest would be another stock's.
static std::string TypedText(CComboBox& box) {
    if (box.GetDroppedState()) box.ShowDropDown(FALSE); // the list would take the Enter
    const std::string typed = box.GetWindowText();
    std::string text = WithPlainLetters(typed);
    if (Globals().m_bEnable_StripNonLowerAsciiInput && !HasForeignLetter(text)) GUtil::RemoveNonAscii(text);
    if (text != typed) box.SetWindowText(text);
    return text;
}

void ExpressionBar::TellTyped() const {
    if (const std::string note = HiddenText(); !note.empty()) m_frame.SetNote(note, this);
}

std::string ExpressionBar::HiddenText() const {
    if (!IsWriting() || (m_wndExpressionBar.GetStyle() & WS_VISIBLE)) return "";
    const std::string symbol = m_typed.symbol ? SymbolBox()->GetWindowText() : "";
    const std::string interval = m_typed.interval ? IntervalBox()->GetWindowText() : "";
    return "Typed: " + symbol + (symbol.empty() || interval.empty() ? "" : ",") + interval;
}

// A comma behind the symbol leads on to the interval.
void ExpressionBar::OnSymbolChanged() {
    Enter(Phase::Symbol);
    m_typed.symbol = true;
    const std::string text = TypedText(*SymbolBox());
    if (const size_t comma = FindTopLevelComma(text); comma != text.npos && comma + 1 < text.size()) { // pasted, with its interval
        SymbolBox()->SetWindowText(text.substr(0, comma));
        SymbolBox()->SetEditSel(int(comma), int(comma));
        Enter(Phase::BehindComma);
        IntervalBox()->SetWindowText(Trim(text.substr(comma + 1)));
        return OnIntervalChanged();
    }
    if (!text.ends_with(',')) return;
    if (Prefs().CommaOutsideBrackets() && FindTopLevelComma(text) != text.size() - 1) return;
    SymbolBox()->SetWindowText(text.substr(0, text.size() - 1));
    IntervalBox()->SetFocus();
    IntervalBox()->SetEditSel(0, -1);
    Enter(Phase::Comma);
    m_typed.interval = true;
}

// Backspace behind it takes it back, and the symbol goes on.
bool ExpressionBar::TakesCommaBack(const MSG& message) {
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    if (message.message != WM_KEYDOWN || message.wParam != VK_BACK || !target || !IntervalBox()->IsChild(target)) return false;
    if (m_phase != Phase::Comma && (m_phase != Phase::BehindComma || !IntervalBox()->GetWindowText().empty())) return false;
    Enter(Phase::Symbol);
    m_typed.interval = false;
    IntervalBox()->SetWindowText(m_strToolbarInterval);
    SymbolBox()->SetFocus();
    const int end = int(SymbolBox()->GetWindowText().size());
    SymbolBox()->SetEditSel(m_typed.symbol ? end : 0, end);
    return true;
}

// The first letter of a symbol replaces the selected interval. After an arrow key it stands beside it.
static std::string WithoutOldInterval(const std::string& text, const CComboBox& box) {
    int start = 0, caret = 0;
    box.GetEditSel(start, caret);
    if (caret < 1 || size_t(caret) > text.size() || text.size() < 2) return text;
    const std::string typed = text.substr(size_t(caret) - 1, 1), rest = text.substr(0, size_t(caret) - 1) + text.substr(size_t(caret));
    return IsIntervalText(rest) ? typed : text;
}

void ExpressionBar::WriteSymbol(const std::string& text) {
    SymbolBox()->SetWindowText(text);
    SymbolBox()->SetFocus();
    SymbolBox()->SetEditSel(int(text.size()), int(text.size()));
    OnSymbolChanged(); // a comma may stand behind it: T and W are stocks, too
}

void ExpressionBar::TakeIntervalAsSymbol(const std::string& text) {
    const bool takesSymbol = SymbolBox()->IsWindowEnabled();
    IntervalBox()->SetWindowText(takesSymbol ? m_strToolbarInterval : "");
    m_typed.interval = false;
    if (takesSymbol) WriteSymbol(text);
}

// What is no interval was meant as a symbol, unless a comma stands before it.
void ExpressionBar::OnIntervalChanged() {
    CComboBox &symbolBox = *SymbolBox(), &intervalBox = *IntervalBox();
    const bool begins = !IsWriting(), behindComma = m_phase >= Phase::Comma;
    if (begins) m_hasClickedInterval = m_phase == Phase::Clicked;
    Enter(behindComma ? Phase::BehindComma : Phase::Interval);
    const std::string typed = TypedText(intervalBox);
    m_typed.interval = !typed.empty();
    if (const size_t end = typed.find_first_of(", "); end != typed.npos && AllDigits(typed.substr(0, end))) {
        const std::string rest = Trim(typed.substr(end + 1));
        const bool hasComma = typed[end] == ',', isSlip = rest.empty() || StartsWithDigit(rest); // no symbol is a number
        if (!isSlip && hasComma && !behindComma && symbolBox.IsWindowEnabled()) {                // "5,IBM"
            intervalBox.SetWindowText(typed.substr(0, end));
            RefreshWholeDay(typed.substr(0, end));
            return WriteSymbol(rest);
        }
        if (isSlip || hasComma) return; // Enter knows whether it is an interval. Until then Backspace takes only the slip back
    }
    std::string text = typed;
    const bool hadBlanks = std::erase(text, ' ') > 0, mayBeFormula = !behindComma && !typed.starts_with(' '); // "1 / XYZ"
    if (hadBlanks && !mayBeFormula) {
        intervalBox.SetWindowText(text);
        intervalBox.SetEditSel(int(text.size()), int(text.size()));
    }
    if (text.starts_with(',') || (hadBlanks && text.empty())) {
        if (!text.empty()) Enter(Phase::Comma);
        intervalBox.SetWindowText(m_strToolbarInterval);
        intervalBox.SetEditSel(0, -1);
        return;
    }
    const size_t colon = std::min(text.find(':'), text.size());
    if (colon < text.size() && AllowsAllSessions(text.substr(0, colon)) && kAllSessions.starts_with(text.substr(colon))) {
        if (text.substr(colon) != kAllSessions) return; // its end is still to be typed
        text.resize(colon);
        intervalBox.SetWindowText(text);
        intervalBox.SetEditSel(int(colon), int(colon));
        RefreshWholeDay(text);
        WholeDayBox()->SetCheck(BST_CHECKED);
    }
    if (!begins && HasTimeUnit(text)) return; // Enter refuses it, unless it goes on as a symbol: "1M", "1MCD"
    if (!behindComma && !IsIntervalText(text)) {
        TakeIntervalAsSymbol(begins ? WithoutOldInterval(typed, intervalBox) : typed);
        text = intervalBox.GetWindowText();
    }
    RefreshWholeDay(text);
}

// Back from a menu or a dialog, the next symbol is still typed over the interval, and a half-typed interval goes on.
void ExpressionBar::OnIntervalFocused() {
    if (m_phase != Phase::Interval && m_phase != Phase::BehindComma) SelectInterval();
}

void ExpressionBar::SelectInterval() {
    if (m_phase == Phase::Symbol) Enter(Phase::Interval); // whoever goes on to the interval has written it
    IntervalBox()->SetEditSel(0, -1);
}

// Who doesn't find the symbol in the list types it.
void ExpressionBar::SelectSymbol() {
    m_hasChosen = false;
    if (m_phase != Phase::Symbol) SymbolBox()->SetEditSel(0, -1);
}

void ExpressionBar::OnSymbolChosen() {
    const std::string chosen = SymbolBox()->GetWindowText();
    Enter(Phase::Symbol);
    m_typed.symbol = true;
    m_hasChosen = true;
    Apply();
    if (CComboBox* box = SymbolBox()) box->SetWindowText(chosen); // views may have shown what they made of it
}

// What he types next means the same as behind a typed symbol. The arrows go through the list while it is closed.
void ExpressionBar::OnSymbolsClosed() {
    if (!m_hasChosen) return SelectSymbol();
    IntervalBox()->SetFocus();
    IntervalBox()->SetEditSel(0, -1);
    ReturnKeys();
}

void ExpressionBar::OnIntervalChosen() {
    RefreshWholeDay(IntervalBox()->GetWindowText());
    Enter(Phase::Interval);
    m_typed.interval = true;
    Apply();
}

void ExpressionBar::OnWholeDay() {
    if (IsWriting())
        m_typed.interval = true;
    else
        Enter(Phase::Interval); // with none typed: each window keeps its own
    OnGo();                     // the check box would swallow the next symbol
}

// A dialog that has the keys, perhaps only because he has moved it out of his way, comes between and ends nothing: half a symbol goes on,
// and behind a whole one D is an interval.
bool ExpressionBar::GoesOn(UINT character) {
    auto* box = dynamic_cast<CEdit*>(m_frame.GetFocusInside());
    const bool isAtRest = m_phase == Phase::Resting && BeginsSymbol(character) && IntervalBox()->IsChild(box);
    if (!isAtRest && !(IsWriting() && m_wndExpressionBar.IsChild(box))) return false;
    if (isAtRest) box->SetSel(0, -1);
    m_typedElsewhere = true;
    box->SetFocus();
    box->ReplaceSel(LetterOf(character));
    return true;
}

// Keys typed into a chart go to the expression bar.
void ExpressionBar::ForwardKey(UINT character, const CWnd* from) {
    if (!SymbolBox()) return;
    if (character == kCtrlV) return PasteSymbol();
    if (IsWriting() && m_typedFor != Frame().GetTopView()) DropTyped(); // a sheet shows no expression of its own in its place
    const CWnd* focus = CWnd::GetFocus();
    const bool isElsewhere = focus && !m_frame.IsChild(focus);
    const bool hasPulledList = from && PressedWindow() == from->GetTopLevelParent(); // by its title; a click on a row would choose that
    if (isElsewhere && (!from || (IsWriting() && hasPulledList)) && GoesOn(character)) return;
    const bool isComma = character == ',', atInterval = isComma || (IsDigit(character) && !SymbolBox()->GetWindowText().empty());
    if (!atInterval && (!BeginsSymbol(character) || !SymbolBox()->IsWindowEnabled())) return;
    CComboBox& box = atInterval ? *IntervalBox() : *SymbolBox();
    m_typedElsewhere = isElsewhere;
    m_returnTo = from ? from->m_hWnd : 0;
    box.SetFocus();
    Enter(isComma ? Phase::Comma : atInterval ? Phase::Interval : Phase::Symbol);
    (atInterval ? m_typed.interval : m_typed.symbol) = true;
    const std::string text = isComma ? m_strToolbarInterval : WithPlainLetters(LetterOf(character));
    box.SetWindowText(text);
    box.SetEditSel(isComma ? 0 : int(text.size()), int(text.size()));
    if (atInterval) RefreshWholeDay(text);
    TellTyped();
}

void ExpressionBar::TakeEntry(const TypedEntry& entry) {
    DropTyped();
    const bool hasComma = entry.text.starts_with(',');
    if (hasComma || StartsWithDigit(entry.text)) {
        Enter(hasComma ? Phase::Comma : Phase::Interval);
        IntervalBox()->SetWindowText(entry.text.substr(hasComma));
        OnIntervalChanged();
    } else
        WriteSymbol(entry.text);
    if (entry.isEntered) return OnGo();
    if (m_phase != Phase::Interval && m_phase != Phase::BehindComma) return;
    IntervalBox()->SetFocus();
    const int end = int(IntervalBox()->GetWindowText().size());
    IntervalBox()->SetEditSel(end, end);
}

void ExpressionBar::ReturnFormula() {
    const std::string formula = std::exchange(m_formula, "");
    if (formula.empty() || m_phase != Phase::Resting || m_typedFor != Frame().GetTopView()) return;
    SymbolBox()->SetWindowText(formula);
    Enter(Phase::Symbol);
    m_typed.symbol = true;
    SymbolBox()->SetFocus();
    SymbolBox()->SetEditSel(0, -1);
}

bool ExpressionBar::BeginsOnButton(const MSG& message) {
    const CWnd* box = WholeDayBox();
    if (message.message != WM_CHAR || !box || message.hwnd != box->m_hWnd || !BeginsSymbol(UINT(message.wParam))) return false;
    ForwardKey(UINT(message.wParam));
    return true;
}

// ---- Other keys, and clicks

bool ExpressionBar::TakesInput(const MSG& message) {
    constexpr UINT kPresses[] = {WM_KEYDOWN, WM_SYSKEYDOWN, WM_LBUTTONDOWN, WM_NCLBUTTONDOWN, WM_RBUTTONDOWN};
    if (std::ranges::find(kPresses, message.message) != std::end(kPresses)) m_frame.DropNote();
    if (message.message == WM_LBUTTONDOWN || message.message == WM_NCLBUTTONDOWN) NoteClick(CWnd::FromWindowHandle(message.hwnd));
    if (message.message == WM_LBUTTONUP) MarkClicked(CWnd::FromWindowHandle(message.hwnd));
    return OpensList(message) || TabsBehindSymbol(message) || AddsAlert(message) || CopiesInView(message) || BeginsOnButton(message)
           || TakesCommaBack(message);
}

// While the list is closed, the arrows would load one entry after the other, and not those beside the one that he sees.
bool ExpressionBar::OpensList(const MSG& message) {
    constexpr UINT kArrows[] = {VK_UP, VK_DOWN, VK_PRIOR, VK_NEXT};
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    const bool atSymbol = target && SymbolBox()->IsChild(target), isHis = IsWriting() || m_phase == Phase::Clicked;
    if (message.message != WM_KEYDOWN || !target || !(atSymbol || (isHis && IntervalBox()->IsChild(target)))) return false;
    CComboBox& box = atSymbol ? *SymbolBox() : *IntervalBox();
    if (box.GetDroppedState()) {
        const int marked = box.GetCurSel();
        const bool takesMarked = marked >= 0 && (message.wParam == VK_TAB || (message.wParam == 'A' && IsKeyPressed(VK_CONTROL)));
        const std::string text = takesMarked ? box.GetLBText(marked) : "";
        if (takesMarked || (message.wParam == VK_RETURN && marked < 0)) box.ShowDropDown(FALSE); // else he means what he has typed
        if (!takesMarked) return false;
        box.SetWindowText(text);
        Enter(atSymbol ? Phase::Symbol : Phase::Interval);
        (atSymbol ? m_typed.symbol : m_typed.interval) = true;
        if (!atSymbol && message.wParam == VK_TAB && text != m_strToolbarInterval)
            OnIntervalChosen(); // it would look as if it were in force
        return false;
    }
    if (std::ranges::find(kArrows, message.wParam) == std::end(kArrows)) return false;
    box.ShowDropDown(TRUE);
    if (atSymbol && box.GetCurSel() < 0) MarkSymbol(box);
    return true;
}

// The entries have their exchange before them, which he doesn't type.
void ExpressionBar::MarkSymbol(CComboBox& box) {
    const std::string typed = box.GetWindowText();
    int first = 0, start = 0, end = 0;
    while (first < box.GetCount() && !Upper(GetSymbolWithoutPrefix(box.GetLBText(first))).starts_with(Upper(typed))) ++first;
    if (first == box.GetCount()) return;
    box.GetEditSel(start, end);
    box.SetCurSel(first);
    box.SetWindowText(typed);
    box.SetEditSel(start, end);
}

// Behind a typed symbol an alert is meant for that one, also without Enter. A formula has none, so there the key marks the text.
bool ExpressionBar::AddsAlert(const MSG& message) {
    const bool isCtrlA = message.message == WM_KEYDOWN && message.wParam == 'A' && IsKeyPressed(VK_CONTROL) && !IsKeyPressed(VK_SHIFT);
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    if (isCtrlA && m_phase == Phase::Clicked && target && m_wndExpressionBar.IsChild(target))
        return (HasFocus(*SymbolBox()) ? SymbolBox() : IntervalBox())->SetEditSel(0, -1), true;
    if (!isCtrlA || !IsTyping() || IsFormula(SymbolBox()->GetWindowText().c_str())) return false;
    if (!IntervalRefusal(IntervalText()).empty()) IntervalBox()->SetWindowText(m_strToolbarInterval); // an alert has none
    OnGo();
    if (!m_typed.symbol) m_frame.SendMessage(WM_COMMAND, ID_ADD_ALERT); // else it was refused
    return true;
}

// The keys stay in the interval box for the next symbol, while some still mean the window, unless he has clicked into the bar since.
bool ExpressionBar::IsAtRest(const MSG& message) const {
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    const CComboBox* box = IntervalBox();
    return box && target && box->IsChild(target) && !box->GetDroppedState() && m_phase != Phase::Clicked && !IsTyping()
           && Frame().GetTopView();
}

// Several symbols, as a sheet would take them. "IBM,D" is one with its interval.
static bool IsCopiedList(const CView* top) {
    const std::string text = Trim(GetCopiedText());
    if (text.find('\n') != text.npos) return true;
    const auto* window = dynamic_cast<const CQView*>(top);
    const std::string interval = IntervalPart(text);
    return window && window->GetKind() == kQuoteWindow && (interval.empty() || !IsIntervalText(interval))
           && ReadPastedSymbols(std::vector{text}).lines.size() > 1;
}

// A single symbol is pasted for the bar, a list for the sheet.
bool ExpressionBar::CopiesInView(const MSG& message) {
    const bool copies = message.wParam == 'C';
    if (message.message != WM_KEYDOWN || !(copies || message.wParam == 'V') || !IsKeyPressed(VK_CONTROL) || !IsAtRest(message))
        return false;
    CView* top = Frame().GetTopView();
    if (!copies && !IsCopiedList(top)) return false;
    top->SetFocus();
    if (copies)
        m_frame.SendMessage(WM_COMMAND, ID_COPY_PICTURE);
    else if (top == CWnd::GetFocus()) // else it is minimised
        top->SendMessage(WM_CHAR, kCtrlV, 1);
    return true;
}

// Into a window that takes no lists. A copied symbol counts as entered, and anything else is shown in its box first.
void ExpressionBar::PasteSymbol() {
    const std::string text = Trim(GetCopiedText());
    if (!text.empty() && !IsCopiedList(Frame().GetTopView()) && SymbolBox()->IsWindowEnabled()) TakeEntry({text, LooksLikeSymbol(text)});
}

bool ExpressionBar::LeavesToView(const MSG& message) {
    constexpr UINT kF2 = VK_F1 + 1, kF8 = VK_F1 + 7, kF9 = VK_F1 + 8;
    constexpr UINT kKeys[] = {VK_UP,  VK_DOWN,   VK_LEFT,   VK_RIGHT, VK_PRIOR, VK_NEXT, VK_HOME,
                              VK_END, VK_INSERT, VK_DELETE, VK_SPACE, kF2,      kF8,     kF9};
    const bool copies = message.wParam == VK_INSERT && (IsKeyPressed(VK_SHIFT) || IsKeyPressed(VK_CONTROL)); // or pastes
    const bool leaves = std::ranges::find(kKeys, message.wParam) != std::end(kKeys) && !copies && IsAtRest(message);
    if (leaves && m_phase == Phase::Resting) Enter(Phase::InWindow);
    return leaves;
}

void ExpressionBar::OnEnter() {
    if (Frame().GetTopView() && m_phase == Phase::InWindow) {
        m_frame.SendMessage(WM_KEYDOWN, VK_RETURN, 1);
        return;
    }
    if (m_phase == Phase::Resting) { // once more the same, and not the interval of whatever chart was shown last
        if (m_applied && !m_applied->symbol && !m_applied->interval) return OnWholeDay();
        m_typed = m_applied.value_or(ExprLink::Wanted{false, false});
    }
    OnGo();
}

std::string ExpressionBar::TypedWhereKeysRest() const {
    return m_phase == Phase::Interval && !m_typed.symbol && !m_hasClickedInterval ? IntervalText() : "";
}

// Tab leads from a symbol to its interval, also from one that begins like an interval or is one: D and T are stocks.
bool ExpressionBar::TabsBehindSymbol(const MSG& message) {
    if (message.message != WM_KEYDOWN || message.wParam != VK_TAB || IsKeyPressed(VK_SHIFT) || !HasFocus(*IntervalBox())) return false;
    const std::string typed = TypedWhereKeysRest();
    if (typed.empty() || StartsWithDigit(typed) || !SymbolBox()->IsWindowEnabled()) return false;
    TakeIntervalAsSymbol(typed);
    IntervalBox()->SetFocus();
    return true;
}

void ExpressionBar::OnGo() {
    const std::string interval = TypedWhereKeysRest();
    const std::vector<CView*> views = GetAllViews();
    const bool isUseless = !views.empty() && !TakenBy(views).interval; // then T is the stock
    const bool isSymbol = IsRatherSymbol(interval) || (isUseless && interval.size() == 1 && IsLetter(interval[0]));
    if (isSymbol && SymbolBox()->IsWindowEnabled()) TakeIntervalAsSymbol(interval);
    if (CComboBox* box = IntervalBox()) box->SetFocus();
    Apply();
    if (!m_typed.symbol) ReturnKeys(); // else it was refused
}

bool ExpressionBar::ReturnKeys() {
    CWnd* list = CWnd::FromWindowHandle(std::exchange(m_returnTo, 0));
    if (!list) return false;
    list->SetFocus();
    if (IsKeyPressed(VK_RETURN)) list->SendMessage(WM_SYMBOL_ENTERED);
    return true;
}

// Escape also gives the keys to the window, as a click on it does.
void ExpressionBar::OnGiveUp() {
    const bool hadTyped = IsWriting() || m_typed.symbol;
    DropTyped();
    CView* view = Frame().GetTopView();
    if (ReturnKeys() || !view) return;
    view->SetFocus();
    if (Frame().IsTopView(view)) view->OnActivateView(TRUE, view, view);
    if (hadTyped)
        m_frame.PutToolAway(); // the letters may have been meant for a note
    else
        view->SendMessage(WM_KEYDOWN, VK_ESCAPE, 1); // he may have begun a line
}

void ExpressionBar::NoteClick(const CWnd* target) {
    m_returnTo = 0;
    m_formula.clear();
    if (!target || !m_wndExpressionBar.IsChild(target)) {
        if (m_phase == Phase::Clicked) Enter(Phase::Resting);
        CView* top = Frame().GetTopView();
        const CWnd* frame = top ? top->GetParentFrame() : nullptr;
        if (frame && target && (target == frame || frame->IsChild(target)) && std::exchange(m_hasReturned, false))
            top->OnActivateView(TRUE, top, top);
        return;
    }
    if (!IsWriting()) Enter(Phase::Clicked);
}

// Whoever clicks an interval or a symbol means to type another one, and whoever pulls over a part of it another part. Only in a formula he
// may look for a place.
void ExpressionBar::MarkClicked(const CWnd* target) {
    const bool atInterval = target && IntervalBox()->IsChild(target);
    if (!atInterval && (!target || !SymbolBox()->IsChild(target) || IsFormula(SymbolBox()->GetWindowText().c_str()))) return;
    PostFunction([this, atInterval, frame = m_frame.m_hWnd] { // after the click's own work
        if (!IsWindow(frame)) return;
        CComboBox& box = atInterval ? *IntervalBox() : *SymbolBox();
        int from = 0, to = 0;
        box.GetEditSel(from, to);
        atInterval ? SelectInterval() : SelectSymbol();
        if (from < to) box.SetEditSel(from, to);
    });
}

// Whoever leaves half-typed text for a window has given it up. A dialog, or the other box, only comes between.
void ExpressionBar::OnFocusLeft() {
    if (!IsWriting()) return;
    PostFunction([this, frame = m_frame.m_hWnd] {
        const CWnd* focus = IsWindow(frame) ? CWnd::GetFocus() : nullptr;
        if (focus && m_frame.MDIClient()->IsChild(focus)) DropTyped();
    });
}
