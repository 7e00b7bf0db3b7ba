#include "ravolt/panes/ChartHost.h"

#include "client/include/ArkwellClient.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <utility>

ChartHost::ChartHost() {
    const ChartDisplay& last = AllCharts();
    m_nChartStyle = last.m_nLastStyle;
    m_lfChart = last.m_lfLastChart;
    m_lfSymbol = last.m_lfLastSymbol;
    UseFactoryColors();
}

ChartHost::~ChartHost() {
    m_arrPanes.clear(); // their studies still ask for the scale and the curves
}

TRecSetCurve* ChartHost::GetCurve(int index) const {
    return index >= 0 && size_t(index) < m_arrCurves.size() ? m_arrCurves[size_t(index)].get() : nullptr;
}

TRecordSet* ChartHost::GetMainRecordSet() const {
    const TRecSetCurve* curve = GetCurve();
    return curve ? curve->GetTRecordSet() : nullptr;
}

CDataPane* ChartHost::GetPane(int index) const {
    return index >= 0 && size_t(index) < m_arrPanes.size() ? m_arrPanes[size_t(index)].get() : nullptr;
}

int ChartHost::PaneAt(CPoint point) const {
    for (size_t i = 0; i < m_arrPanes.size(); ++i)
        if (m_arrPanes[i]->ContainsPoint(point)) return int(i);
    return -1;
}

CDataPane* ChartHost::PaneUnderMouse() {
    constexpr CSize kToKeys{30, 30}; // the hand goes back to them
    CPoint mouse = GetCursorPos();
    const CWnd* window = GetWnd();
    if (!window || (!m_lastGesture.IsLatest() && mouse.IsNear(PressPlace(), kToKeys))) return nullptr;
    window->ScreenToClient(mouse);
    return GetPane(PaneAt(mouse));
}

bool ChartHost::IsCovered(const CRect& place) {
    const CWnd* window = GetWnd();
    return window && std::ranges::any_of(window->GetChildren(), [&](const CWnd* child) {
               CRect cover = child->GetWindowRect(), common;
               window->ScreenToClient(cover);
               return child->IsWindowVisible() && common.IntersectRect(cover, place) && common == place;
           });
}

bool ChartHost::GetCurveExpr(int index, std::string& text) const {
    text.clear();
    const TRecSetCurve* curve = GetCurve(index);
    return curve && curve->GetExpr(text, true);
}

void ChartHost::SetNRecsAll() {
    if (!m_pHScale) return;
    const int records = m_pHScale->ComputeNRecs();
    for (auto& curve : m_arrCurves) curve->SetNRecs(records);
    for (auto& pane : m_arrPanes) pane->Studies().SetNRecsStudies(records);
    const int32_t margin = m_pHScale->BlankBars(), before = std::exchange(m_rightMargin, margin), blank = m_pHScale->GetBarOffset();
    const bool standsAtEnd = (blank > 0 && blank == before) || (blank > margin && blank <= Prefs().m_nBlankBars);
    if (standsAtEnd && blank != margin)
        ScrollBars(margin - blank);
    else if (blank >= records)
        ScrollBars(0); // they alone would fill the window
}

void ChartHost::ScrollBars(int32_t records) {
    if (!m_pHScale) return;
    const int most = std::max(m_pHScale->ComputeNRecs() - 1, 0); // the newest record stays in view
    records = std::min(records, most - m_pHScale->GetBarOffset());
    m_pHScale->ScrollBy(records);
    for (auto& curve : m_arrCurves) curve->Scroll(records);
    for (auto& pane : m_arrPanes) pane->Studies().ScrollStudies(records);
}

void ChartHost::ScrollAndRefresh(int32_t records) {
    ScrollBars(records);
    RefreshPanes(false);
}

bool ChartHost::ScrollByPixels(int dx) {
    const int records = m_pHScale ? m_pHScale->ComputeNRecs(dx) : 0;
    if (records) ScrollAndRefresh(-records);
    return records != 0;
}

void ChartHost::InvalidatePanes() {
    for (auto& pane : m_arrPanes) pane->Invalidate();
}

void ChartHost::RefreshPane(int index, bool rescale) {
    CDataPane* pane = GetPane(index);
    if (!pane) return;
    pane->Invalidate();
    pane->GetVScale()->Refresh(rescale);
}

void ChartHost::RefreshPanes(bool rescale) {
    for (int i = 0; i < int(m_arrPanes.size()); ++i) RefreshPane(i, rescale);
}

bool ChartHost::HasPrices() const {
    constexpr int kPricesOnly = 2;
    ScaleInfo info;
    return GetPricePane() && GetPricePane()->GetScaleInfo(info, kPricesOnly);
}

int32_t ChartHost::MiddleIndex() const {
    const TRecordSet* set = GetMainRecordSet();
    int32_t first = 0, last = 0;
    return set && set->GetRecRange(&first, &last) ? first + (last - first) / 2 : kNoRecord;
}

void ChartHost::WindowSlid(TRecSetCurve&, int32_t count) {
    if (m_pHScale) m_pHScale->Slide(count);
    for (auto& pane : m_arrPanes) {
        pane->Studies().SlideStudies(count);
        pane->RefreshAll();
    }
}

void ChartHost::RecordsChanged(TRecSetCurve&, int32_t first, int32_t last) {
    if (m_pHScale && first < m_pHScale->GetNewestIndex()) m_pHScale->SetDirty(ChartChange::kLabels); // history brings its times with it
    for (auto& pane : m_arrPanes) pane->RecordsChanged(first, last);
}

void ChartHost::RecordsReset(TRecSetCurve&) {
    for (auto& pane : m_arrPanes) pane->OnReset();
}

TRecordSet* ChartHost::CreateStudySet(const std::string& expression) { return pArkwellClient->CreateTRecordSet(expression.c_str()); }

void ChartHost::StudyChanged(CDataPane& pane, int32_t first, int32_t last) { pane.RecordsChanged(first, last); }

void ChartHost::SetCursorRecordAll(int32_t record) {
    m_nCursorRecord = record;
    for (auto& pane : m_arrPanes) pane->SetCursorRecord(record);
}
