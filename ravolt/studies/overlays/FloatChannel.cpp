// The range of prices in which the symbol's float was last traded once, as lines and as a box around the newest such bars.
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyInstance.h"

namespace {
using namespace study;

struct FloatChannel {
    int length = 100, fraction = 50; // percentages of the float
    int offset = 0;                  // only kept
    bool showLines = false, showMiddle = false, showFractionLines = false, showFractionMiddle = false, shading = true, edges = true;
    COLORREF color = kBlue, fractionColor = kRed, shadingColor = kAutomaticColor, edgeColor = kRed;
    int width = 1, fractionWidth = 1, edgeWidth = 3;
    bool hidden = false, report = false, reportFraction = false;
};

enum CurvePlace { kUpper, kLower, kMiddle, kTurn }; // in the plan

StudyPlan Plan(const FloatChannel& s, const std::string& symbol) {
    using Curve = StudyCurve;
    const auto whole = [&](const char* field, bool shown, const char* name) {
        return Curve(field, s.color, s.width).Reported(s.report && shown, Format("Ftc(%d)%s", s.length, name));
    };
    const auto part = [&](const char* field, bool shown, const char* name, unsigned scaled) {
        return Curve(field, s.fractionColor, s.fractionWidth)
            .Style(PS_DASHDOT)
            .Under()
            .Only(Curve::kDrawn | Curve::kHit | scaled)
            .Shown(shown)
            .Reported(s.reportFraction && shown, Format("Ftc(%d)%s", s.fraction, name));
    };
    const bool box = s.shading || s.edges;
    return {.title = "Float Turnover Channel",
            .requests = {Format("FTC(%s,%d,0,%d)", symbol, s.length, s.fraction)},
            .curves = {whole("Upper100", s.showLines, "Up").Shown(s.showLines, Curve::kMarked),
                       whole("Lower100", s.showLines, "Lo").Shown(s.showLines, Curve::kMarked),
                       whole("Mid100", s.showMiddle, "Mid").Only(~Curve::kScaled).Shown(s.showMiddle),
                       Curve("Turn100", s.edgeColor, s.edgeWidth).Only(0).Reported(s.report && box, Format("Ftc(%d)Bars", s.length)),
                       part("Upper50", s.showFractionLines, "Up", Curve::kScaled),
                       part("Lower50", s.showFractionLines, "Lo", Curve::kScaled), part("Mid50", s.showFractionMiddle, "Mid", 0)},
            .reachesWholePane = box};
}

class FloatBox : public StudyInstance {
public:
    using StudyInstance::StudyInstance;

    void DrawBackground(CDC& dc) override {
        constexpr COLORREF kShade = 0x202020;
        const FloatChannel& s = Shown<FloatChannel>();
        if (const auto box = s.shading ? Box() : std::nullopt)
            dc.FillSolidRect(*box, s.shadingColor == kAutomaticColor ? m_pane.GetChartBackColor() ^ kShade : s.shadingColor);
    }

    void Draw(CDC& dc, bool selected) override {
        StudyInstance::Draw(dc, selected);
        const FloatChannel& s = Shown<FloatChannel>();
        const auto box = s.edges ? Box() : std::nullopt;
        if (!box) return;
        CPen pen(PS_SOLID, PenWidth(s.edgeWidth, selected), s.edgeColor);
        const CSelect select(dc, pen);
        for (const int y : {box->top, box->bottom}) {
            dc.MoveTo(box->right, y);
            dc.LineTo(box->left, y);
        }
    }

    std::optional<int> DistanceTo(CPoint point) const override {
        const std::optional<int> toLines = StudyInstance::DistanceTo(point);
        const auto box = Shown<FloatChannel>().edges ? Box() : std::nullopt;
        if (!box || point.x < box->left || point.x > box->right) return toLines;
        const int toEdges = std::min(std::abs(point.y - box->top), std::abs(point.y - box->bottom));
        return std::min(toEdges, toLines.value_or(toEdges));
    }

    std::optional<ValueRange> Range(const ScaleInfo& scale) const override {
        if (const auto lines = StudyInstance::Range(scale); lines || !Shown<FloatChannel>().edges) return lines;
        const auto high = LastValue(Plan().curves[kUpper]), low = LastValue(Plan().curves[kLower]);
        return high && low ? std::optional(ValueRange{*low, *high}) : std::nullopt;
    }

private:
    // The channel of the bar before the newest one, so that the newest one can break out of it.
    std::optional<CRect> Box() const {
        const Source upper = SourceOf(Plan().curves[kUpper]), lower = SourceOf(Plan().curves[kLower]),
                     turn = SourceOf(Plan().curves[kTurn]);
        int32_t first = 0, right = 0;
        if (!turn.set || !turn.set->GetRecRange(&first, &right)) return std::nullopt;
        const auto isWhole = [&](int32_t record) { return upper.At(record) && lower.At(record) && turn.At(record); };
        while (right >= first && !(isWhole(right) && isWhole(right - 1))) --right;
        if (right < first) return std::nullopt;

        int32_t left = right - 1;
        double bars = *turn.At(left) - 1;
        for (int32_t record = left - 1; bars > 0 && record >= first; --record) {
            if (!turn.At(record)) continue; // holidays are records too, and a young stock's first bars have no channel
            left = record;
            --bars;
        }
        const CRect& pane = m_pane.GetRect();
        const auto x = [&](int32_t record) { return pane.left + m_pane.GetHScale()->XFromIndex(record); };
        const auto y = [&](const Source& line) { return pane.top + m_pane.GetVScale()->YFromValue(*line.At(right - 1)); };
        return CRect(x(left), y(upper), x(right), y(lower));
    }
};

std::string ListLabel(const FloatChannel& s) { return std::to_string(s.length); }

StudyKind Kind() {
    using S = FloatChannel;
    const Settings rows = {
        {9, &S::offset},
        Group("Main Channel"),
        {7, Number(2044, "Length as % of Float:", &S::length, 1, 200).Spin(1041)},
        {5, Check(1127, "Shading", &S::shading)},
        {12, Color(1113, &S::shadingColor).Auto()},
        {6, Check(2045, "Edges", &S::edges)},
        {13, Color(2046, &S::edgeColor)},
        {14, Thickness(2047, 1045, &S::edgeWidth)},
        {19, Hidden(&S::hidden)},
        Group("Channel Lines"),
        {1, Check(2053, "Display Upper/Lower", &S::showLines)},
        {2, Check(2051, "Display Midline", &S::showMiddle)},
        {10, Color(2050, &S::color)},
        {15, Thickness(2049, 1043, &S::width)},
        {17, Report(2054, "lines", &S::report)},
        Group("Fractional Channel Lines"),
        {8, Number(1109, "Length as % of Float:", &S::fraction, 1, 200).Spin(1042)},
        {3, Check(2048, "Display Upper/Lower", &S::showFractionLines)},
        {4, Check(2052, "Display Midline", &S::showFractionMiddle)},
        {11, Color(1102, &S::fractionColor)},
        {16, Thickness(1037, 1044, &S::fractionWidth)},
        {18, Report(2055, "lines", &S::reportFraction)},
    };
    const char* caption = "Float Turnover Channel";
    return {
        .settings = {S(), kKeptWhenMissing, rows},
        .plan = Plan,
        .dialog = {1672, caption},
        .pages = {{{1674, caption}}},
        .list =
            {{.dialog = {1673, "Float Turnover Channels"}, .listBox = 1145, .label = ListLabel, .swatch = &S::color, .hidden = &S::hidden}},
        .instance = InstanceOf<FloatBox>};
}
const StudyKindMaker s_floatChannel(kFloatTurnoverStudy, Kind);

} // namespace
