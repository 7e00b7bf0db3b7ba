// The cursor of a chart, the window with its values, and charts that follow each other's cursor or scroll together.
#include "ECommon/Globals.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>

// Charts with time synchronisation have this time in their middle.
static int s_syncedCharts = 0;
static uint32_t s_sharedTime = 0; // 0: none

// ---- The cursor window

void EChartView::CreateCursorWindow() {
    m_pCursorWnd = std::make_unique<ECursorWnd>(*this);
    m_pCursorWnd->Create();
    m_pCursorWnd->MoveToOrigin();
}

void EChartView::SetCursorTracking(int on) {
    m_bCursorTracking = on;
    if (on) {
        if (m_pCursorWnd)
            m_pCursorWnd->KeepInView();
        else {
            CreateCursorWindow();
            m_pCursorWnd->Show(false);
        }
        if (CDataPane* price = GetPricePane()) price->GetVScale()->HideClickMarker();
        if (IsMouseInside()) StartTimer(kTimerHover, 1, &EChartView::TrackMouse); // the next click may come without a move
    } else {
        for (auto& pane : m_arrPanes) pane->ClearCursor(false);
        if (m_pHScale) UpdateCursorWindow(m_pHScale->GetNewestIndex());
    }
    Frame().MarkWorkspaceDirty();
}

void EChartView::ShowDataWindow(int show) {
    if (!show) {
        if (m_pCursorWnd) m_pCursorWnd->Show(false);
        Frame().MarkWorkspaceDirty();
        return;
    }
    if (!m_pCursorWnd) CreateCursorWindow();
    m_pCursorWnd->Show(true);
    if (!Globals().m_bCdwAndSnapPane__KeepVisible) m_pCursorWnd->KeepInView();
    if (m_pHScale) UpdateCursorWindow(m_pHScale->GetNewestIndex());
    SetCursorTracking(true);
}

void EChartView::ResetCursorWindow() {
    if (IsDataWindowVisible()) m_pCursorWnd->MoveToOrigin();
}

void EChartView::UpdateCursorWindow(int32_t record) {
    if (m_pCursorWnd) m_pCursorWnd->SetRecord(record);
}

void EChartView::RefreshCursorWindow() {
    if (m_pCursorWnd) m_pCursorWnd->Reset(false);
}

void EChartView::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) {
    if (record == kNoRecord) return;
    for (auto& pane : m_arrPanes) pane->AddCursorLabels(record, labels);
}

void EChartView::OnCursorLabelClick(int line, int y) {
    for (auto& pane : m_arrPanes) pane->OnCursorLabelClick(line, y);
}

// A hidden bar goes on following the symbol and keeps its arrangement.
void EChartView::ShowSnapshotBar(int show) {
    if (show && !m_pSnapshotBar && m_hWnd) {
        m_pSnapshotBar = std::make_unique<ESnapshot>();
        m_pSnapshotBar->Create(*this);
        m_pSnapshotBar->SetLeadingZeros(m_bLeadingZeros);
        if (!m_strExpr.empty()) m_pSnapshotBar->SetSymbol(SymbolPart(m_strExpr));
    }
    if (m_pSnapshotBar && m_pSnapshotBar->m_hWnd) m_pSnapshotBar->ShowWindow(show ? SW_SHOWNORMAL : SW_HIDE);
    RefreshPane(0, false);
    Frame().MarkWorkspaceDirty();
}

bool EChartView::IsSnapshotBarShown() const { return m_pSnapshotBar && m_pSnapshotBar->IsShown(); }

// The bar covers no highs while it lies at the top. Who drags it into the prices, or stands it up, wants it there.
int EChartView::GetCoveredHeight() const {
    const CDataPane* price = GetPricePane();
    if (!IsSnapshotBarShown() || !price) return 0;
    CRect bar = m_pSnapshotBar->GetWindowRect();
    ScreenToClient(bar);
    return bar.top < bar.Height() && bar.bottom < price->GetRect().Height() / 4 ? std::max(bar.bottom, 0) : 0;
}

// Moves a child of the chart so that a part of it can still be seen.
void EChartView::KeepChildVisible(CWnd* child) {
    if (!Globals().m_bCdwAndSnapPane__KeepVisible || !child || !child->m_hWnd) return;
    const int margin = Globals().m_nCdwAndSnapPane__MinUnitsVisible;
    const CRect client = GetClientRect();
    const CRect old = child->GetWindowRect();
    CRect rect = old;
    ScreenToClient(rect);
    const CPoint before = rect.TopLeft();
    if (rect.bottom < margin) rect.OffsetRect(0, margin - rect.bottom);
    if (rect.top > client.bottom - margin) rect.OffsetRect(0, client.bottom - margin - rect.top);
    if (rect.right < margin) rect.OffsetRect(margin - rect.right, 0);
    if (rect.left > client.right - margin) rect.OffsetRect(client.right - margin - rect.left, 0);
    if (rect.TopLeft() != before) child->MoveWindow(rect);
}

// ---- Charts that follow the cursor

LRESULT EChartView::OnCursorTime(WPARAM, LPARAM time) {
    const TRecordSet* set = GetMainRecordSet();
    if (m_bCursorLocked || !set || !time || (!m_bCursorTracking && !m_pCursorWnd)) return 0;
    const int32_t record = set->GetIndex(uint32_t(time), nullptr);
    if (record != kNoRecord) SetCursorRecordAll(record);
    return 0;
}

void EChartView::SetCursorRecordAll(int32_t record) {
    ChartHost::SetCursorRecordAll(record);
    if (!m_bCursorTracking) UpdateCursorWindow(record); // else it has been told of a new record
}

void EChartView::OnCursorRecordChanged(int32_t record) {
    if (!m_bCursorTracking) return;
    if (CDataPane* price = GetPricePane()) price->OnCursorRecordChanged(record);
    UpdateCursorWindow(record);
}

void EChartView::SetExtCursorSend(int on) {
    m_bExtCursorSend = on;
    Frame().MarkWorkspaceDirty();
}
void EChartView::SetExtCursorReceive(int on) {
    m_bExtCursorReceive = on;
    Frame().MarkWorkspaceDirty();
}

// ---- Charts that scroll together

void EChartView::SetTimeSync(bool on) {
    if (on == m_bTimeSync) return;
    m_bTimeSync = on;
    if (!on) {
        if (!--s_syncedCharts) s_sharedTime = 0;
    } else if (s_syncedCharts++)
        PostMessage(WM_SYNC_TIME);
    else
        BroadcastTime(MiddleIndex());
}

void EChartView::BroadcastTime(int32_t record) {
    constexpr uint32_t kBeforeAll = 0, kAfterAll = (ETime::MaxValue() - ETime(366 * ETime::kDay)).GetValue(); // beyond the data
    const TRecordSet* set = m_bTimeSync ? GetMainRecordSet() : nullptr;
    uint32_t time = 0;
    if (!set || record == kNoRecord || !set->GetETime(record, TRecordSet::OpenTime, &time) || time == kBeforeAll || time == kAfterAll)
        return;
    s_sharedTime = time;
    Frame().SendMessageToAllViews(WM_SYNC_TIME);
}

LRESULT EChartView::OnSyncTime(WPARAM, LPARAM) {
    if (!s_sharedTime || !m_bTimeSync) return 1;
    const int32_t index = IndexOfTime(s_sharedTime), middle = MiddleIndex();
    if (index != kNoRecord && middle != kNoRecord && index != middle) ScrollAndRefresh(index - middle);
    return 1;
}

int32_t EChartView::IndexOfTime(uint32_t time) const {
    const TRecordSet* set = GetMainRecordSet();
    bool approximate = false;
    const int32_t index = set ? set->GetIndex(time, &approximate) : kNoRecord;
    return index != kNoRecord && approximate ? index + 1 : index;
}

// ---- Scrolling

void EChartView::ScrollRecords(int records) {
    const bool shift = IsKeyPressed(VK_SHIFT);
    if (m_bTimeSync) {
        if (const int32_t middle = MiddleIndex(); !shift && middle != kNoRecord) BroadcastTime(middle + records);
    } else if (shift)
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kScrollRecords, records);
    else
        ScrollAndRefresh(records);
}

void EChartView::ScrollPages(int pages) {
    const int records = m_pHScale ? pages * (m_pHScale->ComputeNRecs() / 4 * 3) : 0;
    if (!m_bTimeSync && IsKeyPressed(VK_SHIFT))
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kScrollPages, pages);
    else if (!m_bTimeSync)
        ScrollAndRefresh(records);
    else if (const int32_t middle = MiddleIndex(); middle != kNoRecord && !IsKeyPressed(VK_SHIFT))
        BroadcastTime(middle + records);
}

void EChartView::ScrollPrice(int percent) {
    CDataPane* price = GetPricePane();
    if (!price) return;
    m_nAutoScale = 0;
    price->GetVScale()->ScrollPercent(percent);
}

void EChartView::ScrollToNewest() {
    if (!m_pHScale) return;
    ScrollBars(Prefs().m_nBlankBars - m_pHScale->GetBarOffset());
    RefreshPanes(true);
    SafeInvalidate();
    Frame().MarkWorkspaceDirty();
}
