// How much of the visible bars' volume was traded at each price, as lines from the left edge.
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyInstance.h"

namespace {
using namespace study;

struct VolumeAtPrice {
    COLORREF color = RGB(0, 0, 128);
    int percent = 50; // of the chart's width, for the longest line
    int spacing = 4, width = 1;
    bool hidden = false;
};

constexpr int kWidestSpacing = 20;

// The chart's own bars are asked for once more, as only a set of its own tells the study of their changes.
StudyPlan Plan(const VolumeAtPrice&, const std::string& symbol) {
    return {.title = "Volume At Price", .requests = {symbol}, .reachesWholePane = true};
}

class VolumeProfile : public StudyInstance {
public:
    using StudyInstance::StudyInstance;

    void Draw(CDC& dc, bool selected) override {
        const VolumeAtPrice& s = Shown<VolumeAtPrice>();
        m_lines.clear();
        if (!ReadBars()) return;
        const int spacing = std::clamp(s.spacing, 1, kWidestSpacing);
        const int lowestRow = FillBins(spacing);
        const double most = m_bins.empty() ? 0 : std::ranges::max(m_bins);
        if (!(most > 0)) return;

        const CRect& pane = m_pane.GetRect();
        const CHScalePane& columns = *m_pane.GetHScale();
        const int left = columns.XFromIndex(m_firstRecord), span = columns.XFromIndex(m_lastRecord) - left;
        const double longest = span * std::clamp(s.percent, 1, 100) / 100.0;
        CPen pen(PS_SOLID, PenWidth(s.width, selected), s.color);
        const CSelect select(dc, pen);
        int y = pane.top + lowestRow;
        for (const double volume : m_bins) { // the volume of a difference may be negative
            const CRect& line =
                m_lines.emplace_back(pane.left + left, y, pane.left + left + int(longest * std::max(volume, 0.0) / most), y);
            dc.MoveTo(line.left, y);
            dc.LineTo(line.right, y);
            y -= spacing;
        }
    }

    std::optional<int> DistanceTo(CPoint point) const override {
        constexpr int kNearest = 4; // the lines lie behind the whole chart: a curve that lies nearer comes first
        std::optional<int> least;
        for (const CRect& line : m_lines) {
            if (IsHidden() || point.x < line.left || point.x > line.right) continue;
            const int distance = std::max(std::abs(point.y - line.top), kNearest);
            least = std::min(distance, least.value_or(distance));
        }
        return least;
    }

private:
    struct Bar {
        double low, high, volume;
    };

    bool ReadBars() {
        const TRecordSet* set = Set();
        const CTRecordSetLocker lock(set);
        int32_t last = 0;
        m_bars.clear();
        if (!set || !set->GetRecRange(&m_firstRecord, &last)) return false;
        const auto fieldOrClose = [&](const char* name) { return set->GetFieldIx(set->GetFieldIx(name) >= 0 ? name : "Close"); };
        const int16_t low = fieldOrClose("Low"), high = fieldOrClose("High"), volume = set->GetFieldIx("Volume");
        for (int32_t record = m_firstRecord; record <= last; ++record) {
            Bar bar;
            if (!set->GetRecDouble(record, low, &bar.low) || !set->GetRecDouble(record, high, &bar.high)
                || !set->GetRecDouble(record, volume, &bar.volume))
                continue;
            m_bars.push_back(bar);
            m_lastRecord = record;
        }
        return !m_bars.empty();
    }

    // A bar spreads its volume evenly over the bins from its low to its high. Only those within the pane are kept, as a stretched scale has
    // millions. Answers the row of the first of them.
    int FillBins(int spacing) {
        const CVScalePane& scale = *m_pane.GetVScale();
        const double lowest = std::ranges::min(m_bars, {}, &Bar::low).low, highest = std::ranges::max(m_bars, {}, &Bar::high).high;
        const int bottom = scale.YFromValue(lowest), top = scale.YFromValue(highest);
        const int lastBin = std::max((bottom - top) / spacing, 1);
        const int firstShown = std::max((bottom - m_pane.GetRect().Height()) / spacing, 0), lastShown = std::min(bottom / spacing, lastBin);
        m_bins.assign(size_t(std::max(lastShown - firstShown + 1, 0)), 0);

        const auto level = [log = scale.IsLogScale() && lowest > 0](double price) { return log ? std::log(price) : price; };
        const double base = level(lowest), height = level(highest) - base;
        const auto binOf = [&](double price) {
            return height > 0 ? int(std::clamp((level(price) - base) / height, 0.0, 1.0) * lastBin) : 0;
        };
        for (const Bar& bar : m_bars) {
            const int from = binOf(bar.low), to = binOf(bar.high);
            for (int bin = std::max(from, firstShown); bin <= std::min(to, lastShown); ++bin)
                m_bins[size_t(bin - firstShown)] += bar.volume / (to - from + 1);
        }
        return bottom - firstShown * spacing;
    }

    std::vector<Bar> m_bars; // both are kept only for their memory
    std::vector<double> m_bins;
    std::vector<CRect> m_lines; // as they were drawn last
    int32_t m_firstRecord = 0, m_lastRecord = 0;
};

std::string ListLabel(const VolumeAtPrice& s) { return Format("%d,%d,%d", s.percent, s.spacing, s.width); }

StudyKind Kind() {
    using S = VolumeAtPrice;
    const auto percent = [](int least) { return Number(2056, "Width as % of Window:", &S::percent, least, 100).Spin(1041); };
    const Settings rows = {
        Group("Settings"),
        StudySetting(2, percent(5)).OnPage(percent(1)),
        {1, Color(1101, &S::color)},
        {3, Number(2064, "Distance Between Line Centers:", &S::spacing, 1, kWidestSpacing).Spin(1042)},
        {4, Thickness(1036, 1043, &S::width, "Line Thickness:").SpinRange(1, kWidestSpacing)},
        {5, Hidden(&S::hidden)},
    };
    return {.settings = {S(), kKeptWhenMissing, rows},
            .plan = Plan,
            .dialog = {1677, "Volume At Price Histogram"},
            .pages = {{{1680, "Volume At Price (VAP)"}}},
            .list = {{.dialog = {1678, "Volume At Price Histograms"},
                      .listBox = 1145,
                      .label = ListLabel,
                      .swatch = &S::color,
                      .hidden = &S::hidden}},
            .instance = InstanceOf<VolumeProfile>};
}
const StudyKindMaker s_volumeAtPrice(kVolumeAtPriceStudy, Kind);

} // namespace
