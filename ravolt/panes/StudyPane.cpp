#include "ravolt/panes/StudyPane.h"

#include "ECommon/StreamData.h"
#include "ravolt/base/PendingExpression.h"
#include "ravolt/panes/Study.h"

#include <algorithm>

CStudyPane::CStudyPane(ChartHost& view, int curve, int studyType) : CDataPane(view, curve), m_nStudy(m_studies.AddStudyOfType(studyType)) {}

CStudy* CStudyPane::GetDisplayedStudy() const {
    const auto& studies = m_studies.List();
    return m_nStudy >= 0 && size_t(m_nStudy) < studies.size() ? studies[size_t(m_nStudy)].get() : nullptr;
}

bool CStudyPane::IsVolumePane() const { return !m_studies.IsEmpty() && m_studies.List().front()->GetType() == kVolumeStudy; }

bool CStudyPane::HasPriceValues() const {
    const CStudy* study = GetDisplayedStudy();
    return study && study->IsPriceValued();
}

// MACD is a difference of prices, and a currency's move in the fourth decimal.
size_t CStudyPane::LeastDecimals() const {
    const CStudy* study = GetDisplayedStudy();
    const CDataPane* prices = m_view.GetPricePane();
    if (!study || study->GetType() != kMacdStudy || !prices) return CDataPane::LeastDecimals();
    return m_view.WithDecimals("0.00", prices->GetVScale()->GetPriceType()).size() - std::string_view("0.").size();
}

bool CStudyPane::EditMainStudy() {
    CStudy* study = GetDisplayedStudy();
    return study && m_studies.EditStudy(*study);
}

void CStudyPane::DrawContents(CDC& dc) {
    constexpr int kTitleIndent = 4;
    if (m_rectData.IsRectEmpty()) return;
    GetLabelRects().Reset();
    DrawGridAndCursor(dc);
    const CStudy* displayed = GetDisplayedStudy();
    if (!displayed) return;
    DrawStudiesAndLabels(dc);
    m_lines.Draw(dc);
    if (CDataPane* price = m_view.GetPricePane()) price->Lines().DrawVerticalLinesOn(dc, *this);
    for (const auto& study : m_studies.List()) study->DrawForeground(dc);

    const int saved = dc.SaveDC();
    dc.SetTextAlign(TA_LEFT | TA_TOP);
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(m_view.TextColor());
    const std::string title = displayed->GetTitle();
    dc.TextOut(m_rect.left + kTitleIndent, m_rect.top, title);
    dc.RestoreDC(saved);
    if (LacksBars()) DrawNotice(dc, m_rect, title + " needs bars. Choose an interval of a minute or more.");
}

// Ticks have come, but no value.
bool CStudyPane::LacksBars() const {
    int32_t first = 0, last = 0;
    double value;
    uint8_t type;
    LinearTransform transform;
    return m_view.m_bTickChart && GetTRecordSet() && GetTRecordSet()->GetRecRange(&first, &last)
           && !GetDisplayedStudy()->GetLastDouble(0, value, type, transform);
}

// Scale and markers

bool CStudyPane::GetScaleInfo(ScaleInfo& info, int) const {
    info = {.dRange = 1, .dMax = 1, .dMin = 0, .iExtraPixMax = 8, .iExtraPixMin = 8};
    const CStudy* study = GetDisplayedStudy();
    if (!study) return true;
    // The title lies above the values, but over them in a low pane, where they would be a flat line.
    constexpr int kBelowTitle = 6, kLeastSpare = 4;
    const int title = m_view.m_sizeLabel.cy, spare = std::max(m_rect.Height() - 2 * title, kLeastSpare);
    info.iExtraPixMin = int16_t(std::min(study->GetExtraPixMin(), spare / 4));
    info.iExtraPixMax = int16_t(std::min(std::max(study->GetExtraPixMax(), title + kBelowTitle), spare - info.iExtraPixMin));
    info.pricetype = study->GetPriceType();
    double max = info.dMax, min = info.dMin;
    study->GetValueRange(max, min, info);
    info.dMax = std::max(max, min);
    info.dMin = std::min(max, min);
    info.dRange = info.dMax - info.dMin;
    return true;
}

int CStudyPane::GetTotalInstances() const { return m_view.m_bShowStudyLabels && GetDisplayedStudy() ? m_studies.GetInstanceCount() : 0; }

bool CStudyPane::GetInstanceValue(int instance, double& value, uint8_t& priceType, LinearTransform& transform) const {
    const CStudy* study = m_studies.FindInstance(instance);
    return study && study->GetLastDouble(instance, value, priceType, transform);
}

bool CStudyPane::GetLegendColors(int instance, COLORREF& text, COLORREF& back) const {
    const CStudy* study = m_studies.FindInstance(instance);
    return study && study->GetLegendColors(instance, text, back);
}

void CStudyPane::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) {
    if (GetDisplayedStudy() && record != kNoRecord) m_studies.AddStudiesCursorLabels(record, labels);
}

// Data

void CStudyPane::ChangeExpr(const std::string& expr, int curve, bool ticks) {
    if (curve != m_nCurve) return;
    m_studies.RequestAllStudies(expr, ticks);
    m_lines.SelectLineGroup(expr);
    RefreshAll();
}

void CStudyPane::RefreshAll() {
    m_pVScale->Refresh(true);
    Invalidate();
}

// Layouts

void CStudyPane::Save(StreamData& stream, bool withLines) const {
    SaveContent(stream);
    stream.PutLong(m_nStudy);
    m_lines.SaveLineGroups(stream, withLines);
}

void CStudyPane::Load(StreamData& stream, int version) {
    constexpr int kFirstWithLines = 400;
    LoadContent(stream);
    m_nStudy = stream.GetLong();
    if (version >= kFirstWithLines) m_lines.LoadLineGroups(stream);
    if (!GetDisplayedStudy()) m_nStudy = -1;
}
