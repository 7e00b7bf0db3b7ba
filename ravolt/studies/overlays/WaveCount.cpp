// The wave count: a line through the swing points, the patterns that they form, and the prices at which new ones would be complete.
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/StudyInstance.h"
#include "ravolt/studies/overlays/WavePatterns.h"
#include "ravolt/studies/overlays/WaveSettings.h"

#include <cmath>

namespace {
using namespace waves;
using study::kAutomaticColor;
using S = WaveSettings;

constexpr char kTitle[] = "Quorvel\x99 Fibonacci Pattern Finder";

int RecordsOf(double screens, int recordsOfScreen) {
    constexpr double kMostScreens = 10;
    return screens > 0 ? int(recordsOfScreen * std::min(screens, kMostScreens)) : 0;
}

StudyPlan PlanWaves(const S& s, const std::string& symbol) {
    constexpr int kRecordsOfUsualScreen = 500;
    return {.title = kTitle,
            .requests = {Format("ZIG(%s,%s,%s,%d,%d)", symbol, GetPriceFieldName(s.highField), GetPriceFieldName(s.lowField), s.waveSize,
                                int(s.alternate))},
            .warmUp = RecordsOf(s.screensLeft, kRecordsOfUsualScreen),
            .curves = {StudyCurve("Max", s.laterals.color).Only(0), StudyCurve("Min", s.laterals.color).Only(0)}, // by side
            .reachesWholePane = true};
}

std::string LegLabel(double change) {
    constexpr int kMostDecimals = 4;
    int decimals = 1;
    for (double size = std::abs(change); size != 0 && size < 1 && decimals < kMostDecimals; size *= 10) ++decimals;
    return Format(Format("%%%d.%df", decimals + 4, decimals), change);
}

std::string RatioLabel(const S& s, const Pattern& pattern) {
    const double table = pattern.tableRatio.value_or(pattern.ratio);
    if (!s.showActual) return Format("%5.1f", table);
    return s.showTable ? Format("%5.1f (%5.1f)", pattern.ratio, table) : Format("%5.1f", pattern.ratio);
}

bool IsMarked(const S& s, const Pattern& pattern) {
    const double limit = std::min(s.tolerance, s.markLimit * std::max(pattern.ratio / 100, 1.0));
    return s.mark && pattern.tableRatio && std::abs(pattern.ratio - *pattern.tableRatio) < limit;
}

// Wide pens cost in proportion, so fewer figures are drawn with them.
size_t MostFigures(std::initializer_list<S::Pen> pens) {
    constexpr int kMostThinFigures = 2000;
    return size_t(kMostThinFigures / StudyInstance::PenWidth(std::ranges::max(pens, {}, &S::Pen::width).width));
}

class CZig : public StudyInstance {
public:
    using StudyInstance::StudyInstance;

    void DrawForeground(CDC& dc) override {
        const S& s = Shown<S>();
        if (std::vector<Extreme> extremes = ReadExtremes(); extremes != m_extremes) {
            m_extremes = std::move(extremes);
            if (s.drawPatterns)
                m_patterns = FindPatterns(m_extremes, Table(), s.filter ? std::optional(s.tolerance) : std::nullopt,
                                          MostFigures({s.laterals, s.legs}));
        }
        const int saved = dc.SaveDC();
        dc.SetBkMode(TRANSPARENT);
        std::vector<Label> labels;
        if (s.drawProjections) DrawProjections(dc, labels);
        DrawPatterns(dc, labels);
        if (s.drawZigZag) DrawZigZag(dc, labels);
        DrawLabels(dc, labels);
        dc.RestoreDC(saved);
    }

    std::optional<ValueRange> Range(const ScaleInfo&) const override {
        const S& s = Shown<S>();
        if (!s.reserveSpace || !(s.reservePercent > 0)) return std::nullopt;
        const auto tops = RangeOf(Plan().curves[kTops]), bottoms = RangeOf(Plan().curves[kBottoms]);
        if (!tops || !bottoms) return std::nullopt;
        const double space = std::min(s.reservePercent, 100.0) * std::abs(tops->max - bottoms->min) / 100;
        return ValueRange{bottoms->min - space, tops->max + space};
    }

private:
    struct Label {
        CPoint middle;
        std::string text;
        COLORREF box;
    };

    std::vector<double> Table() const {
        std::vector<double> table;
        for (const auto& [enabled, percent] : Shown<S>().ratios)
            if (enabled) table.push_back(percent);
        return table;
    }

    std::vector<Extreme> ReadExtremes() const {
        const TRecordSet* set = Set();
        const CTRecordSetLocker lock(set);
        int32_t first = 0, last = 0;
        if (!set || !set->GetRecRange(&first, &last)) return {};
        const int screen = std::max(m_pane.GetHScale()->ComputeNRecs(), 1);
        first = last + 1 - screen - RecordsOf(Shown<S>().screensLeft, screen);
        last += RecordsOf(Shown<S>().screensRight, screen);

        std::vector<double> columns[2];
        for (const Side side : {kTops, kBottoms}) {
            columns[side].resize(size_t(last - first + 1));
            set->ReadColumn(first, SourceOf(Plan().curves[side]).field, columns[side]);
        }
        const auto held = [](double value) { return std::isnan(value) ? std::nullopt : std::optional(value); };
        std::vector<Extreme> extremes;
        for (size_t i = 0; i < columns[kTops].size(); ++i)
            if (const auto top = held(columns[kTops][i]), bottom = held(columns[kBottoms][i]); top || bottom)
                extremes.push_back({first + int32_t(i), {top, bottom}});
        return extremes;
    }

    CPoint Place(Point point) const {
        const CRect& pane = m_pane.GetRect();
        return {pane.left + m_pane.GetHScale()->XFromIndex(point.record), pane.top + m_pane.GetVScale()->YFromValue(point.value)};
    }

    static CPoint Between(CPoint from, CPoint to, double part) {
        return {from.x + int((to.x - from.x) * part), from.y + int((to.y - from.y) * part)};
    }
    static CPen MakePen(const S::Pen& pen) { return {ValidPenStyle(pen.style), PenWidth(pen.width), pen.color}; }

    void DrawSegment(CDC& dc, CPen& pen, CPoint from, CPoint to) const {
        constexpr int kWidestPen = 100;
        const CRect& paint = m_pane.GetDataRect();
        if (std::max(from.x, to.x) < paint.left - kWidestPen || std::min(from.x, to.x) > paint.right + kWidestPen) return;
        const CSelect select(dc, pen);
        dc.MoveTo(from);
        dc.LineTo(to);
    }

    void DrawZigZag(CDC& dc, std::vector<Label>& labels) const {
        constexpr COLORREF kBox = 0xF4F4F4;
        CPen pen = MakePen(Shown<S>().zigZag);
        const auto corner = [](const Extreme& extreme) { return extreme.On(extreme.values[kTops] ? kTops : kBottoms); };
        for (size_t i = 1; i < m_extremes.size(); ++i) {
            const Point before = corner(m_extremes[i - 1]), point = corner(m_extremes[i]);
            const CPoint from = Place(before), to = Place(point);
            DrawSegment(dc, pen, from, to);
            if (Shown<S>().zigZagLabels && IsNearPaint(Between(from, to, 0.5)))
                labels.push_back({Between(from, to, 0.5), LegLabel(point.value - before.value), kBox});
        }
    }

    // The boxes of labels keep their colours on every ground, as it is their text that has to be read.
    void DrawPatterns(CDC& dc, std::vector<Label>& labels) const {
        const S& s = Settings().As<S>();
        CPen lateral = MakePen(Shown<S>().laterals), leg = MakePen(Shown<S>().legs);
        for (const Pattern& pattern : m_patterns) {
            const CPoint first = Place(pattern.first), second = Place(pattern.second), opposite = Place(pattern.opposite);
            DrawSegment(dc, lateral, first, second);
            DrawSegment(dc, leg, second, opposite);
            DrawSegment(dc, leg, opposite, first);
            labels.push_back({Between(first, second, 0.5), RatioLabel(s, pattern), IsMarked(s, pattern) ? s.markColor : kAutomaticColor});
        }
    }

    // The newest bar of the window, with the rules that follow from it.
    std::optional<std::pair<int32_t, ProjectionRules>> FindNewestBar() const {
        const S& s = Shown<S>();
        TRecordSet* bars = m_pane.GetTRecordSet();
        int32_t first = 0, last = 0;
        if (!bars || !bars->GetRecRange(&first, &last)) return std::nullopt;
        const Source close{bars, bars->GetFieldIx("Close")}, high{bars, bars->GetFieldIx("High")}, low{bars, bars->GetFieldIx("Low")};
        while (last >= first && !close.At(last)) --last;
        if (last < first) return std::nullopt;

        const double price = *close.At(last);
        ProjectionRules rules{price, price, price, s.nearness, size_t(std::max(s.levelsPerSwing, 0))};
        for (int32_t record = last; record >= first && last - record < s.hotZoneBars; --record) {
            const double otherwise = close.At(record).value_or(price);
            rules.hotHigh = std::max(rules.hotHigh, high.At(record).value_or(otherwise));
            rules.hotLow = std::min(rules.hotLow, low.At(record).value_or(otherwise));
        }
        return std::pair(last, rules);
    }

    void DrawProjections(CDC& dc, std::vector<Label>& labels) const {
        const S &s = Shown<S>(), &stored = Settings().As<S>();
        const auto newest = FindNewestBar();
        if (!newest) return;
        const auto& [record, rules] = *newest;
        CPen laterals[] = {MakePen(s.topping), MakePen(s.bottoming)}, leg = MakePen(s.projectedLegs);
        for (const Projection& projection :
             FindProjections(m_extremes, Table(), rules, MostFigures({s.topping, s.bottoming, s.projectedLegs}))) {
            const CPoint first = Place(projection.first), end = Place({record, projection.level}), opposite = Place(projection.opposite);
            DrawSegment(dc, laterals[projection.side], first, end);
            if (!s.hideLegsNearEdge || std::abs(projection.opposite.record - record) >= s.edgeBars) DrawSegment(dc, leg, end, opposite);
            DrawSegment(dc, leg, opposite, first);
            if (s.projectionLabels)
                labels.push_back({Between(first, end, 0.6), Format("%5.1f", projection.ratio),
                                  projection.side == kTops ? stored.toppingBox : stored.bottomingBox});
        }
    }

    bool IsNearPaint(CPoint label) const {
        const int reach = 2 * m_pane.GetView().m_sizeLabel.cx;
        return label.x > m_pane.GetDataRect().left - reach && label.x < m_pane.GetDataRect().right + reach;
    }

    // They come last, so that no line crosses them.
    void DrawLabels(CDC& dc, const std::vector<Label>& labels) const {
        constexpr COLORREF kWhite = 0xFFFFFF;
        const ChartHost& chart = m_pane.GetView();
        dc.SetBkMode(OPAQUE);
        dc.SetTextAlign(TA_LEFT | TA_TOP);
        for (const auto& [middle, text, box] : labels) {
            if (!IsNearPaint(middle)) continue;
            const bool boxed = box != kAutomaticColor, light = boxed && ContrastRatio(box, kLightGroundText) > ContrastRatio(box, kWhite);
            const COLORREF onBox = light ? kLightGroundText : kWhite;
            dc.SetBkColor(boxed ? box : chart.m_crBack);
            dc.SetTextColor(boxed ? onBox : chart.TextColor());
            const CSize size = dc.GetTextExtent(text);
            dc.TextOut(middle.x - size.cx / 2, middle.y - size.cy / 2, text);
        }
    }

    std::vector<Extreme> m_extremes;
    std::vector<Pattern> m_patterns; // among those
};

std::string ListLabel(const S& s) {
    return Format("%d - %s,%s", s.waveSize, GetPriceFieldName(s.highField), GetPriceFieldName(s.lowField));
}

StudyKind Kind() {
    return {.settings = WaveSettingTable(),
            .plan = PlanWaves,
            .dialog = {0, kTitle},
            .pages = {{{678, "Quorvel\x99 -- Wave Definition"}, "Wave Definition"}, {{1715, "Quorvel\x99 -- Appearance"}, "Appearance"}},
            .list = {{.dialog = {238, "Quorvel\x99"},
                      .label = ListLabel,
                      .swatch = [](S& s) -> COLORREF& { return s.laterals.color; },
                      .hidden = &S::hidden,
                      .picture = "study-wave"}},
            .instance = InstanceOf<CZig>};
}
const StudyKindMaker s_waves(kWaveStudy, Kind);

} // namespace
