// How a chart takes a new expression, asks for its data, tries again, and follows the notices of its record set.
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "client/include/RecordSpan.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/BarTime.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"

#include <algorithm>
#include <array>
#include <utility>

constexpr int kUpdateDelay = 250, kAnswerDelay = 1000; // ms

bool EChartView::SetExpression(const std::string& text, bool forced, bool linkOnly) {
    const bool active = Frame().IsTopView(this) && Frame().IsAppActive();
    const ExprLink::Wanted wanted = m_link.Wants(forced, linkOnly, active);
    if (CDataPane* price = GetPricePane()) price->RenewReference();

    const std::string current = AskedExpression();
    std::string next = text;
    if (!wanted.symbol && !wanted.interval) return false;
    const bool changed = wanted.symbol && wanted.interval ? text != current : MergeExprParts(wanted.symbol, next, text, current);
    if (!changed && (m_pending.Text().empty() || m_pending.IsWaiting())) return false; // an unknown symbol may be asked for again
    return ChangeExprByUser(next, active && !forced);
}

bool EChartView::ChangeExprByUser(const std::string& text, bool tellUnknown) {
    StopTimer(kTimerHover);
    m_selection = {}; // the new set numbers its records anew
    Frame().MarkWorkspaceDirty();
    return ChangeExpr(text, tellUnknown);
}

static std::unique_ptr<MapSymbol_FindTagOrChain> FindSymbolMap(const std::string& expression) {
    if (Globals().m_LogonSettings.UseZentrik) return nullptr;
    auto map = std::make_unique<MapSymbol_FindTagOrChain>();
    return map->Set(expression.c_str(), Prefs().SymbolMapping()) ? std::move(map) : nullptr;
}

bool EChartView::ChangeExpr(const std::string& given, bool tellUnknown) {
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
    RequestSnapshot(Upper(Trim(SymbolPart(text))));

    TRecSetCurve* curve = GetCurve();
    if (curve && !curve->ChangeExpr(expr)) {
        OnRefused(text, tellUnknown);
        return false;
    }
    m_pSymbolMap = std::move(map); // not earlier: a chart that stays with its symbol needs that one's names
    m_pending.Forget();
    m_strWhyEmpty.clear();
    AwaitAnswer();
    ShowNotice();
    m_bTickChart = ticks;
    if (const size_t comma = FindTopLevelComma(text); comma != std::string::npos && AllowsAllSessions(text.substr(comma + 1)))
        m_allSessions = text.find(kAllSessions, comma) != std::string::npos;

    // From now on the symbol is written as the service writes it, so that drawings and scales are found again.
    if (std::string shown; curve && curve->GetExpr(shown, true)) {
        expr = shown;
        if (Frame().IsTopView(this)) Frame().ShowExpressionInToolbar(SymbolPart(expr), {.tickWord = ticks});
        if (ticks) m_tickFilter.AppendRequestParameters(expr);
    }
    m_strExpr = expr;
    for (auto& pane : m_arrPanes) pane->ChangeExpr(expr, 0, ticks);
    RefreshCursorWindow();
    if (m_pSnapshotBar) m_pSnapshotBar->SetSymbol(Trim(SymbolPart(m_pSymbolMap ? text : expr)));
    UpdateCaption();

    if (ticks)
        SetTimeSync(false);
    else if (m_bTimeSync)
        PostMessage(WM_SYNC_TIME);
    return true;
}

void EChartView::RequestSnapshot(const std::string& symbol) {
    if (symbol == m_strSnapshotSymbol && m_pSnapshotSet) return;
    pArkwellClient->DeleteSnapshotSet(std::exchange(m_pSnapshotSet, nullptr));
    m_strSnapshotSymbol = symbol;
    if (!symbol.empty()) m_pSnapshotSet = pArkwellClient->CreateSnapshotSet(symbol.c_str());
    if (!m_pSnapshotSet) return;
    m_pSnapshotSet->SetSink(this);
    m_pSnapshotSet->Init();
}

// ---- Symbols that are not known yet

// A chart that shows something stays with it when the new symbol is unknown. An empty one keeps the text, so that saving loses nothing.
void EChartView::OnRefused(const std::string& text, bool tellUnknown) {
    m_bTellUnknown = tellUnknown;
    const bool unknown = !m_pending.Refused(text);
    const std::string refusal = unknown ? RefusalText(text, text) : "";
    if (unknown && GetMainRecordSet()) {
        m_pending.Forget();
        RequestSnapshot(Upper(Trim(SymbolPart(m_strExpr))));
    }
    ShowNotice();
    if (unknown && tellUnknown) PostFunction([refusal] { AfxMessageBox(refusal); }); // the chart may close under it
}

void EChartView::Retry() {
    if (!m_pending.IsWaiting() || !ChangeExpr(std::string(m_pending.Text()), m_bTellUnknown)) return;
    if (m_link.FollowsAny() && Frame().IsTopView(this)) ShowInToolbar();
}

// ---- Expressions without prices

void EChartView::AwaitAnswer() {
    StopTimer(kTimerAnswer); // a quick answer brings no notice
    StartTimer(kTimerAnswer, kAnswerDelay, &EChartView::CheckAnswer);
}

// An empty answer brings no notice from the record set, so the chart looks until the request has ended.
void EChartView::CheckAnswer() {
    const bool empty = !HasPrices(), waiting = empty && (GetCurve()->IsRequestPending() || !Frame().IsReady());
    if (!waiting) StopTimer(kTimerAnswer);
    m_strWhyEmpty = waiting ? "Requesting data ..." : empty ? NoPricesNotice() : "";
    ShowNotice();
}

std::string EChartView::NoPricesNotice() const {
    const std::string symbol = SymbolPart(ShownExpression());
    const TRecordSet* set = GetMainRecordSet();
    if (const auto loaded = set ? LoadedRecords(*set) : std::nullopt; loaded && MiddleIndex() < loaded->first)
        return Format("%s has no prices before %s.", symbol, ShownTimeOf(*set, loaded->first).Format(true, false));
    if (m_pHScale->GetBarOffset() < 0) return ""; // a stretch without trades
    const bool formula = std::ranges::any_of(std::array{" + ", " - ", " * ", " / "},
                                             [&](const char* sign) { return symbol.find(sign) != std::string::npos; });
    if (formula) return "No prices: the symbols of this formula have no bars of the same hours. Try days.";
    return Format(m_bTickChart ? "No ticks of %s." : "No recent prices of %s.", symbol);
}

void EChartView::ShowNotice() {
    const std::string notice = m_pending.Text().empty() ? m_strWhyEmpty : m_pending.Notice();
    if (std::exchange(m_strNotice, notice) == notice) return;
    if (!GetMainRecordSet()) UpdateCaption();
    if (m_hWnd) SafeInvalidate(FALSE);
}

// ---- Expressions from elsewhere

LRESULT EChartView::OnSetExpressionText(WPARAM, LPARAM text) {
    const std::unique_ptr<std::string> owned(reinterpret_cast<std::string*>(text));
    if (owned) SetExpression(*owned, false, false);
    return 1;
}

LRESULT EChartView::OnPairRequest(WPARAM text, LPARAM) {
    std::string expression;
    if (text && BuildPairExpression(expression, reinterpret_cast<const char*>(text), m_nPairMode)) SetExpression(expression, true, false);
    return 0;
}

void EChartView::OnFilter() {
    if (m_tickFilter.DoModal() == IDOK && !KeptExpression().empty()) ChangeExprByUser(KeptExpression(), false);
}

DROPEFFECT EChartView::OnDragEnter(CDataObject& data, DWORD, CPoint) {
    return data.IsDataAvailable(CF_TEXT) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}
DROPEFFECT EChartView::OnDragOver(CDataObject& data, DWORD keys, CPoint point) { return OnDragEnter(data, keys, point); }

BOOL EChartView::OnDrop(CDataObject& data, DROPEFFECT effect, CPoint) {
    const std::string text = Trim(data.GetData(CF_TEXT));
    if (effect != DROPEFFECT_COPY || text.empty()) return FALSE;
    std::string next;
    if (!MergeExprParts(true, next, text, AskedExpression())) return TRUE;
    if (IsKeyPressed(VK_CONTROL))
        ChangeStudies(0, [&](PaneStudies& studies) { return studies.AddStudyFromText(kOverlayExpressionStudy, next); });
    else
        ChangeExprByUser(next, true);
    return TRUE;
}

// ---- Texts

// The bar keeps "All Sessions" of a chart that shows days until he goes back to minutes.
void EChartView::ShowInToolbar() const {
    const std::string expression = KeptExpression();
    if (expression.empty()) return;
    const size_t interval = FindTopLevelComma(expression);
    const size_t more = interval == std::string::npos ? interval : expression.find(',', interval + 1);
    std::string shown = expression.substr(0, more);
    if (m_allSessions && interval != std::string::npos && !shown.ends_with(kAllSessions)) shown += kAllSessions;
    Frame().ShowExpressionInToolbar(shown, {.tickWord = true});
}

std::string EChartView::AskedExpression() const {
    std::string expression = m_pending.Text();
    if (expression.empty()) GetCurveExpr(0, expression);
    return expression;
}

std::string EChartView::ShownExpression() const {
    std::string expression;
    if (m_pSymbolMap)
        expression = m_pSymbolMap->GetName(3);
    else
        GetCurveExpr(0, expression);
    return expression;
}

std::string EChartView::KeptExpression() const { return m_pending.Text().empty() ? ShownExpression() : m_pending.Text(); }

void EChartView::UpdateCaption() {
    if (!GetMainRecordSet() && !m_pending.Text().empty()) {
        if (GetDocument()) GetDocument()->SetTitle("(" + m_pending.Text() + ")");
        return;
    }
    std::string title, expression, interval, longInterval;
    const TRecSetCurve* curve = GetCurve();
    if (const TRecordSet* set = GetMainRecordSet()) {
        char buffer[260] = "";
        const CTRecordSetLocker lock(set);
        curve->GetExpr(expression, false);
        if (set->GetTitle(buffer, sizeof buffer)) title = buffer;
        if (set->GetIntervalString(buffer, sizeof buffer, false)) interval = buffer;
        if (set->GetIntervalString(buffer, sizeof buffer, true)) longInterval = buffer;
    }
    if (m_pSymbolMap) {
        if (const std::string name = m_pSymbolMap->GetName(4); name != "-")
            title = name;
        else if (m_pSnapshotBar && m_pSnapshotBar->Quote().GetSet())
            title = m_pSnapshotBar->Quote().GetTitle();
        expression = m_pSymbolMap->GetName(2);
    }
    const auto cut = [](std::string& text, size_t at) {
        if (at != std::string::npos) text.resize(at && text[at - 1] == ' ' ? at - 1 : at);
    };
    if (m_bTickChart) { // the title carries the filter
        if (const size_t comma = FindTopLevelComma(title); comma != std::string::npos) {
            longInterval = title.substr(comma);
            cut(title, comma);
        }
        cut(longInterval, longInterval.find('{'));
    }
    std::string caption = Frame().FormatChildWindowTitle(title, expression, longInterval, interval);
    if (Globals().m_bEnable_ShowRequestingDataOnChartTitleBar && curve && curve->IsRequestPending()) caption += " (REQUESTING DATA)";
    if (GetDocument() && caption != GetDocument()->GetTitle()) GetDocument()->SetTitle(caption);
}

void EChartView::ShortenPriceText(std::string& text) const {
    if (!Globals().m_bEnableSetEquityDisplayPrecisionToTwo || !IsShareSymbol(m_strSnapshotSymbol)) return;
    const size_t point = text.find('.');
    if (point == std::string::npos || text.size() <= point + 3) return;
    if (isalpha(uint8_t(text[point + 3])))
        text.resize(point + 4);
    else
        RoundPriceTextTo2Places(text);
}

// ---- Notices of the record set

void EChartView::RecordsChanged(TRecSetCurve&, int32_t first, int32_t last) {
    m_change.Merge(ChartChange::Records(first, last));
    ++Cpu().chartData.received;
    StartTimer(kTimerUpdate, std::max(kUpdateDelay, Cpu().chartData.DelayMs()), &EChartView::FlushChanges);
}

// Shown together with the bars' changes, so that a trade costs one paint.
void EChartView::StudyChanged(CDataPane& pane, int32_t first, int32_t last) {
    pane.AddChange(ChartChange::Records(first, last));
    StartTimer(kTimerUpdate, std::max(kUpdateDelay, Cpu().chartData.DelayMs()), &EChartView::FlushChanges);
}

void EChartView::FlushChanges() {
    StopTimer(kTimerUpdate);
    const ChartChange change = std::exchange(m_change, {});
    Cpu().chartData.CountAction();
    if (TRecSetCurve* curve = GetCurve(); curve && change.HasRecords()) ChartHost::RecordsChanged(*curve, change.first, change.last);
    if (m_pHScale) UpdateCursorWindow(m_bCursorTracking ? m_nCursorRecord : m_pHScale->GetNewestIndex());
    for (auto& pane : m_arrPanes) pane->CheckRescale(); // also when only studies have changed
    if (!m_strWhyEmpty.empty() && HasPrices()) CheckAnswer();
}

void EChartView::RecordsReset(TRecSetCurve& curve) {
    ChartHost::RecordsReset(curve);
    if (m_pHScale) {
        m_pHScale->SetDirty(ChartChange::kLabels);
        UpdateCursorWindow(m_pHScale->GetNewestIndex());
    }
    if (m_bTimeSync) PostMessage(WM_SYNC_TIME); // without data it could not find the time of the others
    UpdateCaption();                            // the symbol's name may have come with the data
    if (m_hWnd) SafeInvalidate(FALSE);
}
