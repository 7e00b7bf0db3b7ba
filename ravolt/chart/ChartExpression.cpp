#include "ravolt/chart/ChartExpression.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/Formula.h"
#include "client/include/MapSymbol.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/BarTime.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <array>
#include <utility>

constexpr UINT kTimerAnswer = 9;
constexpr int kAnswerDelay = 1000; // ms

ChartExpression::ChartExpression(EChartView& view) : m_view(view), m_answerTimer(view, kTimerAnswer, [this] { CheckAnswer(); }) {
    m_tickFilter.m_options = BidAskSalesFilteringOptions::OfNewWindow();
}

ChartExpression::~ChartExpression() = default;

bool ChartExpression::SetExpression(const std::string& text, bool forced, bool linkOnly) {
    const bool active = Frame().IsTopView(&m_view) && Frame().IsAppActive();
    if (CDataPane* price = m_view.GetPricePane()) price->RenewReference();
    return TakeParts(m_view.m_link.Wants(forced, linkOnly, active), text, active && !forced);
}

bool ChartExpression::TakeParts(ExprLink::Wanted wanted, const std::string& text, bool tellUnknown) {
    if (!wanted.symbol && !wanted.interval) return false;
    const bool takesSymbol = wanted.symbol && !SymbolPart(text).empty(), isOther = takesSymbol && m_quote.LeaveForLinked();
    std::string next;
    const bool changed = TakeExprParts(wanted, next, text, Asked()) || isOther;
    if (!takesSymbol && m_quote.HasEnded()) {
        if (changed) {
            Frame().MarkWorkspaceDirty();
            End(next);
        }
        return false;
    }
    if (!changed && (m_pending.Text().empty() || m_pending.IsWaiting())) return false; // an unknown symbol may be asked for again
    return ChangeExprByUser(next, tellUnknown);
}

bool ChartExpression::ChangeExprByUser(const std::string& text, bool tellUnknown) {
    m_view.m_mouse.ForgetMove();
    m_view.m_selection = {}; // the new set numbers its records anew
    Frame().MarkWorkspaceDirty();
    return ChangeExpr(text, tellUnknown);
}

void ChartExpression::OnFilter() {
    if (m_tickFilter.DoModal() == IDOK && !Kept().empty()) ChangeExprByUser(Kept(), false);
}

static std::unique_ptr<MapSymbol_FindTagOrChain> FindSymbolMap(const std::string& expression) {
    if (Globals().m_LogonSettings.UseZentrik) return nullptr;
    auto map = std::make_unique<MapSymbol_FindTagOrChain>();
    return map->Set(expression.c_str(), Prefs().SymbolMapping()) ? std::move(map) : nullptr;
}

bool ChartExpression::ChangeExpr(const std::string& given, bool tellUnknown) {
    const std::string text = WithTickNumber(given);
    std::string expr = text;
    const bool ticks = IsTickExpression(text);
    if (ticks) { // what follows the interval is the filter's
        const size_t end = FindTopLevelComma(text) + 2;
        const bool allSessions = HasAllSessionTicks() && text.compare(end, kAllSessions.size(), kAllSessions) == 0;
        expr.resize(end + (allSessions ? kAllSessions.size() : 0));
        m_tickFilter.AppendRequestParameters(expr);
    }
    std::unique_ptr<MapSymbol_FindTagOrChain> map = FindSymbolMap(expr);
    if (map) expr = ticks ? map->getFullOutFront() : map->getOutChain();
    m_quote.Open(Upper(Trim(SymbolPart(text))));

    TRecSetCurve* curve = m_view.GetCurve();
    if (curve && !curve->ChangeExpr(expr)) {
        OnRefused(text, tellUnknown);
        return false;
    }
    m_pSymbolMap = std::move(map); // not earlier: a chart that stays with its symbol needs that one's names
    m_pending.Forget();
    m_strWhyEmpty.clear();
    AwaitAnswer();
    ShowNotice();
    NoteSessions(text);

    // From now on the symbol is written as the service writes it, so that drawings and scales are found again.
    if (std::string shown; curve && curve->GetExpr(shown, true)) {
        expr = shown;
        if (NamesItsSymbol(m_view, SymbolPart(m_strExpr), SymbolPart(expr)))
            Frame().ShowExpressionInToolbar(SymbolPart(expr), {.tickWord = ticks});
        if (ticks) m_tickFilter.AppendRequestParameters(expr);
    }
    m_strExpr = expr;
    m_view.OnExpressionChanged(expr, Trim(SymbolPart(m_pSymbolMap ? text : expr)), ticks);
    return true;
}

void ChartExpression::NoteSessions(const std::string& text) {
    if (const size_t comma = FindTopLevelComma(text); comma != std::string::npos && AllowsAllSessions(text.substr(comma + 1)))
        m_allSessions = text.find(kAllSessions, comma) != std::string::npos;
}

// ---- Options that are over

void ChartExpression::Restore(const std::string& text, int32_t lastDay) {
    if (!LastDay(lastDay).IsOver()) ChangeExpr(text, false);
    if (!m_quote.KeepLastDay(lastDay)) End(text);
}

void ChartExpression::End(const std::string& text) {
    constexpr char kNothing[] = ",";
    m_quote.Close();
    m_answerTimer.Stop();
    m_pSymbolMap.reset();
    m_pending.Refuse(text, ExpressionQuote::EndNotice(text));
    NoteSessions(text);
    if (ESnapshot* bar = m_view.GetSnapshotBar()) bar->SetSymbol(""); // the name means the next one
    if (TRecSetCurve* curve = m_view.GetCurve()) {
        curve->SetRecordSet(nullptr, false);
        for (auto& pane : m_view.m_arrPanes) pane->ChangeExpr(kNothing, 0, true);
        m_view.RecordsReset(*curve);
    }
    ShowNotice();
    UpdateCaption(); // behind a new interval the notice is the same
}

// ---- Symbols that are not known yet

// A chart that shows something stays with it when the new symbol is unknown. An empty one keeps the text, so that saving loses nothing.
void ChartExpression::OnRefused(const std::string& text, bool tellUnknown) {
    m_bTellUnknown = tellUnknown;
    const bool unknown = !m_pending.Refused(text);
    const std::string symbol = Trim(SymbolPart(text));
    const std::string typed = IsTickExpression(text) ? symbol + ",T" : text.substr(0, text.find(kAllSessions));
    const std::string refusal = unknown ? RefusalText(text, tellUnknown ? typed : symbol) : ""; // the interval may be this chart's own
    if (unknown && tellUnknown) Frame().TellRefusal(refusal);
    if (unknown && m_view.GetMainRecordSet()) {
        const std::string before = m_pending.TakeOvertaken();
        m_pending.Forget();
        if (before.empty())
            m_quote.Open(Upper(Trim(SymbolPart(m_strExpr))));
        else
            ChangeExpr(before, false);
        if (!tellUnknown) Frame().SetNote(refusal);
        TakeBackRefused(m_view, refusal, [this] { ShowInToolbar(); });
    }
    ShowNotice();
}

void ChartExpression::Retry() {
    if (!m_pending.IsWaiting() || !ChangeExpr(std::string(m_pending.Text()), m_bTellUnknown)) return;
    if (m_view.m_link.FollowsAny() && Frame().IsTopView(&m_view)) ShowInToolbar();
}

// ---- Expressions without prices

void ChartExpression::AwaitAnswer() {
    m_answerTimer.Stop(); // a quick answer brings no notice
    m_answerTimer.Start(kAnswerDelay);
}

void ChartExpression::OnPrices() {
    if (!m_strWhyEmpty.empty() && m_view.HasPrices()) CheckAnswer();
}

// An empty answer brings no notice from the record set, so the chart looks until the request has ended.
void ChartExpression::CheckAnswer() {
    bool empty = !m_view.HasPrices();
    const bool waiting = empty && (m_view.GetCurve()->IsRequestPending() || !Frame().IsReady());
    if (!waiting) m_answerTimer.Stop();
    if (empty && !waiting && IsFormula(Shown().c_str())) empty = !m_view.m_scroll.FollowNewestPrices();
    m_strWhyEmpty = waiting ? "Requesting data ..." : empty ? NoPricesNotice() : "";
    ShowNotice();
}

std::string ChartExpression::NoPricesNotice() const {
    const std::string symbol = SymbolPart(Shown());
    const TRecordSet* set = m_view.GetMainRecordSet();
    if (const auto loaded = set ? LoadedRecords(*set) : std::nullopt; loaded && m_view.MiddleIndex() < loaded->first)
        return Format("%s has no prices before %s.", symbol, ShownTimeOf(*set, loaded->first).Format(true, false));
    if (m_view.m_pHScale->GetBarOffset() < 0) return ""; // a stretch without trades
    const bool formula = std::ranges::any_of(std::array{" + ", " - ", " * ", " / "},
                                             [&](const char* sign) { return symbol.find(sign) != std::string::npos; });
    if (formula) return "No prices: the symbols of this formula have no bars of the same hours. Try 30 minutes, or days.";
    return m_view.m_bTickChart ? m_tickFilter.m_options.NoTicksNotice(symbol) : Format("No recent prices of %s.", symbol);
}

void ChartExpression::ShowNotice() {
    const std::string notice = m_pending.Text().empty() ? m_strWhyEmpty : m_pending.Notice();
    if (std::exchange(m_strNotice, notice) == notice) return;
    if (!m_view.GetMainRecordSet()) UpdateCaption();
    if (m_view.m_hWnd) m_view.SafeInvalidate(FALSE);
}

// ---- Texts

// The bar keeps "All Sessions" of a chart that shows days until he goes back to minutes.
std::string ChartExpression::Interval() const {
    const std::string expression = Kept();
    if (FindTopLevelComma(expression) == std::string::npos) return "";
    const std::string interval = IntervalWithSessions(expression);
    return m_allSessions && !interval.ends_with(kAllSessions) ? interval + std::string(kAllSessions) : interval;
}

void ChartExpression::ShowInToolbar() const {
    const std::string expression = Kept();
    if (expression.empty()) return;
    const std::string interval = FindTopLevelComma(expression) == std::string::npos ? "" : "," + Interval();
    Frame().ShowExpressionInToolbar(SymbolPart(expression) + interval, {.tickWord = true, .lastDay = StoredLastDay()});
}

std::string ChartExpression::Asked() const {
    std::string expression = m_pending.Text();
    if (expression.empty()) m_view.GetCurveExpr(0, expression);
    return expression;
}

std::string ChartExpression::Shown() const {
    std::string expression;
    if (m_pSymbolMap)
        expression = m_pSymbolMap->GetName(3);
    else
        m_view.GetCurveExpr(0, expression);
    return expression;
}

std::string ChartExpression::Symbol(bool mapped) const {
    std::string symbol;
    const TRecSetCurve* curve = m_view.GetCurve();
    if (!curve || !curve->GetExpr(symbol, false)) return "";
    return mapped && m_pSymbolMap ? m_pSymbolMap->getOutFront() : symbol;
}

std::string ChartExpression::Kept() const { return m_pending.Text().empty() ? Shown() : m_pending.Text(); }

void ChartExpression::UpdateCaption() {
    EDocument* document = m_view.GetDocument();
    const TRecordSet* set = m_view.GetMainRecordSet();
    if (!document) return;
    if (!set && !m_pending.Text().empty()) return document->SetTitle("(" + m_pending.Text() + ")");

    std::string title, expression, interval, longInterval;
    const TRecSetCurve* curve = m_view.GetCurve();
    if (set) {
        char buffer[260] = "";
        const CTRecordSetLocker lock(set);
        curve->GetExpr(expression, false);
        if (set->GetTitle(buffer, sizeof buffer)) title = buffer;
        if (set->GetIntervalString(buffer, sizeof buffer, false)) interval = buffer;
        if (set->GetIntervalString(buffer, sizeof buffer, true)) longInterval = buffer;
    }
    if (m_pSymbolMap) {
        const ESnapshot* bar = m_view.GetSnapshotBar();
        if (const std::string name = m_pSymbolMap->GetName(4); name != "-")
            title = name;
        else if (bar && bar->Quote().GetSet())
            title = bar->Quote().GetTitle();
        expression = m_pSymbolMap->GetName(2);
    }
    const auto cut = [](std::string& text, size_t at) {
        if (at != std::string::npos) text.resize(at && text[at - 1] == ' ' ? at - 1 : at);
    };
    if (m_view.m_bTickChart) { // the title carries the filter
        if (const size_t comma = FindTopLevelComma(title); comma != std::string::npos) {
            longInterval = title.substr(comma);
            cut(title, comma);
        }
        cut(longInterval, longInterval.find('{'));
    }
    std::string caption = Frame().FormatChildWindowTitle(title, expression, longInterval, interval);
    if (Globals().m_bEnable_ShowRequestingDataOnChartTitleBar && curve && curve->IsRequestPending()) caption += " (REQUESTING DATA)";
    if (caption != document->GetTitle()) document->SetTitle(caption);
}

void ChartExpression::ShortenPriceText(std::string& text) const {
    if (!Globals().m_bEnableSetEquityDisplayPrecisionToTwo || !IsShareSymbol(m_quote.Symbol())) return;
    const size_t point = text.find('.');
    if (point == std::string::npos || text.size() <= point + 3) return;
    if (isalpha(uint8_t(text[point + 3])))
        text.resize(point + 4);
    else
        RoundPriceTextTo2Places(text);
}

std::string ChartExpression::WithDecimals(const std::string& price, uint8_t priceType) const {
    return WithCurrencyDecimals(price, m_quote.Symbol(), priceType);
}
