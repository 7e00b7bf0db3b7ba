#include "ravolt/panes/ChartAxes.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <cmath>

ChartAxes::ChartAxes(const CDataPane& pane) : m_pane(pane) { m_measure.CreateCompatibleDC(); }

void ChartAxes::Update() {
    static uint64_t s_stamps = 0;
    const CHScalePane* columns = m_pane.GetHScale();
    m_set = columns ? m_pane.GetTRecordSet() : nullptr;
    Numbering numbering;
    Scale scale;
    double xOfBar0 = 0;
    if (m_set) {
        const CTRecordSetLocker lock(m_set);
        numbering = {m_pane.GetCurve()->GetNumbering(), m_pane.GetCurve()->m_bTick};
        if (numbering.ticks) {
            numbering.first = m_set->GetIndex(ETime::MinValue().GetValue(), nullptr);
            scale.last = m_set->GetIndex(ETime::MaxValue().GetValue(), nullptr);
            scale.lastTime = TimeOf(scale.last, TRecordSet::OpenTime);
        }
        numbering.firstTime = TimeOf(numbering.first, TRecordSet::OpenTime);
    }
    if (numbering.firstTime == ETime()) m_set = nullptr; // no tick has arrived yet
    if (m_set) {
        scale.rect = m_pane.GetRect();
        scale.spacing = columns->GetBarSpacing();
        xOfBar0 = scale.rect.left + columns->XFromIndex(columns->GetLastIndex()) - columns->GetLastIndex() * scale.spacing;
        scale.sheet = std::floor((scale.rect.left - xOfBar0) / kSheetStep);
        scale.yOf1 = m_pane.GetVScale()->ExactRow(1);
        scale.yOf10 = m_pane.GetVScale()->ExactRow(10);
        scale.log = m_pane.GetVScale()->IsLogScale();
        scale.priceType = m_pane.GetVScale()->GetPriceType();
    }
    scale.font = m_pane.GetView().m_lfChart;
    scale.ground = m_pane.GetChartBackColor();

    if (!m_font.IsValid() || !(scale.font == m_scale.font)) {
        m_font.CreateFontIndirect(scale.font);
        m_measure.SelectObject(&m_font);
        TEXTMETRIC metrics;
        m_measure.GetTextMetrics(metrics);
        m_textAscent = metrics.tmAscent;
    }
    if (scale.ground != m_scale.ground) m_readable.clear();
    if (m_set && !numbering.ticks && numbering.ofCurve != m_numbering.ofCurve && LandmarksStand()) m_numbering.ofCurve = numbering.ofCurve;
    if (!(numbering == m_numbering)) {
        m_numberingStamp = ++s_stamps;
        m_earliest = m_latest = {numbering.first, numbering.firstTime};
    }
    const bool sameSheet = numbering == m_numbering && scale == m_scale;
    if (!sameSheet) m_sheetStamp = ++s_stamps;
    if (!sameSheet || xOfBar0 != m_xOfBar0) m_pictureStamp = ++s_stamps;
    m_numbering = numbering;
    m_scale = scale;
    m_xOfBar0 = xOfBar0;
    m_sheetShift = int(xOfBar0 + scale.sheet * kSheetStep) - scale.rect.left;
    if (m_set && !sameSheet) m_surroundings = FindSurroundings();
}

Region ChartAxes::FindSurroundings() const {
    CRect sheet = Sheet();
    sheet.OffsetRect(m_sheetShift, 0);
    const auto height = [this](int row) { return HeightOf(m_pane.GetVScale()->ExactValue(row), m_scale.log); };
    return {{double(BarAt(sheet.left - kLongestLabel) - 1), double(BarAt(sheet.right + kLongestLabel) + 1)},
            Region::Span::Between(height(-kLongestLabel), height(sheet.Height() + kLongestLabel))};
}

// A series reports a reset after every request, so with each step of scrolling, but its bars seldom get other numbers. When the outermost
// ones that drawings know have kept their times, none has come or gone between them. Ticks share times, so they can't tell.
bool ChartAxes::LandmarksStand() const {
    const CTRecordSetLocker lock(m_set);
    return TimeOf(m_earliest.bar, TRecordSet::OpenTime) == m_earliest.time && TimeOf(m_latest.bar, TRecordSet::OpenTime) == m_latest.time;
}

void ChartAxes::WidenLandmarks(BarIndex bar) const {
    const auto markAt = [this](BarIndex at) { // the ends of the calendar have no time, and would tell nothing
        const ETime time = TimeOf(at, TRecordSet::OpenTime);
        return time != ETime() ? std::optional(Landmark{at, time}) : std::nullopt;
    };
    if (bar <= m_earliest.bar) m_earliest = markAt(bar - 1).value_or(m_earliest);
    if (bar >= m_latest.bar) m_latest = markAt(bar + 1).value_or(m_latest);
}

// ---- Times and bars

ETime ChartAxes::TimeOf(BarIndex bar, int which) const {
    constexpr BarIndex kFarthest = 1 << 30; // the record set adds its offset
    uint32_t time = 0;
    return std::abs(bar) < kFarthest && m_set->GetETime(int32_t(bar), which, &time) ? time : 0;
}

// For a time between two bars: the nearer one of its own day, else the next one. A point of a weekly chart has a Sunday's time, and belongs
// to the week that follows.
BarIndex ChartAxes::NearestBar(ETime time, BarIndex before) const {
    const ETime end = TimeOf(before, TRecordSet::CloseTime), next = TimeOf(before + 1, TRecordSet::OpenTime);
    if (time < end || next == ETime()) return before;
    const ETime lastMoment = m_numbering.ticks ? end : end - ETime(1);
    if (lastMoment.GetDate() != time.GetDate()) return before + 1;
    return next.GetDate() == time.GetDate() && next - time < time - end ? before + 1 : before;
}

BarIndex ChartAxes::FirstTickOf(ETime time) const {
    return time <= m_numbering.firstTime ? m_numbering.first : BarIndex(m_set->GetIndex(time.GetValue() - 1, nullptr)) + 1;
}

// Beyond the loaded ticks each unit of time counts as one.
BarIndex ChartAxes::BarOf(const CCharPoint& anchor) const {
    const ETime time = anchor.tm;
    if (m_numbering.ticks && time < m_numbering.firstTime) return m_numbering.first - BarIndex((m_numbering.firstTime - time).GetValue());
    if (m_numbering.ticks && time > m_scale.lastTime) return m_scale.last + BarIndex((time - m_scale.lastTime).GetValue());
    const CTRecordSetLocker lock(m_set);
    const BarIndex bar = m_set->GetIndex(time.GetValue(), nullptr);
    WidenLandmarks(bar);
    if (m_numbering.ticks && TimeOf(bar, TRecordSet::OpenTime) == time) return std::min(FirstTickOf(time) + anchor.rank, bar);
    return NearestBar(time, bar);
}

bool ChartAxes::MoveToBar(CCharPoint& anchor, BarIndex bar) const {
    const CTRecordSetLocker lock(m_set);
    int64_t time = 0, rank = 0;
    if (m_numbering.ticks && bar < m_numbering.first) {
        time = m_numbering.firstTime.GetValue() - (m_numbering.first - bar);
    } else if (m_numbering.ticks && bar > m_scale.last) {
        time = m_scale.lastTime.GetValue() + (bar - m_scale.last);
    } else {
        time = TimeOf(bar, TRecordSet::OpenTime).GetValue();
        if (m_numbering.ticks && time) rank = bar - FirstTickOf(uint32_t(time));
    }
    if (time < ETime::MinValue().GetValue() || time >= ETime::MaxValue().GetValue()) return false;
    anchor.tm = uint32_t(time);
    anchor.rank = int32_t(std::max<int64_t>(rank, 0));
    return true;
}

// So a drawing of minutes keeps its shape when it is moved by days. A time that would leave the new bar, as the 31st may, becomes its
// opening.
bool ChartAxes::MoveByBars(CCharPoint& anchor, BarIndex bars) const {
    const BarIndex from = BarOf(anchor), to = from + bars;
    CCharPoint opening = anchor, moved = anchor;
    if (!MoveToBar(opening, from) || !MoveToBar(anchor, to)) return false;
    moved.tm += anchor.tm - opening.tm;
    if (!m_numbering.ticks && BarOf(moved) == to) anchor.tm = moved.tm;
    return true;
}

// ---- Places

double ChartAxes::Y(double price) const {
    constexpr double kFar = 1e15; // so that products of places stay finite
    const double row = m_pane.GetVScale()->ExactRow(price);
    return m_scale.rect.top + (row > -kFar ? std::min(row, kFar) : -kFar);
}

BarIndex ChartAxes::BarAt(int x) const { return BarIndex(std::ceil((x - m_xOfBar0) / m_scale.spacing - 0.5)); }

double ChartAxes::MagnetPrice(BarIndex bar, int y, double price) const {
    constexpr int kReach = 8;
    const int style = m_pane.GetView().m_nChartStyle;
    if (!AllCharts().m_bMagnet || !m_pane.IsBarPane() || (style != kStyleBar && style != kStyleCandle)) return price;
    const TRecSetCurve& curve = *m_pane.GetCurve();
    const CTRecordSetLocker lock(m_set);
    for (const int16_t field : {curve.m_ixHigh, curve.m_ixLow, curve.m_ixOpen, curve.m_ixClose})
        if (double value; field >= 0 && m_set->GetRecDouble(int32_t(bar), field, &value) && std::abs(std::round(Y(value)) - y) <= kReach)
            return value;
    return price;
}

std::optional<CCharPoint> ChartAxes::AnchorAt(CPoint point) const {
    CCharPoint anchor;
    const BarIndex bar = BarAt(point.x);
    if (!MoveToBar(anchor, bar)) return {};
    anchor.pr = MagnetPrice(bar, point.y, m_pane.GetVScale()->ValueFromY(point.y - m_scale.rect.top));
    if (!std::isfinite(anchor.pr) || !CanShow(anchor.pr)) return {};
    return anchor;
}

double ChartAxes::MovedPrice(double price, int fromY, int toY) const {
    const CVScalePane& scale = *m_pane.GetVScale();
    const int from = fromY - m_scale.rect.top, to = toY - m_scale.rect.top;
    if (m_scale.log) return price * (scale.ExactValue(to) / scale.ExactValue(from));
    return price + (scale.ValueFromY(to) - scale.ValueFromY(from));
}

// ---- Looks

std::string DrawingPriceText(double price, uint8_t priceType) {
    constexpr double kMostUnits = 1e18;
    if (!(std::abs(price / PriceTypeFactor(priceType)) < kMostUnits)) return Format("%g", price);
    return PriceDoubleToText(price, priceType);
}

std::string ChartAxes::PriceText(double price) const {
    return m_pane.GetView().WithDecimals(DrawingPriceText(price, m_scale.priceType), m_scale.priceType);
}

bool ChartAxes::HasFractions() const { return IsFractionalPriceType(m_scale.priceType); }

COLORREF ChartAxes::Readable(COLORREF factoryColor, double contrast) const {
    const auto [known, isNew] = m_readable.try_emplace({factoryColor, contrast});
    const bool isText = contrast >= kTextContrast; // a note recedes from nothing
    if (isNew)
        known->second = isText ? ReadableOn(m_scale.ground, factoryColor, contrast) : ScreenShade(factoryColor, m_scale.ground, contrast);
    return known->second;
}
