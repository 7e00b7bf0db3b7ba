// The volume of the chart's own bars. The scale may cut off the few tall ones that would flatten the rest.
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyInstance.h"

namespace {
using namespace study;

struct Volume {
    COLORREF up = kBlack, down = kRed, clippedUp = kGreen, clippedDown = kBlue;
    bool report = true, clip = false;
    double clipFactor = 2; // of the root mean square
    int clipColoring = 0;
};

StudyPlan Plan(const Volume& s, const std::string&) {
    const auto paint = [=](CDataPane& pane, CDC& dc, TRecordSet* set, int16_t field) {
        const TRecSetCurve& bars = *pane.GetCurve();
        pane.DrawVolumeHistogram(dc, set, field, bars.m_ixOpen, bars.m_ixClose, s.up, s.down, s.clippedUp, s.clippedDown, s.clipColoring);
    };
    return {.title = "Volume",
            .curves = {StudyCurve("Volume", s.up).PaintedBy(paint).Reported(s.report, "Vol")},
            .standsOnBottom = true,
            .reachesWholePane = s.clip};
}

class VolumeBars : public StudyInstance {
public:
    using StudyInstance::StudyInstance;

    Source SourceOf(const StudyCurve&) const override { // ticks have another name for it
        const TRecSetCurve* bars = m_pane.GetCurve();
        return bars && bars->GetTRecordSet() ? Source{bars->GetTRecordSet(), bars->m_ixVolume} : Source{};
    }

    std::string Title() const override {
        const Volume& s = Shown<Volume>();
        const auto values = s.clip ? RangeOf(Curve()) : std::nullopt;
        const bool clipped = values && values->max > m_pane.GetVScale()->GetInfo().dMax;
        return clipped ? Format("Volume (Clipped at RMS(Vol)*%g)", s.clipFactor) : "Volume";
    }

    std::optional<ValueRange> Range(const ScaleInfo& scale) const override {
        const auto values = RangeOf(Curve());
        if (!values) return std::nullopt;
        const double limit = Shown<Volume>().clip ? ClipLevel() : 0;
        ValueRange range{std::min(values->min, 0.0), limit > 0 ? limit : std::max(values->max, 1.0)};
        for (const auto& study : m_pane.Studies().List()) {
            if (study->GetType() == kVolumeStudy) continue;
            ValueRange other = range;
            study->GetValueRange(other.max, other.min,
                                 {.dRange = range.max - range.min, .dMax = range.max, .dMin = range.min, .pricetype = scale.pricetype});
            range = range.With(other);
        }
        return range;
    }

private:
    const StudyCurve& Curve() const { return Plan().curves.front(); }

    double ClipLevel() const {
        const Source volumes = SourceOf(Curve());
        const CTRecordSetLocker lock(volumes.set);
        int32_t first = 0, last = -1;
        volumes.set->GetRecRange(&first, &last);
        double squares = 0, count = 0, volume;
        for (int32_t record = first; record <= last; ++record) {
            if (!volumes.set->GetRecDouble(record, volumes.field, &volume)) continue;
            squares += volume * volume;
            ++count;
        }
        const double level = std::sqrt(squares / count) * Shown<Volume>().clipFactor;
        return std::isfinite(level) ? level : 0;
    }
};

StudyKind Kind() {
    using S = Volume;
    constexpr UINT kClip = 2066;
    const auto factor = [](double least) { return Number(2065, "Factor:", &S::clipFactor, least, 4).If(kClip).Carried(); };
    const Settings rows = {
        Group("Bars"),
        StudySetting(1, Colour(1798, "Up:", &S::up), 0).LikeChart(&ChartSettings::m_crUp),
        StudySetting({2, 1}, Colour(1799, "Down:", &S::down), Fallback::Like(&S::up), kKept).LikeChart(&ChartSettings::m_crDown),
        {{2, 2}, Report(2043, "Volume", &S::report)},
        Group("Optional Clipping of Very Tall Bars"),
        {{2, 3, 1}, Check(kClip, "Limit Y Axis to RMS(vol) *", &S::clip)},
        StudySetting({2, 3, 2}, factor(0.1)).OnPage(factor(1)),
        Group("Coloring of Clipped Bars", 2076),
        {{2, 3, 5},
         Radio(&S::clipColoring,
               {{2070, "Same Colors as Unclipped"}, {2069, "Auto-Generate Subtle Contrasting Colors"}, {2071, "Use Distinct Colors:"}})
             .If(kClip)},
        {{2, 3, 3}, Colour(2067, "Clipped Up:", &S::clippedUp).If(kClip)},
        {{2, 3, 4}, Colour(2068, "Clipped Down:", &S::clippedDown).If(kClip)},
    };
    return {.settings = {S(), kKeptWhenMissing, rows},
            .plan = Plan,
            .dialog = {1597, "Volume"},
            .pages = {{{1610, "Volume"}}},
            .instance = InstanceOf<VolumeBars>};
}
const StudyKindMaker s_volume(kVolumeStudy, Kind);

} // namespace
