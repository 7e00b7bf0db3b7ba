#include "ravolt/studies/StudyInstance.h"

#include "ECommon/EPrice.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/MixColors.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Figures.h"

#include <algorithm>
#include <cmath>
#include <utility>

std::unique_ptr<StudyInstance> MakeStudyInstance(const StudyKind& kind, CDataPane& pane, StudySettings settings) {
    return (kind.instance ? kind.instance : InstanceOf<StudyInstance>)(kind, pane, std::move(settings));
}

StudyInstance::StudyInstance(const StudyKind& kind, CDataPane& pane, StudySettings settings)
    : m_kind(kind), m_pane(pane), m_settings(settings), m_shown(std::move(settings)) {}

const StudyPlan& StudyInstance::Plan() const {
    constexpr COLORREF kFactoryLevel = 0;
    constexpr int kRecedePercent = 60;
    const ChartSettings& chart = m_pane.GetView();
    const std::array colors{chart.m_crBack, chart.m_crText, chart.m_crUp, chart.m_crDown};
    if (m_plannedColors != colors) {
        m_shown = m_kind.settings.WithScreenColors(chart, m_settings);
        m_kind.settings.HoldToLimits(m_shown);
        m_plan = m_kind.plan(m_shown, m_symbol);
        for (StudyLevel& level : m_plan.levels)
            if (level.color == ScreenShade(kFactoryLevel, chart.m_crBack))
                level.color = MixColors(chart.TextColor(), chart.m_crBack, kRecedePercent);
        m_plannedColors = colors;
    }
    return m_plan;
}

bool StudyInstance::IsHidden() const { return m_kind.list && m_kind.list->IsHidden(m_settings); }

bool StudyInstance::SetHidden(bool hidden) {
    if (!m_kind.list || !m_kind.list->hidden || IsHidden() == hidden) return false;
    m_kind.list->hidden.Set(m_settings.Record(), int64_t(hidden));
    m_plannedColors.reset();
    return true;
}

// Data

void StudyInstance::Request(const std::string& expression, bool tickChart) {
    constexpr int kMostExtraRecords = 25'000; // the longest offset of any dialog, whatever a file says
    const size_t comma = FindTopLevelComma(expression);
    if (comma == std::string::npos) return;
    const bool tellsRefusal = std::exchange(m_tellsRefusal, false);
    m_feeds.clear();
    m_symbol = expression.substr(0, comma);
    m_plannedColors.reset();
    if (tickChart || IsHidden()) return;

    const StudyPlan& plan = Plan();
    const int extra = std::clamp(plan.offset, 0, kMostExtraRecords) + std::clamp(plan.warmUp, 0, kMostExtraRecords);
    const auto notice = [this](int32_t first, int32_t last) { OnRecSetChange(first, last); };
    for (const std::string& request : plan.requests)
        m_feeds.push_back(std::make_unique<StudyFeed>(m_pane, request + expression.substr(comma), extra, tellsRefusal, notice));
}

void StudyInstance::OnRecSetChange(int32_t first, int32_t last) {
    const StudyPlan& plan = Plan();
    const CHScalePane& scale = *m_pane.GetHScale();
    // Trades only widen the scale. History may also narrow it, as it may have been made for a pane without values.
    const int64_t oldestLive = int64_t(scale.GetNewestIndex()) - 1 + std::min(plan.offset, 0);
    if (first < oldestLive) m_pane.RefreshAll();

    int margin = 1; // records that a wide pen reaches
    for (const StudyCurve& curve : plan.curves) margin = std::max(margin, 1 + PenWidth(curve.width, true) / scale.GetBarSpacing());
    if (first == kNoRecord || plan.reachesWholePane) {
        first = scale.XToBarIndex(0);
        last = scale.XToBarIndex(m_pane.GetRect().Width());
    }
    m_pane.GetView().StudyChanged(m_pane, first - margin, last + margin);
}

TRecordSet* StudyInstance::Set(size_t request) const {
    if (Plan().requests.empty()) return IsHidden() ? nullptr : m_pane.GetTRecordSet();
    return request < m_feeds.size() ? m_feeds[request]->Set() : nullptr;
}

StudyInstance::Source StudyInstance::SourceOf(const StudyCurve& curve) const {
    TRecordSet* set = Set(curve.request);
    return set ? Source{set, set->GetFieldIx(curve.field.c_str())} : Source{};
}

std::optional<double> StudyInstance::Source::At(int32_t record) const {
    const CTRecordSetLocker lock(set);
    double value;
    return set && set->GetRecDouble(record, field, &value) ? std::optional(value) : std::nullopt;
}

// Drawing

int StudyInstance::PenWidth(int stored, bool selected) {
    constexpr int kWidest = 100;
    return GetSelectedLineWidth(std::clamp(stored, 1, kWidest), selected);
}

void StudyInstance::Draw(CDC& dc, bool selected) {
    const StudyPlan& plan = Plan();
    for (const StudyLevel& level : plan.levels)
        if (level.shown) m_pane.DrawLevelLine(dc, level.value, level.color, PenWidth(level.width));

    std::vector<const StudyCurve*> drawn;
    for (const StudyCurve& curve : plan.curves)
        if (curve.uses & StudyCurve::kDrawn) drawn.push_back(&curve);
    std::ranges::stable_sort(drawn, std::greater(), &StudyCurve::depth);
    for (const StudyCurve* curve : drawn) DrawCurve(dc, *curve, selected);
}

void StudyInstance::DrawCurve(CDC& dc, const StudyCurve& curve, bool selected) {
    const auto [set, field] = SourceOf(curve);
    if (field < 0) return;
    if (curve.painter) return curve.painter(m_pane, dc, set, field);
    LinearTransform map = MapOf(curve);
    map.m_dScale *= curve.factor;
    const COLORREF inverted = selected ? Plan().invertedWhenSelected : 0;
    m_pane.DrawFieldCurve(dc, nullptr, set, field, ValidPenStyle(curve.style), curve.color ^ inverted,
                          curve.fallingColor.value_or(curve.color) ^ inverted, PenWidth(curve.width, selected), map);
}

std::function<std::optional<CPoint>(int32_t)> StudyInstance::PlacesOf(const StudyCurve& curve) const {
    return [this, factor = curve.factor, source = SourceOf(curve), map = MapOf(curve)](int32_t record) -> std::optional<CPoint> {
        const auto value = source.At(record);
        if (!value) return {};
        return CPoint(m_pane.GetHScale()->XFromIndex(record), m_pane.GetVScale()->YFromValue(map.Apply(*value * factor)));
    };
}

std::optional<int> StudyInstance::DistanceTo(CPoint point) const {
    const CPoint place = m_pane.ToPanePoint(point);
    const int32_t record = m_pane.GetHScale()->XToBarIndex(place.x);
    std::optional<int> least;
    for (const StudyCurve& curve : Plan().curves) {
        if (!(curve.uses & StudyCurve::kHit)) continue;
        const auto placeOf = PlacesOf(curve);
        const auto here = placeOf(record);
        if (!here) continue;
        int distance = std::abs(here->y - place.y);
        const bool isLine = (curve.uses & StudyCurve::kDrawn) && !curve.painter;
        for (const int32_t next : {record - 1, record + 1}) // a steep line is far from its values
            if (const auto there = isLine ? placeOf(next) : std::nullopt)
                distance = std::min(distance, int(std::lround(DistanceToSegment(place, *here, *there))));
        least = std::min(distance, least.value_or(distance));
    }
    return least;
}

// From one bar to the next, as far as the pane shows it. Its height doesn't count: the scale stretches what is left at the edge.
static int LengthInSight(const CDataPane& pane, CPoint from, CPoint to) {
    CRect piece(std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1, std::max(from.y, to.y) + 1), shown;
    piece.OffsetRect(pane.GetRect().TopLeft());
    if (!shown.IntersectRect(piece, pane.GetRect()) || pane.GetView().IsCovered(shown)) return 0;
    return std::max(1, piece.Width() * shown.Height() / piece.Height());
}

int StudyInstance::LengthInSight() const {
    const CHScalePane& columns = *m_pane.GetHScale();
    const int32_t end = columns.XToBarIndex(m_pane.GetRect().Width());
    int longest = 0;
    bool hasValues = false;
    for (const StudyCurve& curve : Plan().curves) {
        if (!(curve.uses & StudyCurve::kHit)) continue;
        const auto placeOf = PlacesOf(curve);
        std::optional<CPoint> last;
        int length = 0;
        for (int32_t record = columns.XToBarIndex(0); record <= end; ++record) {
            const auto place = placeOf(record);
            if (!place) continue;
            length += ::LengthInSight(m_pane, last.value_or(*place), *place);
            last = place;
        }
        longest = std::max(longest, length);
        hasValues |= last.has_value();
    }
    const bool goesOnBeyondItsBars = longest && Plan().reachesWholePane;
    return hasValues && !goesOnBeyondItsBars ? longest : CStudy::kWhole;
}

// Values

std::optional<double> StudyInstance::LastValue(const StudyCurve& curve) const {
    const auto [set, field] = SourceOf(curve);
    const CTRecordSetLocker lock(set);
    int32_t first = 0, last = 0;
    if (field < 0 || !set->GetRecRange(&first, &last)) return std::nullopt;
    if (Plan().offset > 0) last = std::min(last, m_pane.GetHScale()->GetNewestIndex()); // the line runs on into the blank bars
    double value;
    for (int64_t record = last; record >= first; --record)
        if (set->GetRecDouble(int32_t(record), field, &value)) return value * curve.factor;
    return std::nullopt;
}

std::optional<ValueRange> StudyInstance::RangeOf(const StudyCurve& curve) const {
    const auto [set, field] = SourceOf(curve);
    const CTRecordSetLocker lock(set);
    int32_t first = 0, last = 0;
    if (field < 0 || !set->GetRecRange(&first, &last)) return std::nullopt;
    first = std::max(first, last - std::max(m_pane.GetHScale()->ComputeNRecs(), 1) + 1);
    const double low = set->GetMinDoubleInField(first, last, field), high = set->GetMaxDoubleInField(first, last, field);
    if (low == 0 && high == 0) { // the extremes of no values are 0 too
        double value;
        while (first <= last && !set->GetRecDouble(first, field, &value)) ++first;
        if (first > last) return std::nullopt;
    }
    return ValueRange{low * curve.factor, high * curve.factor};
}

std::optional<ValueRange> StudyInstance::Range(const ScaleInfo&) const {
    const StudyPlan& plan = Plan();
    if (plan.fixedRange) return plan.range;
    std::optional<ValueRange> all;
    for (const StudyCurve& curve : plan.curves) {
        const auto values = curve.uses & StudyCurve::kScaled ? RangeOf(curve) : std::nullopt;
        if (!values) continue;
        const LinearTransform map = MapOf(curve);
        const double a = map.Apply(values->min), b = map.Apply(values->max);
        const ValueRange mapped{std::min(a, b), std::max(a, b)};
        all = all.value_or(mapped).With(mapped);
    }
    if (!all) return plan.range;
    return plan.fitRange ? plan.fitRange(*all) : all;
}

void StudyInstance::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const {
    for (const StudyCurve& curve : Plan().curves) AddCursorLabel(curve, record, labels);
}

void StudyInstance::AddCursorLabel(const StudyCurve& curve, int32_t record, std::vector<CursorLabel>& labels) const {
    const Source source = curve.cursorTitle.empty() ? Source() : SourceOf(curve);
    if (source.field < 0) return;
    const uint8_t type = source.set->GetPriceType(source.field);
    const bool isFitted = MapOf(curve).Apply(1) != 1;
    CursorLabel& label = labels.emplace_back().SetTitle(curve.cursorTitle);
    label.SetPriceType(KeepsDecimals() || isFitted ? type : m_pane.GetVScale()->NotationOf(type));
    label.SetBackColor(m_pane.GetChartBackColor()).SetTextColor(curve.color);
    if (const auto value = source.At(record)) label.SetDoubleValue(*value * curve.factor).FormatDouble();
    label.m_bKeepsDecimals = KeepsDecimals();
    label.MarkTextSet();
}
