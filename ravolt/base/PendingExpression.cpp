#include "ravolt/base/PendingExpression.h"

#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/style/Colors.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/QView.h"

#include <algorithm>
#include <utility>

// A service that works answers in a moment; one that is away is asked less often.
static UINT DelayAfter(uint64_t waitedMs) {
    constexpr UINT kQuickMs = 50, kSlowMs = 1000;
    const CGlobals& globals = Globals();
    if (waitedMs > uint64_t(std::max(globals.m_nChartRequestSymbolAgainCount, 0)) * kSlowMs) return kSlowMs;
    return globals.m_bUseTimerMessageForNewSymbolTryAgain ? kQuickMs : UINT(std::max(globals.m_nChartRequestSymbolSleepMsec, 1));
}

bool PendingExpression::Refused(const std::string& expression) {
    if (IsWaiting() && expression != m_text) m_overtaken = m_text;
    if (!IsWaiting() || expression != m_text) m_sinceTick = TickCount64();
    m_text = expression;
    StopTimer();
    if (!pArkwellClient->WasRefusedForNow()) {
        m_refusal = RefusalText(expression, Trim(SymbolPart(expression)));
        return false;
    }
    m_refusal = GetRefusalReason(); // of a symbol that this server doesn't know, but another one did
    m_timer = SetThreadTimer(DelayAfter(TickCount64() - m_sinceTick), [askAgain = m_askAgain] {
        const auto ask = askAgain; // asking ends this timer, and may end the owner
        ask();
    });
    return true;
}

void PendingExpression::Refuse(const std::string& expression, const std::string& reason) {
    StopTimer();
    m_text = expression;
    m_refusal = reason;
}

void PendingExpression::Forget() {
    m_text.clear();
    m_overtaken.clear();
    StopTimer();
}

std::string PendingExpression::TakeOvertaken() { return std::exchange(m_overtaken, {}); }

void PendingExpression::StopTimer() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
}

void TakeBackRefused(const CQView& window, const std::string& reason, const std::function<void()>& showOwn) {
    constexpr ChildWindowKind kRows[] = {kQuoteWindow, kHotListWindow, kOptionMontageWindow};
    auto* top = dynamic_cast<CQView*>(Frame().GetTopView());
    if (!top || !window.Link().FollowsAny()) return;
    const bool hasRows = std::ranges::find(kRows, top->GetKind()) != std::end(kRows);
    if (top == &window) return showOwn();
    if (hasRows ? top->Link().FollowsAny() : top->Link().Wants(false, false, true).symbol) return; // it has been asked, too
    hasRows ? showOwn() : top->OnActivateView(TRUE, top, top);
    Frame().KeepRefusal(reason); // the bar has gone on to another symbol, for which the next alert isn't meant
}

bool NamesItsSymbol(const CQView& window, const std::string& before, const std::string& symbol) {
    return Frame().IsTopView(&window) && (before != symbol || window.Link().Wants(false, false, true).symbol);
}

std::string RefusalText(const std::string& expression, const std::string& name) {
    if (std::ranges::count(expression, '(') != std::ranges::count(expression, ')')) return "A round bracket is missing.";
    const std::string symbol = Trim(SymbolPart(expression));
    const bool asksForTrades = IsTickExpression(expression) || FindTopLevelComma(expression) == std::string::npos;
    const bool formula = IsFormula(symbol.c_str());
    if (asksForTrades && formula) return symbol + " is a formula: it has bars, but no trades.";
    if (const std::string reason = GetRefusalReason(); formula && !reason.empty()) return reason;
    constexpr char kSigns[] = "+-*/", kNeedsBlanks[] = "A formula needs blanks around its signs, such as (IBM + KO) / 2.";
    if (const size_t bracket = symbol.find('('); !formula && bracket != symbol.npos) {
        const std::string study = symbol.substr(0, bracket);
        if ((study.empty() ? symbol : study).find_first_of(kSigns) != symbol.npos) return kNeedsBlanks;
        if (!study.empty()) return Format("There is no study %s.", study);
    }
    const size_t sign = symbol.find_first_of(kSigns, 1);
    const bool mayBeFormula = !formula && sign != symbol.npos && sign + 1 < symbol.size(); // symbols may contain them, too
    return name + " not found." + (mayBeFormula ? std::string(" ") + kNeedsBlanks : "");
}

std::string PendingExpression::Notice() const {
    if (m_text.empty()) return "";
    if (!IsWaiting()) return m_refusal;
    const std::string symbol = Trim(SymbolPart(m_text));
    if (!Frame().IsReady()) return Format("Waiting for the data service to look up %s ...", symbol);
    return m_refusal.empty() ? Format("Looking up %s ...", symbol) : m_refusal;
}

void DrawNotice(CDC& dc, const CRect& area, const std::string& text) {
    constexpr int kTopMargin = 12;
    if (text.empty()) return;
    const UiColors& colors = Colors();
    const CSize size = dc.GetTextExtent(text);
    const int width = std::min<int>(size.cx + 2 * look::kCardPaddingX, area.Width());
    const CRect card({area.CenterPoint().x - width / 2, area.top + kTopMargin}, CSize{width, size.cy + look::kCardPaddingY});
    const int saved = dc.SaveDC();
    CPen border(PS_SOLID, 1, ToColorRef(colors.controlBorder));
    CBrush ground(ToColorRef(colors.card));
    dc.SelectObject(&border);
    dc.SelectObject(&ground);
    dc.RoundRect(card, {2 * look::kCardRadius, 2 * look::kCardRadius});
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(ToColorRef(colors.text));
    dc.DrawText(text, card, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    dc.RestoreDC(saved);
}
