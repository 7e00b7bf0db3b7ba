#include "ravolt/panes/BarPane.h"

#include "ECommon/DisplayTime.h"
#include "ECommon/EPrice.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/BarTime.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/ChartPrefPool.h"
#include "ravolt/panes/Study.h"

CBarPane::CBarPane(ChartHost& view, int curve) : CDataPane(view, curve) {}

// Ticks have a price alone.
static int16_t CloseField(const TRecSetCurve& curve) { return curve.m_ixClose >= 0 ? curve.m_ixClose : curve.m_ixPrice; }

// Drawing

void CBarPane::DrawContents(CDC& dc) {
    if (m_rectData.IsRectEmpty()) return;
    GetLabelRects().Reset();
    for (const auto& study : m_studies.List()) study->DrawBackground(dc);
    DrawGridAndCursor(dc);
    DrawStudiesAndLabels(dc);
    m_lines.Draw(dc);
    DrawSeries(dc);
    for (const auto& study : m_studies.List()) study->DrawForeground(dc);
    if (dc.IsPrinting() || !GetHScale()->FitMargin()) return;
    m_view.SetNRecsAll();
    m_view.RefreshPanes(false);
}

void CBarPane::DrawSeries(CDC& dc) {
    TRecSetCurve* curve = GetCurve();
    if (!curve) return;
    TRecordSet* set = curve->GetTRecordSet();
    const int16_t close = CloseField(*curve);
    const bool hasRange = curve->m_ixHigh >= 0 && curve->m_ixLow >= 0;
    const int width = std::max(GetHScale()->GetBarWidth(), 1);
    if (m_view.m_nChartStyle == kStyleBar && hasRange)
        DrawOHLCBars(dc, curve, m_view.m_crUp, m_view.m_crDown, m_view.m_crFilteredTicks);
    else if (m_view.m_nChartStyle == kStyleCandle && hasRange)
        DrawCandles(dc, curve, m_view.m_crUp, m_view.m_crCandleDown, m_view.m_crCandleUp, m_view.m_crFilteredTicks);
    else if (m_view.m_nChartStyle == kStyleHistogram)
        DrawHighLowHistogram(dc, set, hasRange ? curve->m_ixHigh : close, hasRange ? curve->m_ixLow : close, close, m_view.m_crUp,
                             m_view.m_crDown);
    else
        DrawFieldCurve(dc, curve, set, close, PS_SOLID, m_view.m_crUp, m_view.m_crUp, width);
}

// Scale and markers

bool CBarPane::GetScaleInfo(ScaleInfo& info, int mode) const {
    const TRecSetCurve* curve = GetCurve();
    if (!curve) return false;
    const bool closes = m_view.m_nChartStyle == kStyleLine || curve->m_ixHigh < 0 || curve->m_ixLow < 0;
    const int16_t max = closes ? CloseField(*curve) : curve->m_ixHigh, min = closes ? max : curve->m_ixLow;
    if (max < 0 || min < 0 || !curve->GetScaleInfo(info, max, min)) return false;
    constexpr int kAboveHighest = 16, kBelowCover = 4;
    info.iExtraPixMax = int16_t(std::max(kAboveHighest, m_view.GetCoveredHeight() + kBelowCover));
    info.iExtraPixMin = 8;
    m_studies.MergeStudyRanges(info, mode);
    return true;
}

int CBarPane::GetTotalInstances() const {
    return (m_view.m_bShowPriceLabel ? 1 : 0) + (m_view.m_bShowStudyLabels ? m_studies.GetInstanceCount() : 0);
}

bool CBarPane::GetInstanceValue(int instance, double& value, uint8_t& priceType, LinearTransform& transform) const {
    if (m_view.m_bShowPriceLabel && instance-- == 0) {
        const TRecSetCurve* curve = GetCurve();
        transform = {};
        return curve && curve->GetLastDouble(value, priceType, CloseField(*curve));
    }
    const CStudy* study = m_view.m_bShowStudyLabels ? m_studies.FindInstance(instance) : nullptr;
    return study && study->GetLastDouble(instance, value, priceType, transform);
}

bool CBarPane::GetLegendColors(int instance, COLORREF& text, COLORREF& back) const {
    if (!Frame().IsReady()) {
        text = 0xFFFFFF;
        back = 0x808080;
        return true;
    }
    if (m_view.m_bShowPriceLabel && instance-- == 0) {
        const bool mayBeOld = GetCurve() && (GetHScale()->GetBarOffset() < 0 || m_view.LeavesOutTrades());
        text = mayBeOld ? 0 : m_view.m_crBack;
        back = mayBeOld ? 0xC0C0C0 : LastBarFalls() ? m_view.m_crDown : m_view.m_crUp;
        return true;
    }
    const CStudy* study = m_view.m_bShowStudyLabels ? m_studies.FindInstance(instance) : nullptr;
    return study && study->GetLegendColors(instance, text, back);
}

// The price's marker has the colour of its bar.
bool CBarPane::LastBarFalls() const {
    const TRecSetCurve* curve = GetCurve();
    if (!curve || m_view.m_nChartStyle == kStyleLine || m_view.m_nChartStyle == kStyleHistogram) return false;
    double open, close;
    uint8_t type;
    return curve->GetLastDouble(open, type, curve->m_ixOpen) && curve->GetLastDouble(close, type, curve->m_ixClose) && close < open;
}

// Data

static ETime Today() { return pArkwellClient->GetServerETime().GetDate(); }

void CBarPane::RefreshAll() {
    m_pVScale->Refresh(false);
    Invalidate();
}

// The data of a new expression may come later than the expression, so both ask for the scale that the user has left there.
void CBarPane::OnReset() {
    const bool remembered = m_view.m_bRememberVScale && Prefs().m_bRememberVerticalScaling && !m_pVScale->IsAutoScale();
    const VScaleState* state = remembered ? ChartPrefs().Lookup(m_strExpr) : nullptr;
    if (!state || IsOutgrown(state->info) || !m_pVScale->ApplyState(*state)) m_pVScale->Refresh(true);
    m_scaleDay = Today();
    Invalidate();
}

// A split changes the prices of all bars overnight, and leaves a chart empty whose scale was set by hand.
void CBarPane::CheckRescale() {
    if (m_pVScale->IsAutoScale())
        m_scaleDay = Today();
    else if (IsOutgrown(m_pVScale->GetInfo()) && m_view.HasSplitSince(m_scaleDay))
        OnReset();
    CDataPane::CheckRescale();
}

// Days later, or behind a split, the newest price may lie elsewhere.
bool CBarPane::IsOutgrown(const ScaleInfo& scale) const {
    double close;
    uint8_t type;
    const TRecSetCurve* curve = GetCurve();
    return curve && curve->GetLastDouble(close, type, CloseField(*curve)) && (close < scale.dMin || close > scale.dMax);
}

void CBarPane::StoreScale() {
    m_scaleDay = Today();
    // Other windows' scales would overwrite it.
    if (m_view.m_bRememberVScale && Prefs().m_bRememberVerticalScaling) ChartPrefs().Store(m_strExpr, m_pVScale->GetState());
}

void CBarPane::ChangeExpr(const std::string& expr, int curve, bool ticks) {
    if (curve != m_nCurve) return;
    m_studies.RequestAllStudies(expr, ticks);
    RenewReference();
    m_pVScale->HideClickMarker();
    m_pVScale->HideCursorMarker();
    m_dCursorValue = kNoCursorValue; // a price of the symbol before
    m_lines.SelectLineGroup(expr);
    m_strExpr = expr;
    OnReset();
}

// Cursor

void CBarPane::OnCursorRecordChanged(int32_t) {
    if (!GetTRecordSet()) return;
    if (m_dCursorValue == kNoCursorValue) return m_pVScale->HideCursorMarker();
    const uint8_t type = m_pVScale->GetPriceType();
    m_pVScale->SetCursorMarker(int32_t(PriceToUnits(m_dCursorValue, type)), type);
}

void CBarPane::MarkClickedPrice() {
    const uint8_t type = m_pVScale->GetPriceType();
    const auto ticks = m_dCursorValue != kNoCursorValue ? int32_t(PriceToUnits(m_dCursorValue, type)) : 0;
    if (ticks != 0) m_pVScale->SetClickMarker(ticks, type);
}

void CBarPane::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) {
    if (record == kNoRecord) return;
    const auto add = [&](const char* title, uint8_t type) -> CursorLabel& {
        return labels.emplace_back().SetTitle(title).SetPriceType(type).SetBackColor(m_view.m_crBack).SetTextColor(m_view.TextColor());
    };
    const TRecSetCurve* curve = GetCurve();
    const TRecordSet* set = GetTRecordSet();
    if (!set) {
        for (const char* title : {"Price", "Date", "Open", "High", "Low", "Close", "Csr %", "# Bars", "Bar Ix"})
            add(title, kPriceAscii).MarkTextSet();
        return m_studies.AddStudiesCursorLabels(record, labels);
    }

    const bool hasValue = m_dCursorValue != kNoCursorValue;
    CursorLabel& price = add("Price", m_pVScale->GetPriceType()).MarkTextSet();
    if (hasValue) {
        price.SetDoubleValue(m_dCursorValue).FormatDouble().MarkTextSet();
        price.m_szText = m_view.WithDecimals(price.m_szText, m_pVScale->GetPriceType());
    }
    {
        const CTRecordSetLocker lock(set);
        const ETime shown = ShownTimeOf(*set, record);
        const auto addTime = [&](const char* title, uint8_t type) -> CursorLabel& {
            CursorLabel& label = add(title, type).MarkTextSet();
            if (shown.GetValue()) label.SetDWordValue(FromDisplayTime(shown).GetValue()); // writing it adds the user's shift once more
            return label;
        };
        addTime("Date", kPriceDate);
        char interval[64] = "";
        if (set->GetIntervalString(interval, sizeof interval, false) && IsDigit(interval[0])) {
            CursorLabel& time = addTime("Time", kPriceTime);
            char exact[64]; // an ETime has only every other second
            if (curve->m_bTick && set->GetRecString(record, set->GetFieldIx("Time"), exact, sizeof exact)) {
                time.m_szText = exact;
                time.MarkTextSet();
            }
        }

        const int16_t close = CloseField(*curve);
        const uint8_t type = curve->GetPriceType(close);
        const std::pair<const char*, int16_t> fields[] = {
            {"Open", curve->m_ixOpen}, {"High", curve->m_ixHigh}, {"Low", curve->m_ixLow}, {"Close", close}};
        for (const auto& [title, field] : fields) {
            if (m_view.m_nChartStyle == kStyleLine && field != close) continue;
            CursorLabel& label = add(title, type).MarkTextSet();
            double value;
            if (!set->GetRecDouble(record, field, &value)) continue;
            label.SetDoubleValue(value).FormatDouble().MarkTextSet();
            m_view.ShortenPriceText(label.m_szText);
            label.m_szText = m_view.WithDecimals(label.m_szText, type);
        }
    }

    if (hasValue && m_dClickPrice == kNoCursorValue) {
        m_nClickRecord = record;
        m_dClickPrice = m_dCursorValue;
    }
    add("Csr %", kPriceDecimal1)
        .SetDoubleValue(m_dClickPrice != 0 && hasValue ? m_dCursorValue * 100 / m_dClickPrice - 100 : 0)
        .FormatDouble()
        .MarkTextSet();
    add("# Bars", kPriceWhole).SetDWordValue(uint32_t(record - m_nClickRecord));
    add("Bar Ix", kPriceWhole).SetDWordValue(uint32_t(record));
    m_studies.AddStudiesCursorLabels(record, labels);
}

void CBarPane::OnCursorLabelClick(int line, int y) {
    for (const auto& study : m_studies.List()) study->OnInstanceCommand(line, y);
}

// Layouts

void CBarPane::Save(StreamData& stream) const {
    SaveContent(stream);
    m_lines.SaveLineGroups(stream, true);
}

void CBarPane::Load(StreamData& stream, int version) {
    constexpr int kFirstWithLines = 300;
    LoadContent(stream);
    if (version >= kFirstWithLines) m_lines.LoadLineGroups(stream);
}
