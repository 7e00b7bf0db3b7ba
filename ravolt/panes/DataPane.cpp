#include "ravolt/panes/DataPane.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/panes/Line.h"
#include "ravolt/panes/Study.h"

#include <algorithm>
#include <utility>

CDataPane::CDataPane(ChartHost& view, int curve)
    : CPane(view), m_view(view), m_nCurve(curve), m_pVScale(std::make_unique<CVScalePane>(view, *this)), m_studies(*this), m_lines(*this) {
    for (CLabelRectArray& labels : m_labelRects) labels.SetPane(*this);
}

CDataPane::~CDataPane() = default;

TRecordSet* CDataPane::GetTRecordSet() const {
    const TRecSetCurve* curve = GetCurve();
    return curve ? curve->GetTRecordSet() : nullptr;
}

// Cursor lines

void CDataPane::SetCursorRecord(int32_t record) {
    if (record != m_nCursorRec) {
        InvalidateCursorColumn();
        m_nCursorRec = record;
        InvalidateCursorColumn();
        m_view.OnCursorRecordChanged(record);
    }
    if (m_bBroadcasting || m_dCursorValue == kNoCursorValue) return;
    InvalidateCursorRow(); // another pane or chart has the mouse
    m_dCursorValue = kNoCursorValue;
}

void CDataPane::ClearCursor(bool keepRecord) {
    InvalidateCursorColumn();
    InvalidateCursorRow();
    if (!keepRecord) m_nCursorRec = kNoRecord;
    m_dCursorValue = kNoCursorValue;
    m_pVScale->Invalidate();
}

void CDataPane::InvalidateCursorColumn() {
    if (m_nCursorRec == kNoRecord || !GetHScale()) return;
    const int x = GetHScale()->XFromIndex(m_nCursorRec) + m_rect.left;
    InvalidateRect({x, m_rect.top, x + 1, m_rect.bottom});
}

void CDataPane::InvalidateCursorRow() {
    if (m_dCursorValue == kNoCursorValue) return;
    const int y = m_pVScale->YFromValue(m_dCursorValue) + m_rect.top;
    InvalidateRect({m_rect.left, y, m_rect.right, y + 1});
}

void CDataPane::DrawCursorLines(CDC& dc) {
    CPen row(PS_SOLID, 1, m_view.m_crCursor), column(m_view.m_bExtCursorSend ? PS_DASH : PS_SOLID, 1, m_view.m_crCursor);
    const CSelect select(dc, row);
    dc.SetBkMode(TRANSPARENT);
    if (m_dCursorValue != kNoCursorValue) {
        const int y = m_pVScale->YFromValue(m_dCursorValue) + m_rect.top;
        dc.MoveTo(m_rect.left, y);
        dc.LineTo(m_rect.right, y);
    }
    if (m_nCursorRec == kNoRecord || !GetHScale()) return;
    dc.SelectObject(&column);
    const int x = GetHScale()->XFromIndex(m_nCursorRec) + m_rect.left;
    dc.MoveTo(x, m_rect.top);
    dc.LineTo(x, m_rect.bottom);
}

// While the user drags the chart the cursor stays out of the picture.
void CDataPane::DrawGridAndCursor(CDC& dc) {
    constexpr int kTicksTopAndBottom = 3;
    if (m_view.m_bGrid && GetHScale()) DrawChartGrid(dc, m_rect, m_rectData, *m_pVScale, *GetHScale(), kTicksTopAndBottom, m_view.m_crGrid);
    if (m_view.m_bCursorTracking && !m_view.m_bDragScrolling) DrawCursorLines(dc);
}

void CDataPane::DrawStudiesAndLabels(CDC& dc) {
    for (const auto& study : m_studies.List()) study->Draw(dc);
    const CLabelRectArray &drawn = m_labelRects[m_nLabelArray], &before = m_labelRects[!m_nLabelArray];
    drawn.Draw(dc);
    m_nLabelArray = !m_nLabelArray;
    if (!(m_rectData == m_rect) && !drawn.IsSameAs(before)) Invalidate(); // a label has moved, also where this paint doesn't reach
}

// Changed records

void CDataPane::InvalidateRecordRange(int32_t first, int32_t last) {
    const CHScalePane* scale = GetHScale();
    if (!scale) return;
    const int margin = std::max({scale->GetBarSpacing(), 2 * scale->GetBarWidth() + 2, 1});
    const int left = scale->XFromIndex(first) + m_rect.left, right = scale->XFromIndex(last) + m_rect.left;
    InvalidateRect({left - margin, m_rect.top, right + margin + 2, m_rect.bottom});
}

void CDataPane::RecordsChanged(int32_t first, int32_t last) {
    AddChange(ChartChange::Records(first, last));
    CheckRescale();
}

bool CDataPane::RescaleDue() {
    constexpr uint32_t kShortest = 333;
    const uint32_t now = ClockMs();
    if (m_lastRescaleCheck && now - m_lastRescaleCheck < kShortest) return false;
    m_lastRescaleCheck = now;
    return true;
}

// What is not due yet is not forgotten. The timer runs only while a pane has put something off, so that a quiet chart costs nothing.
static void CheckRescaleLater(ChartHost& view) {
    constexpr UINT kTimer = 100, kDelayMs = 200;
    CWnd* window = view.GetWnd();
    if (!window) return;
    window->SetTimer(kTimer, kDelayMs, [&view] {
        ChartHost& chart = view; // this function ends with its timer
        chart.GetWnd()->KillTimer(kTimer);
        for (auto& pane : chart.m_arrPanes) pane->CheckRescale();
    });
}

void CDataPane::CheckRescale() {
    if (!m_change.HasRecords()) return;
    if (m_pVScale->IsDirty() || !RescaleDue()) return CheckRescaleLater(m_view);
    if (m_studies.TakeRefitted()) Invalidate();
    ScaleInfo info;
    const bool loading = (GetCurve() && GetCurve()->IsRequestPending()) || m_studies.IsRequestPending();
    if (GetScaleInfo(info, m_pVScale->RangeMode()) && m_pVScale->NeedsRescale(info, loading)) {
        Invalidate();
    } else {
        m_pVScale->UpdateMarkers();
        InvalidateRecordRange(m_change.first, m_change.last);
    }
    m_change = {};
}

// Mouse

void CDataPane::OnMouseMove(UINT, CPoint point) {
    if (HasCapture())
        DragChart(point);
    else if (m_view.m_bCursorTracking && GetHScale())
        TrackCursor(point);
}

void CDataPane::DragChart(CPoint point) {
    int dx, dy;
    if (!m_tracker.HasMoved(point) || !m_tracker.GetOffset(dx, dy)) return;
    const int row = point.y - m_rect.top;
    if (m_pVScale->Scroll(m_pVScale->ValueFromY(row) - m_pVScale->ValueFromY(row - dy))) {
        Invalidate();
        m_tracker.m_ptStart.y = point.y;
    }
    constexpr int kSlip = 8; // of a hand that pulls up or down
    if (!m_view.m_bDragScrolling && std::abs(dx) < kSlip) return;
    const int32_t middle = m_view.MiddleIndex();
    if (!m_view.ScrollByPixels(dx)) return;
    m_view.m_bDragScrolling = true;
    m_tracker.m_ptStart.x = point.x - dx % GetHScale()->GetBarSpacing(); // the rest counts for the next bar
    m_view.OnPulled(m_view.MiddleIndex() - middle);
}

void CDataPane::TrackCursor(CPoint point) {
    const CPoint place = ToPanePoint(point);
    const int32_t record = GetHScale()->XToBarIndex(place.x);
    const double value = m_pVScale->ValueFromY(place.y);
    if (record != m_nCursorRec) {
        m_bBroadcasting = true;
        m_view.SetCursorRecordAll(record);
        const TRecordSet* set = GetTRecordSet();
        uint32_t time, next;
        if (!m_view.m_bTickChart && set && set->GetETime(record, TRecordSet::OpenTime, &time)
            && set->GetETime(record + 1, TRecordSet::OpenTime, &next)) {
            Frame().SendMessageToAllViews(WM_CURSOR_TIME, next, LPARAM(time));
            if (m_view.m_bExtCursorSend) Frame().SendMessageToAllViews(WM_EXTENDED_CURSOR_TIME, next, LPARAM(time));
        }
        m_bBroadcasting = false;
    }
    if (value == m_dCursorValue) return;
    for (auto& pane : m_view.m_arrPanes) // the mouse may have come straight down from another one
        if (pane.get() != this) pane->SetCursorRecord(record);
    SetCursorValue(value);
}

void CDataPane::SetCursorValue(double value) {
    InvalidateCursorRow();
    m_dCursorValue = value;
    InvalidateCursorRow();
    m_view.OnCursorRecordChanged(m_nCursorRec);
}

void CDataPane::KeepCursorUnder(CPoint mouse) {
    if (m_dCursorValue == kNoCursorValue || !ContainsPoint(mouse)) return;
    if (const double value = m_pVScale->ValueFromY(ToPanePoint(mouse).y); value != m_dCursorValue) SetCursorValue(value);
}

void CDataPane::OnLButtonDown(UINT, CPoint point) {
    m_bDblClickPending = false;
    CaptureMouse();
    m_tracker.Begin(point);
    if (m_view.GetWnd()) SetCursor(LoadStandardCursor(m_pVScale->IsAutoScale() ? IDC_SIZEWE : IDC_SIZEALL));
}

void CDataPane::ChooseAt(CPoint point) {
    m_lines.ReleaseSelectedLine();
    m_studies.HitTest(point);
}

bool CDataPane::IsPulled(CPoint release) { return m_view.m_bDragScrolling || m_tracker.HasMoved(release); }

void CDataPane::EndPress() {
    ReleaseMouse();
    m_tracker.End();
}

void CDataPane::OnLButtonUp(UINT flags, CPoint point) {
    if (!HasCapture()) return;
    const bool isDoubleClick = std::exchange(m_bDblClickPending, false) && !IsPulled(point);
    EndPress();
    if (isDoubleClick) return OnDoubleClick(point);
    constexpr UINT kControl = 8;
    if (std::exchange(m_view.m_bDragScrolling, false))
        m_view.InvalidatePanes();
    else if (!(flags & kControl) && m_view.m_selection.Clear())
        Invalidate();
}

void CDataPane::AddLineAlert() {
    const CLine* line = m_lines.GetHitLine();
    const TRecSetCurve* curve = m_view.GetCurve(0);
    if (!line || !curve) return;
    const auto alive = m_lines.Watch(); // a quote may be waited for, or a complaint read
    const int count = curve->AddAlerts(line->AlertPrices());
    if (alive.expired()) return;
    const std::string note =
        count == 1 ? "1 level has an alert at its present price" : Format("%d levels have alerts at their present prices", count);
    Frame().SetNote(note);
}

// The release tells: who pulls hand over hand means no double click.
void CDataPane::OnLButtonDblClk(CPoint point) {
    OnLButtonDown(0, point);
    m_bDblClickPending = true;
}

// A click selects a line from further away. In a small chart that would leave no room to maximize it.
void CDataPane::OnDoubleClick(CPoint point) {
    constexpr int kReach = 3; // pixels
    const CStudy* study = m_studies.SelectedStudy();
    int distance = 0, instance = 0;
    const bool isOnLine = study && study->HitTest(point, distance, instance) && distance <= kReach;
    const std::string expression = isOnLine ? study->GetInstanceName(instance) : "";
    CWnd* window = m_view.GetWnd();
    if (!expression.empty())
        Frame().ShowExpressionInToolbar(expression, {.apply = true, .posted = true});
    else if (window && AllCharts().m_nTool == ID_TOOL_POINTER)
        window->PostMessage(WM_TOGGLE_MAXIMIZED);
}

// Layouts

void CDataPane::SaveContent(StreamData& stream) const {
    stream.PutLong(IsBarPane());
    const int block = stream.OpenBlock();
    stream.PutLong(m_nCurve);
    stream.PutLong(m_nHeightPercent);
    stream.CloseBlock(block);
    m_studies.Save(stream, IsVolumePane());
}

// The chart has read the kind, to make the pane.
void CDataPane::LoadContent(StreamData& stream) {
    const int block = stream.OpenBlock();
    m_nCurve = stream.GetLong();
    m_nHeightPercent = stream.GetLong();
    stream.CloseBlock(block);
    m_studies.Load(stream);
}
