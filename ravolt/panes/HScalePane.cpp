#include "ravolt/panes/HScalePane.h"

#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/ChartHost.h"
#include "ravolt/panes/TimeLabels.h"

#include <algorithm>

constexpr int kWidest = 100;    // spacing and width of bars
constexpr int kRightMargin = 8; // more for wide bars, so that the last one is whole

CHScalePane::CHScalePane(ChartHost& view) : CScalePane(view) {}

void CHScalePane::OnSize(int cx, int) {
    m_nDataWidth = cx - m_view.m_sizeVScale.cx;
    OnMetricsChanged();
}

void CHScalePane::OnMetricsChanged() {
    m_xLast = m_nDataWidth - std::max({kRightMargin, m_metrics.width + 3, m_nameMargin});
    SetDirty(ChartChange::kLabels);
}

int32_t CHScalePane::BlankBars() const {
    const int32_t records = ComputeNRecs(), wanted = Prefs().m_nBlankBars;
    return records > 0 ? std::min(wanted, records / 2) : wanted; // it may have no size yet
}

bool CHScalePane::FitMargin() {
    const int wanted = std::exchange(m_xWanted, 0), before = m_xLast;
    if (m_nBarOffset < 0) return false; // older bars keep their places
    const int scrolled = (m_nBarOffset - BlankBars()) * m_metrics.spacing;
    constexpr int kEdge = 1; // between panes and price scales
    const int margin = std::clamp(wanted + scrolled + kEdge - m_xLast, 0, m_nDataWidth / 4);
    if (margin == m_nameMargin) return false;
    m_nameMargin = margin;
    OnMetricsChanged();
    return m_xLast != before;
}

// Spacing and width; wide bars keep a gap between them unless the user has set their width himself

void CHScalePane::SetSpacing(int spacing) {
    const bool wider = spacing > m_metrics.spacing;
    m_metrics.spacing = uint16_t(std::clamp(spacing, 1, kWidest));
    const uint16_t fitting = m_metrics.spacing / 4;
    m_metrics.width = wider ? std::max(m_metrics.width, fitting) : std::min(m_metrics.width, fitting);
    OnMetricsChanged();
}

bool CHScalePane::IncreaseSpacing() {
    if (m_metrics.spacing >= kWidest) return false;
    SetSpacing(m_metrics.spacing + 1);
    return true;
}

bool CHScalePane::DecreaseSpacing() {
    if (m_metrics.spacing < 2) return false;
    SetSpacing(m_metrics.spacing - 1);
    return true;
}

bool CHScalePane::IncreaseWidth() {
    if (m_metrics.width >= kWidest) return false;
    ++m_metrics.width;
    OnMetricsChanged();
    return true;
}

bool CHScalePane::DecreaseWidth() {
    if (m_metrics.width < 2) return false;
    --m_metrics.width;
    OnMetricsChanged();
    return true;
}

void CHScalePane::ResetSpacing() {
    m_metrics.spacing = HScaleMetrics().spacing;
    m_metrics.width = HScaleMetrics().width;
    OnMetricsChanged();
}

// Dragging to the left spreads the bars

void CHScalePane::OnLButtonDown(UINT, CPoint point) {
    CaptureMouse();
    m_xDrag = point.x;
    if (m_view.GetWnd()) SetCursor(LoadStandardCursor(IDC_SIZEWE));
}

void CHScalePane::OnMouseMove(UINT, CPoint point) {
    const int change = HasCapture() ? (m_xDrag - point.x) / 4 : 0;
    if (change == 0) return;
    m_xDrag = point.x;
    const int spacing = std::clamp(m_metrics.spacing + change, 1, kWidest);
    if (spacing == m_metrics.spacing) return;
    SetSpacing(spacing);
    Frame().MarkWorkspaceDirty();
    m_view.OnSpacingChanged();
    m_view.RefreshPanes(false);
}

void CHScalePane::OnLButtonUp(UINT, CPoint) { ReleaseMouse(); }

// Layouts

void CHScalePane::Load(StreamData& stream) {
    const int block = stream.OpenBlock();
    uint16_t values[3];
    for (uint16_t& value : values) stream.GetWord(&value);
    stream.CloseBlock(block);
    m_metrics.factor = std::max<uint16_t>(values[0], 1);
    m_metrics.spacing = std::clamp<uint16_t>(values[1], 1, kWidest);
    m_metrics.width = std::min<uint16_t>(values[2], kWidest);
    OnMetricsChanged();
}

void CHScalePane::Save(StreamData& stream) const {
    const int block = stream.OpenBlock();
    for (const uint16_t value : {m_metrics.factor, m_metrics.spacing, m_metrics.width}) stream.PutWord(&value);
    stream.CloseBlock(block);
}

// Drawing

void CHScalePane::BuildLabels(CDC& dc) {
    const TRecordSet* set = m_view.GetMainRecordSet();
    if (!set) return;
    const CTRecordSetLocker lock(set);
    int32_t first = 0, last = 0;
    const bool any = set->GetRecRange(&first, &last);
    if (Globals().m_bDebugTestHScalePane)
        OutputDebugString(Format("Time scale: records %d to %d, interval %d\n", first, last, set->GetIntervalDWord()));
    if (any) TimeLabels(*this, *set, dc).Build();
}

void CHScalePane::DrawLabels(CDC& dc) {
    const COLORREF line = MixColors(dc.GetBkColor(), dc.GetTextColor(), 18);
    const CBrush brush(line);
    dc.FillRect({m_rect.left, m_rect.top, m_rect.right, m_rect.top + 1}, &brush);
    for (const int x : m_separators) dc.FillRect({x, m_rect.top, x + 1, m_rect.bottom}, &brush);
    dc.SetTextAlign(TA_LEFT | TA_BASELINE);
    dc.SetBkMode(TRANSPARENT);
    for (const Label& label : m_labels) {
        dc.FillSolidRect(label.rect, dc.GetBkColor()); // over the line of its session
        dc.TextOut(label.rect.left, label.rect.bottom - 1, label.text);
    }
}
