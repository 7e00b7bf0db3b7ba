// How a chart takes a new expression, asks for its data, tries again, and follows the notices of its record set.
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <utility>

constexpr int kUpdateDelay = 250, kRescaleDelay = 200; // ms
constexpr int kRetriesASecond = 10;                    // a new symbol is known in a moment; the setting counts seconds

bool EChartView::SetExpression(const std::string& text, bool forced, bool linkOnly) {
    const bool active = Frame().IsTopView(this) && Frame().IsAppActive();
    const ExprLink::Wanted wanted = m_link.Wants(forced, linkOnly, active);
    m_bCursorWndDirty = true;
    m_bScaleAnchor = false;

    std::string current, next = text;
    GetCurveExpr(0, current);
    if (!wanted.symbol && !wanted.interval) return false;
    if (wanted.symbol && wanted.interval) {
        if (text == current) return false;
    } else {
        StopTimer(kTimerRetry);
        if (!MergeExprParts(wanted.symbol, next, text, current)) return false;
    }
    for (const Timer timer : {kTimerUpdate, kTimerRescale, kTimerHover}) StopTimer(timer);
    m_selection.Clear();
    return ChangeExpr(next, active && !forced);
}

bool EChartView::ChangeExpr(const std::string& text, int retryArgument) {
    std::string expr = text;
    const bool ticks = IsTickExpression(text);
    if (ticks) { // what follows the interval is the filter's
        const size_t end = FindTopLevelComma(text) + 2;
        const bool allSessions = HasAllSessionTicks() && text.compare(end, 4, ":255") == 0;
        expr.resize(end + (allSessions ? 4 : 0));
        m_tickFilter.AppendRequestParameters(expr);
    }
    m_pSymbolMap.reset();
    if (!Globals().m_LogonSettings.UseZentrik) {
        auto map = std::make_unique<MapSymbol_FindTagOrChain>();
        if (map->Set(expr.c_str(), Prefs().SymbolMapping())) {
            expr = ticks ? map->getFullOutFront() : map->getOutChain();
            m_pSymbolMap = std::move(map);
        }
    }
    RequestSnapshot(Upper(Trim(SymbolPart(text))));

    TRecSetCurve* curve = GetCurve();
    if (curve && !curve->ChangeExpr(expr)) {
        m_strPendingExpr = text;
        m_nRetryArg = retryArgument;
        StopTimer(kTimerRetry);
        if (Globals().m_bUseTimerMessageForNewSymbolTryAgain)
            StartTimer(kTimerRetry, 1000 / kRetriesASecond, &EChartView::Retry);
        else
            PostMessage(WM_RETRY_EXPRESSION, WPARAM(retryArgument));
        return false;
    }
    ForgetPendingExpr();
    m_bTickChart = ticks;

    // From now on the symbol is written as the service writes it, so that drawings and scales are found again.
    if (std::string shown; curve && curve->GetExpr(shown, true)) {
        expr = shown;
        if (Frame().IsTopView(this)) Frame().ShowExpressionInToolbar(SymbolPart(expr), {.tickWord = ticks});
        if (ticks) m_tickFilter.AppendRequestParameters(expr);
    }
    m_strExpr = expr;
    for (auto& pane : m_arrPanes) pane->ChangeExpr(expr, 0, ticks);
    m_bFirstInputAfterExpr = m_bCursorWndDirty = true;
    m_bScaleAnchor = false;
    RefreshCursorWindow();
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

void EChartView::Retry() {
    StopTimer(kTimerRetry);
    OnRetryExpr(WPARAM(m_nRetryArg), 0);
}

LRESULT EChartView::OnRetryExpr(WPARAM argument, LPARAM) {
    const std::string expr = m_strPendingExpr;
    if (expr.empty()) {
        ForgetPendingExpr();
        return 1;
    }
    const int most = Globals().m_nChartRequestSymbolAgainCount;
    if (++m_nRetryCount > (Globals().m_bUseTimerMessageForNewSymbolTryAgain ? most * kRetriesASecond : most)) {
        ForgetPendingExpr();
        if (argument) AfxMessageBox(Format("%s not found.", expr));
    } else if (ChangeExpr(expr, int(argument)) && m_link.FollowsAny() && Frame().IsTopView(this)) {
        std::string shown;
        if (GetCurveExpr(0, shown)) Frame().ShowExpressionInToolbar(shown);
    }
    return 1;
}

void EChartView::ForgetPendingExpr() {
    m_strPendingExpr.clear();
    m_nRetryCount = 0;
    StopTimer(kTimerRetry);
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
    if (m_tickFilter.DoModal() == IDOK) ChangeExpr(m_strExpr, 0);
}

DROPEFFECT EChartView::OnDragEnter(CDataObject& data, DWORD, CPoint) {
    return data.IsDataAvailable(CF_TEXT) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
}
DROPEFFECT EChartView::OnDragOver(CDataObject& data, DWORD keys, CPoint point) { return OnDragEnter(data, keys, point); }

BOOL EChartView::OnDrop(CDataObject& data, DROPEFFECT effect, CPoint) {
    const std::string text = Trim(data.GetData(CF_TEXT));
    if (effect != DROPEFFECT_COPY || text.empty()) return FALSE;
    std::string current, next;
    GetCurveExpr(0, current);
    if (MergeExprParts(true, next, text, current)) ChangeExpr(next, 1);
    return TRUE;
}

// ---- Texts

std::string EChartView::ShownExpression() const {
    std::string expression;
    if (m_pSymbolMap)
        expression = m_pSymbolMap->GetName(3);
    else
        GetCurveExpr(0, expression);
    return expression;
}

void EChartView::UpdateCaption() {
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
        if (const std::string name = m_pSymbolMap->GetName(4); name != "-") title = name;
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

// Options, indices, futures, currencies and formulas are written otherwise.
static bool IsShareSymbol(const std::string& symbol) {
    if (symbol.starts_with("O:") || symbol.starts_with("INDEX:")) return false;
    const std::string name = symbol.substr(symbol.find(':') + 1);
    return !name.empty() && std::all_of(name.begin(), name.end(), [](char c) { return isalpha(uint8_t(c)) || c == '.'; });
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
    const bool none = m_nDirtyFirst == kNoRecord || m_nDirtyLast == kNoRecord;
    m_nDirtyFirst = none ? first : std::min(m_nDirtyFirst, first);
    m_nDirtyLast = none ? last : std::max(m_nDirtyLast, last);
    ++Cpu().chartData.received;
    StartTimer(kTimerUpdate, std::max(kUpdateDelay, Cpu().chartData.DelayMs()), &EChartView::FlushChanges);
}

void EChartView::FlushChanges() {
    StopTimer(kTimerUpdate);
    const int32_t first = std::exchange(m_nDirtyFirst, kNoRecord), last = std::exchange(m_nDirtyLast, kNoRecord);
    Cpu().chartData.CountAction();
    if (TRecSetCurve* curve = GetCurve()) ChartHost::RecordsChanged(*curve, first, last);
    if (m_pHScale) UpdateCursorWindow(m_bCursorTracking ? m_nCursorRecord : m_pHScale->GetNewestIndex());
    StartTimer(kTimerRescale, kRescaleDelay, &EChartView::CheckRescale);
}

void EChartView::CheckRescale() {
    for (auto& pane : m_arrPanes) pane->CheckRescale();
}

void EChartView::RecordsReset(TRecSetCurve& curve) {
    ChartHost::RecordsReset(curve);
    if (m_pHScale) {
        m_pHScale->SetDirty(true, true);
        UpdateCursorWindow(m_pHScale->GetNewestIndex());
    }
    RefreshPanes(true);
    UpdateCaption(); // the symbol's name may have come with the data
    if (m_hWnd) SafeInvalidate(FALSE);
}
