#include "ravolt/studies/CurveStudy.h"

#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/StudyDefaults.h"

void CurveStudy::Append(StudySettings settings) { m_instances.push_back(MakeStudyInstance(m_kind, m_pane, std::move(settings))); }

void CurveStudy::LoadInstance(StreamData& stream) {
    StudySettings settings = UserDefaults(m_kind);
    m_kind.settings.InLayout().Read(stream, settings.Record());
    Append(std::move(settings));
}

std::string CurveStudy::GetTitle() const {
    return m_instances.empty() ? m_kind.plan(m_kind.settings.Factory(), "").title : m_instances.front()->Title();
}

// Drawing

void CurveStudy::DrawBackground(CDC& dc) {
    for (const auto& instance : m_instances)
        if (!instance->IsHidden()) instance->DrawBackground(dc);
}

void CurveStudy::Draw(CDC& dc) {
    const int selected = dc.IsPrinting() ? -1 : m_pane.Studies().SelectedInstance(*this);
    for (size_t i = 0; i < m_instances.size(); ++i)
        if (!m_instances[i]->IsHidden()) m_instances[i]->Draw(dc, int(i) == selected);
}

void CurveStudy::DrawForeground(CDC& dc) {
    for (const auto& instance : m_instances)
        if (!instance->IsHidden()) instance->DrawForeground(dc);
}

bool CurveStudy::TakeRefitted() {
    bool refitted = false;
    for (const auto& instance : m_instances) refitted |= instance->TakeRefitted();
    return refitted;
}

void CurveStudy::Hover(std::optional<CPoint> mouse) {
    for (const auto& instance : m_instances)
        if (instance->Hover(instance->IsHidden() ? std::nullopt : mouse)) mouse.reset(); // one line at most is marked
}

// The scale

void CurveStudy::GetValueRange(double& max, double& min, const ScaleInfo& scale) const {
    std::optional<ValueRange> all;
    for (const auto& instance : m_instances)
        if (const auto range = instance->IsHidden() ? std::nullopt : instance->Range(scale)) all = all.value_or(*range).With(*range);
    if (!all) return;
    max = all->max;
    if (all->min != 0 || !m_pane.IsBarPane()) min = all->min; // over prices, 0 is an indicator's way to say that it has no value
}

int CurveStudy::GetExtraPixMin() const {
    return !m_instances.empty() && m_instances.front()->Plan().standsOnBottom ? 0 : CStudy::GetExtraPixMin();
}

uint8_t CurveStudy::GetPriceType() const {
    for (const auto& [instance, curve] : Markers())
        if (const auto [set, field] = instance->SourceOf(*curve); field >= 0) return set->GetPriceType(field);
    return 0;
}

// Data

void CurveStudy::Request(const std::string& expr, bool tickChart) {
    for (const auto& instance : m_instances) instance->Request(expr, tickChart);
}

template <class Visit> void CurveStudy::ForEachFeed(Visit visit) const {
    for (const auto& instance : m_instances)
        for (const auto& feed : instance->Feeds()) visit(*feed);
}

void CurveStudy::SetNRecs(int nRecs) {
    ForEachFeed([&](StudyFeed& feed) { feed.SetNRecs(nRecs); });
}

void CurveStudy::Scroll(int32_t delta) {
    ForEachFeed([&](StudyFeed& feed) { feed.Scroll(delta, true); });
}

// The bars are in the middle of their report, which reaches the indicators by itself.
void CurveStudy::Slide(int32_t count) {
    ForEachFeed([&](StudyFeed& feed) { feed.Scroll(count, false); });
}

bool CurveStudy::IsRequestPending() const {
    bool pending = false;
    ForEachFeed([&](const StudyFeed& feed) { pending |= feed.Set() && feed.Set()->IsRequestPending(); });
    return pending;
}

// Markers and cursor lines

std::vector<CurveStudy::Marker> CurveStudy::Markers() const {
    std::vector<Marker> markers;
    for (const auto& instance : m_instances)
        for (const StudyCurve& curve : instance->Plan().curves)
            if (curve.uses & StudyCurve::kMarked) markers.push_back({instance.get(), &curve});
    return markers;
}

std::optional<CurveStudy::Marker> CurveStudy::FindMarker(int index) const {
    const std::vector<Marker> markers = Markers();
    return size_t(index) < markers.size() ? std::optional(markers[size_t(index)]) : std::nullopt;
}

bool CurveStudy::GetLastDouble(int index, double& value, uint8_t& priceType, LinearTransform& transform) const {
    const auto marker = FindMarker(index);
    const auto last = marker ? marker->instance->LastValue(*marker->curve) : std::nullopt;
    if (!last) return false;
    const auto [set, field] = marker->instance->SourceOf(*marker->curve);
    value = *last;
    priceType = set->GetPriceType(field);
    transform = marker->instance->MapOf(*marker->curve);
    return true;
}

bool CurveStudy::KeepsDecimals(int index) const {
    const auto marker = FindMarker(index);
    return marker && marker->instance->KeepsDecimals();
}

// Like the price's own marker: filled while it is the newest value, pale while the chart is scrolled back, grey without a service.
bool CurveStudy::GetLegendColors(int index, COLORREF& text, COLORREF& back) const {
    constexpr COLORREF kWhite = 0xFFFFFF, kGrey = 0x808080, kPale = 0xC0C0C0;
    const auto marker = FindMarker(index);
    if (!marker) return false;
    const COLORREF color = marker->curve->color;
    if (!Frame().IsReady())
        std::tie(text, back) = std::pair(kWhite, kGrey);
    else if (m_pane.GetCurve() && m_pane.GetHScale()->GetBarOffset() < 0)
        std::tie(text, back) = std::pair(ReadableOn(kPale, color), kPale);
    else
        std::tie(text, back) = std::pair(TextOnBlock(color), color);
    return true;
}

void CurveStudy::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const {
    for (const auto& instance : m_instances) instance->AddCursorLabels(record, labels);
}
