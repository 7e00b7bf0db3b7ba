// What is typed into the expression bar, and what is chosen there: which box a letter belongs to, and where the keys go next.
#include "ECommon/GUtil.h"
#include "ECommon/Globals.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "ravolt/base/BeginsSymbol.h"
#include "ravolt/base/IntervalText.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"

// Without a letter that no symbol has, the rest would be another stock's.
static std::string CleanText(CComboBox& box) {
    const std::string typed = box.GetWindowText();
    std::string text = WithPlainLetters(typed);
    if (Globals().m_bEnable_StripNonLowerAsciiInput && !HasForeignLetter(text)) GUtil::RemoveNonAscii(text);
    if (text != typed) box.SetWindowText(text);
    return text;
}

// A comma behind the symbol leads on to the interval.
void ExpressionBar::OnSymbolChanged() {
    m_typedFor = Frame().GetTopView();
    m_symbolBegun = m_isSymbolNew = true;
    if (SymbolBox()->GetDroppedState()) SymbolBox()->ShowDropDown(FALSE); // it would take the Enter
    m_intervalFromComma = false;
    const std::string text = CleanText(*SymbolBox());
    if (const size_t comma = FindTopLevelComma(text); comma != text.npos && comma + 1 < text.size()) { // pasted, with its interval
        SymbolBox()->SetWindowText(text.substr(0, comma));
        SymbolBox()->SetEditSel(int(comma), int(comma));
        m_intervalFromComma = true;
        IntervalBox()->SetWindowText(Trim(text.substr(comma + 1)));
        return OnIntervalChanged();
    }
    if (!text.ends_with(',')) return;
    if (Prefs().CommaOutsideBrackets() && FindTopLevelComma(text) != text.size() - 1) return;
    m_intervalFromComma = true;
    SymbolBox()->SetWindowText(text.substr(0, text.size() - 1));
    IntervalBox()->SetFocus();
    IntervalBox()->SetEditSel(0, -1);
    m_isCommaLast = true;
}

// Backspace behind it takes it back, and the symbol goes on.
bool ExpressionBar::TakesCommaBack(const MSG& message) {
    const CWnd* target = CWnd::FromWindowHandle(message.hwnd);
    if (message.message != WM_KEYDOWN || message.wParam != VK_BACK || !target || !IntervalBox()->IsChild(target)) return false;
    if (!m_intervalFromComma) return std::exchange(m_isCommaLast, false); // that of "30," was dropped already
    if (!m_isCommaLast && !IntervalBox()->GetWindowText().empty()) return false;
    m_intervalFromComma = m_isCommaLast = false;
    IntervalBox()->SetWindowText(m_strToolbarInterval);
    SymbolBox()->SetFocus();
    const int end = int(SymbolBox()->GetWindowText().size());
    SymbolBox()->SetEditSel(m_isSymbolNew ? end : 0, end);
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

// What is no interval was meant as a symbol, unless a comma stands before it.
void ExpressionBar::OnIntervalChanged() {
    CComboBox &symbolBox = *SymbolBox(), &intervalBox = *IntervalBox();
    const bool begins = !m_typedFor;
    m_typedFor = Frame().GetTopView();
    std::string typed = CleanText(intervalBox);
    m_isCommaLast = false;
    if (typed.ends_with(',') && AllDigits(typed.substr(0, typed.size() - 1))) { // a slip: no symbol is a number
        typed.pop_back();
        m_isCommaLast = true;
        intervalBox.SetWindowText(typed);
        intervalBox.SetEditSel(int(typed.size()), int(typed.size()));
    }
    std::string text = typed;
    const bool hadBlanks = std::erase(text, ' ') > 0, mayBeFormula = !m_intervalFromComma && !typed.starts_with(' '); // "1 / XYZ"
    if (hadBlanks && !mayBeFormula) {
        intervalBox.SetWindowText(text);
        intervalBox.SetEditSel(int(text.size()), int(text.size()));
    }
    if (text.starts_with(',') || (hadBlanks && text.empty())) {
        m_isCommaLast = !text.empty();
        m_intervalFromComma |= m_isCommaLast;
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
    if (!m_intervalFromComma && !IsIntervalText(text)) {
        text = typed;
        if (begins) text = WithoutOldInterval(text, intervalBox);
        const bool takesSymbol = symbolBox.IsWindowEnabled();
        intervalBox.SetWindowText(takesSymbol ? m_strToolbarInterval : "");
        if (takesSymbol) {
            m_symbolBegun = m_isSymbolNew = true;
            symbolBox.SetWindowText(text);
            symbolBox.SetFocus();
            symbolBox.SetEditSel(int(text.size()), int(text.size()));
            if (text.ends_with(',')) return OnSymbolChanged(); // T and W are stocks, too
        }
        text = intervalBox.GetWindowText();
    }
    RefreshWholeDay(text);
}

// Back from a menu or a dialog, the next symbol is still typed over the interval.
void ExpressionBar::SelectInterval() {
    m_symbolBegun = false; // whoever goes on to the interval has written it
    IntervalBox()->SetEditSel(0, -1);
}

// Who doesn't find the symbol in the list types it.
void ExpressionBar::SelectSymbol() {
    if (!m_typedFor || !m_symbolBegun) SymbolBox()->SetEditSel(0, -1);
}

void ExpressionBar::OnSymbolChosen() {
    const std::string chosen = SymbolBox()->GetWindowText();
    m_typedFor = Frame().GetTopView();
    m_isSymbolNew = true;
    Apply();
    if (CComboBox* box = SymbolBox(); box && !m_refused) box->SetWindowText(chosen); // views may have shown what they made of it
}

void ExpressionBar::OnIntervalChosen() {
    RefreshWholeDay(IntervalBox()->GetWindowText());
    m_typedFor = Frame().GetTopView();
    Apply();
}

// Keys typed into a chart go to the expression bar.
void ExpressionBar::ForwardKey(UINT character) {
    CComboBox* box = SymbolBox();
    if (!box) return;
    if (m_typedFor && m_typedFor != Frame().GetTopView()) DropTyped(); // a sheet shows no expression of its own in its place
    if (character == ',' || (IsDigit(character) && !box->GetWindowText().empty()))
        box = IntervalBox();
    else if (!BeginsSymbol(character) || !box->IsWindowEnabled())
        return;
    m_typedFor = Frame().GetTopView();
    m_symbolBegun = box == SymbolBox();
    m_isSymbolNew |= m_symbolBegun;
    m_intervalFromComma = character == ',';
    box->SetFocus();
    m_isCommaLast = character == ',';
    const std::string text = m_isCommaLast ? m_strToolbarInterval : WithPlainLetters(LetterOf(character));
    box->SetWindowText(text);
    box->SetEditSel(m_isCommaLast ? 0 : int(text.size()), int(text.size()));
    if (box == IntervalBox()) RefreshWholeDay(box->GetWindowText());
}

void ExpressionBar::EnableSymbol(bool enable) {
    if (CComboBox* box = SymbolBox()) box->EnableWindow(enable);
}
