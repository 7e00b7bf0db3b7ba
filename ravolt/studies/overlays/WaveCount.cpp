// The wave count: a line through the swing points, the patterns that they form, and the prices at which new ones would be complete.
#include "ravolt/base/ReadableColor.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/panes/Line.h"
#include "ravolt/studies/StudyInstance.h"
#include "ravolt/studies/overlays/WavePatterns.h"
#include "ravolt/studies/overlays/WaveSettings.h"

#include <cmath>
#include <deque>
#include <ranges>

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

    void Draw(CDC&, bool selected) override { // its lines come in the foreground
        if (std::exchange(m_selected, selected) == selected) return;
        for (Shapes* shapes : {&m_found, &m_projected}) Mark(*shapes);
    }

    void DrawForeground(CDC& dc) override {
        const ChartAxes& axes = m_pane.Lines().Axes();
        if (!axes.IsReady()) return;
        UpdateShapes(axes);
        CLine* const hovered = dc.IsPrinting() ? m_hovered : nullptr;
        if (hovered) hovered->SetHover(false);
        for (const Shapes* shapes : {&m_projected, &m_found})
            for (const CLine& line : shapes->lines) line.Draw(dc, axes, m_pane.GetDataRect());
        if (hovered) hovered->SetHover(true);
        DrawLabels(dc);
    }

    bool Hover(std::optional<CPoint> mouse) override {
        m_mouse = mouse;
        const ChartAxes& axes = m_pane.Lines().Axes();
        CLine* const line = LineUnderMouse(axes);
        if (line == m_hovered) return line;
        if (m_hovered) {
            m_pane.InvalidateRect(m_hovered->Layout(axes).Bounds());
            m_hovered->SetHover(m_selected);
        }
        m_hovered = line;
        if (line) {
            line->SetHover(true);
            m_pane.InvalidateRect(line->Layout(axes).Bounds());
        }
        return line;
    }

    std::optional<int> DistanceTo(CPoint point) const override {
        constexpr int kReach = 4; // a curve that lies nearer comes first
        const ChartAxes& axes = m_pane.Lines().Axes();
        return !IsHidden() && axes.IsReady() && LineAt(*this, axes, point) ? std::optional(kReach) : std::nullopt;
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
        Point from, to;
        double part; // of the way between them
        std::string text;
        COLORREF box;
    };
    // The mouse marks a line as a whole: a leg of the zigzag, or a triangle, which can so be told from those that cross it.
    struct Shapes {
        std::deque<CLine> lines;
        std::vector<Label> labels;
    };
    struct Newest {
        int32_t record; // the newest bar of the window
        ProjectionRules rules;
        bool operator==(const Newest&) const = default;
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

    // What projections follow from changes with the trades, all else seldom.
    void UpdateShapes(const ChartAxes& axes) {
        const S& s = Shown<S>();
        std::vector<Extreme> extremes = ReadExtremes();
        const std::optional<Newest> newest = s.drawProjections ? FindNewestBar() : std::nullopt;
        const bool anew = extremes != m_extremes || s != m_drawn;
        if (!anew && newest == m_newest) return;
        if (m_hovered) m_hovered->SetHover(m_selected);
        m_extremes = std::move(extremes);
        m_drawn = s;
        m_newest = newest;
        if (anew) {
            m_found = {};
            if (s.drawPatterns) AddPatterns(axes);
            if (s.drawZigZag) AddZigZag(axes);
            if (m_selected) Mark(m_found);
        }
        m_projected = {};
        if (newest) AddProjections(axes);
        if (m_selected) Mark(m_projected);
        m_hovered = LineUnderMouse(axes);
        if (m_hovered) m_hovered->SetHover(true);
    }

    void Mark(Shapes& shapes) {
        for (CLine& line : shapes.lines) line.SetHover(m_selected || &line == m_hovered);
    }

    // `self` may be const, and then so is the line.
    static auto LineAt(auto& self, const ChartAxes& axes, CPoint point) -> decltype(&self.m_found.lines.front()) {
        for (auto* shapes : {&self.m_found, &self.m_projected}) // from the top
            for (auto& line : shapes->lines | std::views::reverse)
                if (!line.IsKnownOutOfView(axes) && line.HitTestSegments(axes, point) >= 0) return &line;
        return nullptr;
    }
    CLine* LineUnderMouse(const ChartAxes& axes) { return m_mouse ? LineAt(*this, axes, *m_mouse) : nullptr; }

    static CCharPoint AnchorOf(const ChartAxes& axes, Point point) {
        CCharPoint anchor{.pr = point.value};
        return axes.MoveToBar(anchor, point.record) ? anchor : CCharPoint();
    }
    static void AddPiece(const ChartAxes& axes, CLine& line, Point from, Point to, const S::Pen& pen) {
        line.EditPieces().push_back({.flags = CChartLine::kVisible,
                                     .width = PenWidth(pen.width),
                                     .color = pen.color,
                                     .anchor1 = AnchorOf(axes, from),
                                     .anchor2 = AnchorOf(axes, to),
                                     .penStyle = ValidPenStyle(pen.style)});
    }

    void AddZigZag(const ChartAxes& axes) {
        constexpr COLORREF kBox = 0xF4F4F4;
        const auto corner = [](const Extreme& extreme) { return extreme.On(extreme.values[kTops] ? kTops : kBottoms); };
        for (size_t i = 1; i < m_extremes.size(); ++i) {
            const Point from = corner(m_extremes[i - 1]), to = corner(m_extremes[i]);
            AddPiece(axes, m_found.lines.emplace_back(), from, to, m_drawn.zigZag);
            if (m_drawn.zigZagLabels) m_found.labels.push_back({from, to, 0.5, LegLabel(to.value - from.value), kBox});
        }
    }

    // The boxes of labels keep their colours on every ground, as it is their text that has to be read.
    void AddPatterns(const ChartAxes& axes) {
        const S& s = Settings().As<S>();
        for (const Pattern& pattern :
             FindPatterns(m_extremes, Table(), s.filter ? std::optional(s.tolerance) : std::nullopt, MostFigures({s.laterals, s.legs}))) {
            CLine& line = m_found.lines.emplace_back();
            AddPiece(axes, line, pattern.first, pattern.second, m_drawn.laterals);
            AddPiece(axes, line, pattern.second, pattern.opposite, m_drawn.legs);
            AddPiece(axes, line, pattern.opposite, pattern.first, m_drawn.legs);
            m_found.labels.push_back(
                {pattern.first, pattern.second, 0.5, RatioLabel(s, pattern), IsMarked(s, pattern) ? s.markColor : kAutomaticColor});
        }
    }

    std::optional<Newest> FindNewestBar() const {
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
        return Newest{last, rules};
    }

    void AddProjections(const ChartAxes& axes) {
        const S &s = m_drawn, &stored = Settings().As<S>();
        const auto& [record, rules] = *m_newest;
        for (const Projection& projection :
             FindProjections(m_extremes, Table(), rules, MostFigures({s.topping, s.bottoming, s.projectedLegs}))) {
            const bool isTop = projection.side == kTops;
            const Point end{record, projection.level};
            CLine& line = m_projected.lines.emplace_back();
            AddPiece(axes, line, projection.first, end, isTop ? s.topping : s.bottoming);
            if (!s.hideLegsNearEdge || std::abs(projection.opposite.record - record) >= s.edgeBars)
                AddPiece(axes, line, end, projection.opposite, s.projectedLegs);
            AddPiece(axes, line, projection.opposite, projection.first, s.projectedLegs);
            if (s.projectionLabels)
                m_projected.labels.push_back(
                    {projection.first, end, 0.6, Format("%5.1f", projection.ratio), isTop ? stored.toppingBox : stored.bottomingBox});
        }
    }

    bool IsNearPaint(CPoint label) const {
        const int reach = 2 * m_pane.GetView().m_sizeLabel.cx;
        return label.x > m_pane.GetDataRect().left - reach && label.x < m_pane.GetDataRect().right + reach;
    }

    // They come last, so that no line crosses them.
    void DrawLabels(CDC& dc) const {
        const int saved = dc.SaveDC();
        dc.SetBkMode(OPAQUE);
        dc.SetTextAlign(TA_LEFT | TA_TOP);
        for (const Shapes* shapes : {&m_projected, &m_found})
            for (const Label& label : shapes->labels) DrawLabel(dc, label);
        dc.RestoreDC(saved);
    }

    void DrawLabel(CDC& dc, const Label& label) const {
        constexpr COLORREF kWhite = 0xFFFFFF;
        const CPoint middle = Between(Place(label.from), Place(label.to), label.part);
        if (!IsNearPaint(middle)) return;
        const ChartHost& chart = m_pane.GetView();
        const bool boxed = label.box != kAutomaticColor;
        const bool light = boxed && ContrastRatio(label.box, kLightGroundText) > ContrastRatio(label.box, kWhite);
        dc.SetBkColor(boxed ? label.box : chart.m_crBack);
        dc.SetTextColor(!boxed ? chart.TextColor() : light ? kLightGroundText : kWhite);
        const CSize size = dc.GetTextExtent(label.text);
        dc.TextOut(middle.x - size.cx / 2, middle.y - size.cy / 2, label.text);
    }

    std::vector<Extreme> m_extremes; // what the shapes were made of, like the next two
    S m_drawn;
    std::optional<Newest> m_newest;
    Shapes m_projected, m_found;
    std::optional<CPoint> m_mouse; // while it is over the pane, and not on a line of another instance
    CLine* m_hovered = nullptr;
    bool m_selected = false; // all lines are marked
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
