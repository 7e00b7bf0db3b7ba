#include "ravolt/panes/VScalePane.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Study.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numeric>
#include <utility>

static double Log(double value) { return std::log10(value > 0 ? value : DBL_MIN); }

CVScalePane::CVScalePane(ChartHost& view, CDataPane& pane) : CScalePane(view), m_pane(pane) {}

// Values and rows

double CVScalePane::ExactRow(double value) const {
    return m_nTop + (m_bLog ? (m_logMax - Log(value)) * UsedHeight() / m_logRange : (m_scale.dMax - value) * UsedHeight() / m_scale.dRange);
}

double CVScalePane::ExactValue(double row) const {
    const double part = (row - m_nTop) / UsedHeight();
    return m_bLog ? std::pow(10, m_logMax - part * m_logRange) : m_scale.dMax - part * m_scale.dRange;
}

int CVScalePane::YFromValue(double value) const {
    constexpr double kFar = 1 << 24; // far outside every pane
    const double row = ExactRow(value);
    if (!(row > -kFar)) return int(-kFar);
    if (!(row < kFar)) return int(kFar);
    const int whole = int(row); // every point of every curve comes here, and std::round takes longer than all the rest
    return whole + (row - whole >= 0.5) - (row - whole <= -0.5);
}

double CVScalePane::ValueFromY(int row) const {
    const double value = ExactValue(row);
    const double step = PriceTypeFactor(m_scale.pricetype == kPrice256ths ? uint8_t(5) : m_scale.pricetype);
    const double below = std::floor(value / step + 1e-8), above = step * (below + 1);
    return YFromValue(above) == row ? above : step * below; // who points at a price's line means that price
}

uint8_t CVScalePane::NotationOf(uint8_t type) const {
    const bool isDecimal = type >= kPriceDecimal1 && type < kPriceDecimal1 + 10;
    return isDecimal && m_pane.IsBarPane() && IsFractionalPriceType(m_scale.pricetype) ? m_scale.pricetype : type;
}

// The range

void CVScalePane::UpdateHeight() {
    m_nTop = m_scale.iExtraPixMax;
    m_nHeight = m_nPaneHeight - m_scale.iExtraPixMax - m_scale.iExtraPixMin;
}

void CVScalePane::UpdateLogRange() {
    m_logMax = Log(m_scale.dMax);
    m_logMin = Log(m_scale.dMin);
    m_logRange = m_logMax - m_logMin;
    if (!(m_logRange > 0)) m_logRange = 1; // nothing above zero
}

// A spread below zero has no logarithm, and is shown on a linear scale. Studies that dip there are cut off instead.
bool CVScalePane::HasNegativePrices() const {
    constexpr int kPricesOnly = 2;
    ScaleInfo prices;
    return m_pane.GetScaleInfo(prices, kPricesOnly) && prices.dMin < 0;
}

// One that is set by hand begins with the range that the preferences name.
int CVScalePane::RangeMode() const { return m_view.m_nAutoScale ? m_view.m_nAutoScale : Prefs().m_nAutoScaleDefaultAction; }

void CVScalePane::ReScale() {
    m_scaleRequested = {};
    // A chart that is scrolled past its bars keeps the last range, by which its drawings lie, until others come.
    if (!m_bNoData && m_view.MiddleIndex() != kNoRecord && !m_view.HasPrices()) {
        m_scaleRequested = {.dMax = -DBL_MAX, .dMin = DBL_MAX};
        return UpdateLogRange();
    }
    m_bNoData = !m_pane.GetScaleInfo(m_scaleRequested, RangeMode());
    m_scale = m_scaleRequested;
    m_bLog = m_bLogWanted && !(m_scaleRequested.dMin < 0 && HasNegativePrices());
    if (m_bNoData) {
        m_scale = {1, 1, 0, 0, 0, 0};
    } else {
        constexpr double kFinestDigit = 1e-10; // of all notations; what is below it, two equal series leave between them
        if (m_scale.dMax - m_scale.dMin < kFinestDigit) {
            const double margin = std::trunc(std::max(1.0, 0.005 * m_scale.dMax));
            m_scale.dMax += margin;
            m_scale.dMin -= margin;
        }
        if (m_bLog && m_scale.dMin <= 0) m_scale.dMin = m_scale.dMax / 50;
        m_scale.dRange = m_scale.dMax - m_scale.dMin;
        UpdateHeight();
    }
    UpdateLogRange();
}

bool CVScalePane::SetRange(double min, double max) {
    if (m_bNoData || !(min < max)) return false;
    m_scale.dMin = min;
    m_scale.dMax = max;
    m_scale.dRange = max - min;
    UpdateLogRange();
    m_bPartOfData = false;
    KeepRange();
    m_pane.StoreScale();
    return true;
}

bool CVScalePane::CompressScale(double delta) {
    if (delta == 0) return false;
    const double max = m_scale.dMax - delta;
    double min = m_scale.dMin + delta;
    if (m_bLog && min < 0.001 && min < max / 50) min = max / 50;
    return SetRange(min, max);
}

bool CVScalePane::Scroll(double delta) {
    if (m_bAutoScale || delta == 0) return false;
    double min = m_scale.dMin - delta;
    const double max = m_scale.dMax - delta;
    if (m_bLog) { // the same height in logarithms
        if (max <= 0) return false;
        min = std::pow(10, Log(max) - m_logRange);
    }
    return SetRange(min, max);
}

void CVScalePane::ScrollPercent(int percent) {
    SetAutoScale(false);
    if (IsRangeDue()) ReScale(); // a quick hand means the new symbol, not the range of the one before
    if (Scroll(percent * m_scale.dRange / 100)) m_pane.Invalidate();
}

void CVScalePane::SetLog(bool log) {
    m_bLog = m_bLogWanted = log;
    SetDirty(ChartChange::kScale);
}

void CVScalePane::SetAutoScale(bool on) {
    m_bAutoScale = on;
    Refresh(false);
}

void CVScalePane::Refresh(bool force) {
    m_bPartOfData |= force;
    if (m_bAutoScale || force)
        SetDirty(ChartChange::kScale);
    else
        Invalidate(); // the range stays, but its markers are those of the bars in sight
}

// While data arrive the range only grows; it shrinks when the scale is refreshed. One that is set by hand stays, once it has all data.
bool CVScalePane::NeedsRescale(const ScaleInfo& info, bool loading) {
    const bool partOfData = std::exchange(m_bPartOfData, m_bPartOfData && loading), follows = m_bAutoScale || partOfData;
    const bool sameType = info.pricetype == m_scale.pricetype; // a new symbol's becomes known behind its first bars
    const bool holds = m_scaleRequested.dMax >= info.dMax && m_scaleRequested.dMin <= info.dMin;
    if (!m_bNoData && sameType && (holds || !follows)) return false;
    m_scale.pricetype = info.pricetype;
    SetDirty(follows || m_bNoData ? ChartChange::kScale : ChartChange::kLabels);
    return true;
}

VScaleState CVScalePane::GetState() const { return {m_logMin, m_logMax, m_logRange, m_scale, m_bAutoScale}; }

bool CVScalePane::ApplyState(const VScaleState& state) {
    const bool log = m_bLogWanted && !HasNegativePrices();
    if (!(state.info.dMin < state.info.dMax) || (log && state.info.dMin <= 0)) return false; // zero lies infinitely deep there
    m_bLog = log;
    m_scale = state.info;
    m_scale.dRange = m_scale.dMax - m_scale.dMin;
    m_logMin = state.logMin;
    m_logMax = state.logMax;
    m_logRange = state.logRange;
    if (!(m_logRange > 0)) UpdateLogRange();
    m_bNoData = m_bPartOfData = false;
    UpdateHeight();
    KeepRange();
    return true;
}

std::string CVScalePane::DumpScaleInfo() const {
    return Format("dMax=%g\ndMin=%g\ndRange=%g\niExtraPixMax=%d\niExtraPixMin=%d\npricetype=%s\n", m_scale.dMax, m_scale.dMin,
                  m_scale.dRange, m_scale.iExtraPixMax, m_scale.iExtraPixMin, PriceTypeToText(m_scale.pricetype));
}

void CVScalePane::OnSize(int, int cy) {
    m_nPaneHeight = std::max(cy, 1);
    UpdateHeight();
    SetDirty(m_bAutoScale ? ChartChange::kScale : ChartChange::kLabels);
}

// Dragging

void CVScalePane::OnLButtonDown(UINT, CPoint point) {
    if (!m_pane.IsBarPane()) return;
    CaptureMouse();
    m_yDrag = point.y;
    if (m_view.GetWnd()) SetCursor(LoadStandardCursor(IDC_SIZENS));
}

void CVScalePane::OnMouseMove(UINT, CPoint point) {
    if (!HasCapture() || point.y == m_yDrag) return;
    if (m_bAutoScale) {
        m_view.m_nAutoScale = 0;
        SetAutoScale(false);
    }
    if (!CompressScale(ValueFromY(point.y - m_rect.top) - ValueFromY(m_yDrag - m_rect.top))) return;
    m_yDrag = point.y;
    m_pane.Invalidate();
}

void CVScalePane::OnLButtonUp(UINT, CPoint) { ReleaseMouse(); }

// Labels

namespace {

struct Steps {
    int64_t major, minor; // in units of the price type
};

int64_t FinerStep(int64_t step, bool fractions) { // 50, 20, 10, 5 ...
    int64_t decade = 1;
    while (decade * 10 <= step) decade *= 10;
    return std::max<int64_t>(!fractions && step == 5 * decade ? 2 * decade : step / 2, 1);
}

// Round steps, the nearest to the wanted one, but not so coarse that labels are missing in a low pane.
Steps ChooseSteps(int64_t wanted, int64_t range, bool fractions) {
    static constexpr int64_t kDecimal[] = {1, 2, 5, 10};
    static constexpr int64_t kFractional[] = {64, 128, 256, 512, 1024, 1280};
    const std::span<const int64_t> steps = fractions ? std::span<const int64_t>(kFractional) : kDecimal;
    int64_t decade = 1, step = steps[0], before = 0;
    while (decade < 100'000'000'000'000 && decade * steps.back() < wanted) decade *= 10;
    for (const int64_t next : steps) {
        step = decade * next;
        if (step >= wanted) break;
        before = step;
    }
    if (before && step - wanted >= wanted - before) step = before;
    if (!fractions && step * 2 > range) step = FinerStep(step, false);
    if (!fractions) return {step, step / 2};
    while (step > 1 && step * 3 > range) step /= 2;
    return {step, step / 4 % 256 == 0 ? step / 4 : step / 2};
}

} // namespace

// What tells an indicator's labels apart: between 0.001 and 0.002 lies 0.0015.
size_t CVScalePane::DecimalsOf(int64_t step) const {
    size_t decimals = 6;
    for (; decimals > 0 && step % 10 == 0; step /= 10) --decimals;
    return std::max(decimals, m_pane.LeastDecimals());
}

void CVScalePane::BuildLabels(CDC& dc) {
    TEXTMETRIC metrics;
    if (m_bNoData || m_nHeight <= 0 || !dc.GetTextMetrics(metrics) || metrics.tmHeight <= 0) return;
    constexpr size_t kMostLines = 1000;
    const uint8_t type = m_scale.pricetype;
    const double unit = PriceTypeFactor(type);
    const auto units = [&](double value) { return int64_t(std::clamp(value / unit, -1e16, 1e16)); };
    const int64_t max = units(m_scale.dMax), min = units(m_scale.dMin), range = units(m_scale.dRange);
    const double count = m_nHeight / (metrics.tmHeight * 5.0) + 1;
    const Steps steps = ChooseSteps(int64_t(double(range) / count + 0.5), range, IsFractionalPriceType(type));

    const int half = (metrics.tmHeight + 1) / 2;
    const int lowest = m_rect.bottom - (m_bLog ? metrics.tmHeight : 0); // above "LOG"
    int free = m_rect.top;
    int64_t step = steps.major, value = max / step * step + step;
    const auto toNext = [&] {
        if (m_bLog && value <= 2 * step) step = FinerStep(step, IsFractionalPriceType(type)); // small values have much room there
        value = m_bLog ? (value - 1) / step * step : value - step;
    };
    for (int passes = 0; value >= min && passes < 100'000 && m_majorGrid.size() < kMostLines; ++passes, toNext()) {
        if (m_bLog && value <= 0) break;
        const int y = m_rect.top + YFromValue(double(value) * unit);
        if (y < m_rect.top) continue;
        if (m_bLog && !m_majorGrid.empty() && y < m_majorGrid.back() + metrics.tmHeight) continue;
        m_majorGrid.push_back(y);
        const CRect rect(m_rect.left + 1, y - half, m_rect.right, y - half + metrics.tmHeight);
        if (rect.top < free || rect.bottom > lowest) continue; // would be cut off, or cover the one above
        std::string text = type == kMillionths ? IndicatorText(double(value) * unit, DecimalsOf(step)) : PriceToText64(value, type);
        Label label{.text = m_view.WithDecimals(std::move(text), type), .rect = rect};
        if (!m_view.m_bLeadingZeros) StripLeadingZeros(label.text);
        m_labels.push_back(std::move(label));
        free = rect.bottom + 1;
    }

    if (steps.minor > 0)
        for (value = max / steps.minor * steps.minor; value >= min && m_minorGrid.size() < kMostLines; value -= steps.minor) {
            const int y = m_rect.top + YFromValue(double(value) * unit);
            if (y >= m_rect.bottom - 3) break;
            if (y > m_rect.top + 3) m_minorGrid.push_back(y);
        }
    for (int y = m_rect.top; y < m_rect.bottom && m_fineGrid.size() < kMostLines; y += 3) m_fineGrid.push_back(y);
}

// Markers

void CVScalePane::SetMarker(Marker& marker, const Marker& value) {
    if (marker == value) return;
    marker = value;
    Invalidate();
}

// An average of prices in 32nds has six decimals, the last of which would be cut in the middle.
static void DropDecimalsWithoutRoom(std::string& text) {
    constexpr size_t kMostCharacters = 9; // a scale is as wide as so many digits
    const size_t point = text.find('.');
    if (point == std::string::npos || text.size() <= kMostCharacters) return;
    text.resize(std::max(kMostCharacters, point));
    if (text.back() == '.') text.pop_back();
}

CVScalePane::Label CVScalePane::PlaceMarker(double value, std::string text, COLORREF textColor, COLORREF backColor) const {
    if (!m_view.m_bLeadingZeros) StripLeadingZeros(text);
    DropDecimalsWithoutRoom(text);
    const int height = m_view.m_sizeVScale.cy;
    const int top = std::max(std::min(m_rect.top + YFromValue(value) - height / 2, m_rect.bottom - height), m_rect.top);
    return {std::move(text), textColor, backColor, {m_rect.left + 1, top, m_rect.right, top + height}};
}

// They keep the order of their values. The first one, the price, stays in its row unless the others need that room at an edge.
void CVScalePane::SpreadMarkers(std::vector<Label>& markers, const std::vector<double>& values) const {
    std::vector<size_t> fromTop(markers.size());
    std::iota(fromTop.begin(), fromTop.end(), 0);
    std::ranges::stable_sort(fromTop, std::greater(), [&](size_t i) { return values[i]; });
    const auto pushDown = [&](auto from, int free) {
        for (; from != fromTop.end(); free = markers[*from++].rect.bottom)
            markers[*from].rect.OffsetRect(0, std::max(free - markers[*from].rect.top, 0));
    };
    const auto pushUp = [&](auto behind, int free) {
        for (; behind != fromTop.begin(); free = markers[*behind].rect.top) {
            CRect& rect = markers[*--behind].rect;
            rect.OffsetRect(0, std::min(free - rect.bottom, 0));
        }
    };
    if (!markers.empty()) pushUp(std::ranges::find(fromTop, 0u), markers.front().rect.top);
    pushDown(fromTop.begin(), m_rect.top);
    pushUp(fromTop.end(), m_rect.bottom);
}

// A currency over a share.
static bool KeepsDecimals(const CDataPane& pane, const ChartHost& view, int marker) {
    if (pane.IsBarPane() && view.m_bShowPriceLabel) --marker;
    const CStudy* study = marker >= 0 ? pane.Studies().FindInstance(marker) : nullptr;
    return study && study->KeepsDecimals(marker);
}

// Beside its neighbours' two decimals a value near zero would look the largest with its five.
size_t CVScalePane::SharedDecimals() const {
    double largest = 0, value;
    uint8_t type = 0;
    LinearTransform transform;
    for (int i = 0; i < m_pane.GetTotalInstances(); ++i)
        if (m_pane.GetInstanceValue(i, value, type, transform) && type == kMillionths) largest = std::max(largest, std::abs(value));
    return std::max(IndicatorDecimals(largest), m_pane.LeastDecimals());
}

std::vector<CVScalePane::Label> CVScalePane::BuildMarkers() const {
    std::vector<Label> markers;
    if (m_bNoData) return markers;
    std::vector<double> values;
    const auto fit = [&](std::string& text, uint8_t type) { // to the chart's symbol
        if (m_pane.HasPriceValues()) m_view.ShortenPriceText(text);
        text = m_view.WithDecimals(text, type);
    };
    const int count = m_pane.GetTotalInstances(), room = m_rect.Height() / std::max(m_view.m_sizeVScale.cy, 1);
    const size_t decimals = m_pane.IsBarPane() ? 0 : SharedDecimals();
    for (int i = 0; i < count && int(markers.size()) < room; ++i) {
        double value;
        uint8_t type = 0;
        LinearTransform transform;
        if (!m_pane.GetInstanceValue(i, value, type, transform)) continue;
        COLORREF text = 0xFFFFFF, back = 0xC0C0C0;
        m_pane.GetLegendColors(i, text, back);
        values.push_back(transform.Apply(value));
        const bool ownDecimals = KeepsDecimals(m_pane, m_view, i), isFitted = values.back() != value;
        std::string price = type == kMillionths && !m_pane.IsBarPane()
                                ? IndicatorText(value, decimals)
                                : PriceDoubleToText(value, ownDecimals || isFitted ? type : NotationOf(type));
        if (!ownDecimals) fit(price, type);
        markers.push_back(PlaceMarker(values.back(), std::move(price), text, back));
    }
    SpreadMarkers(markers, values);
    if (!m_view.m_bCursorTracking) return markers;
    const auto place = [&](const Marker& marker, COLORREF back) {
        std::string text = PriceToText(marker.price, marker.type);
        fit(text, marker.type);
        markers.push_back(PlaceMarker(PriceToDouble(marker.price, marker.type), std::move(text), 0xFFFFFF, back));
    };
    if (m_view.m_bShowClickPriceLabel && m_click.shown) place(m_click, 0xA0A0A0);
    if (m_view.m_bShowCursorPriceLabel && m_cursor.shown && m_view.IsMouseInside() && m_pane.HasMouseVisited()) place(m_cursor, 0x707070);
    return markers;
}

void CVScalePane::UpdateMarkers() {
    if (BuildMarkers() != m_markers) Invalidate();
}

// Drawing

int CVScalePane::GetMaxLabelWidth(CDC& dc) const {
    int width = 0;
    for (const std::vector<Label>* list : {&m_labels, &m_markers})
        for (const Label& label : *list) width = std::max(width, dc.GetTextExtent(label.text).cx);
    return width;
}

int CVScalePane::GetIndent(CDC& dc) const { return std::clamp((m_rect.Width() - 1 - GetMaxLabelWidth(dc)) / 2, 1, 6); }

void CVScalePane::DrawLabels(CDC& dc) {
    const COLORREF text = dc.GetTextColor(), back = dc.GetBkColor();
    const std::vector<Label> before = std::exchange(m_markers, BuildMarkers());
    const auto isCutOff = [&](const Label& marker) {
        return !dc.RectVisible(marker.rect) || marker.rect.top < m_rectData.top || marker.rect.bottom > m_rectData.bottom;
    };
    if (m_markers != before && !dc.IsPrinting() && (std::ranges::any_of(before, isCutOff) || std::ranges::any_of(m_markers, isCutOff)))
        Invalidate(); // they have changed also where this paint doesn't reach
    dc.FillSolidRect({m_rect.left, m_rect.top, m_rect.left + 1, m_rect.bottom}, MixColors(back, text, 18));

    TEXTMETRIC metrics;
    dc.GetTextMetrics(metrics);
    dc.SetTextAlign(TA_LEFT | TA_BASELINE);
    dc.SetBkMode(TRANSPARENT);
    const int indent = GetIndent(dc);
    const auto draw = [&](const Label& label) {
        const int top = label.rect.top + (label.rect.Height() - metrics.tmHeight) / 2;
        dc.ExtTextOut(label.rect.left + indent, top + metrics.tmAscent, ETO_CLIPPED, &label.rect, label.text);
    };
    const auto isFree = [&](const CRect& rect) { // no halves of digits beside a marker
        CRect common;
        return std::none_of(m_markers.begin(), m_markers.end(),
                            [&](const Label& marker) { return common.IntersectRect(marker.rect, rect); });
    };
    for (const Label& label : m_labels)
        if (isFree(label.rect)) draw(label);
    if (m_bLog && isFree({m_rect.left, m_rect.bottom - metrics.tmHeight, m_rect.right, m_rect.bottom})) {
        dc.SetTextAlign(TA_RIGHT | TA_BASELINE);
        dc.TextOut(m_rect.right - 3, m_rect.bottom - 3, "LOG");
        dc.SetTextAlign(TA_LEFT | TA_BASELINE);
    }
    for (const Label& marker : m_markers) {
        dc.FillSolidRect(marker.rect, marker.backColor);
        dc.SetTextColor(marker.textColor);
        draw(marker);
    }
}
