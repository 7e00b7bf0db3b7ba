// The smooth directional movement.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct DmxLine {
    COLORREF color;
    int width = 1, style = PS_SOLID;
    bool shown = true, report = false;
};

struct Dmx {
    int length = 14;
    bool markSides = false, histogram = false;
    DmxLine dmx{kMagenta, 2}, plus{kBlue}, minus{kRed};
};

StudyCurve Curve(const char* field, const DmxLine& line, bool marked) {
    const unsigned marker = marked ? StudyCurve::kMarked : 0u;
    return StudyCurve(field, line.color, line.width)
        .Style(line.style)
        .Only(StudyCurve::kDrawn | StudyCurve::kScaled | marker)
        .Shown(line.shown, marker)
        .Reported(line.report, field);
}

StudyPlan Plan(const Dmx& s, const std::string& symbol) {
    return {.title = Format("Jurik DMX(%d)", s.length),
            .requests = {Format("DMX(%s,%d)", symbol, s.length)},
            .curves = {Curve("DMX", s.dmx, true).AsHistogram(s.histogram), Curve("+DI", s.plus, s.markSides).Under(1),
                       Curve("-DI", s.minus, s.markSides).Under(2)},
            .range = {{0, 100}}};
}

template <class T> DlgField Of(DmxLine Dmx::*line, T DmxLine::*member) {
    return [=](Dmx& s) -> T& { return s.*line.*member; };
}

struct LineRow {
    const char* name;
    DmxLine Dmx::*line;
    int shownPlace, penPlace; // the pen takes three
    UINT shown, color, width, spin, style;
};
constexpr LineRow kLines[] = {{"+DI", &Dmx::plus, 8, 9, 2219, 1173, 2218, 2229, 2232},
                              {"-DI", &Dmx::minus, 12, 13, 2221, 1132, 2222, 2228, 2233},
                              {"DMX", &Dmx::dmx, 3, 5, 2224, 2235, 2225, 2227, 2234}};

Settings LineRows(const LineRow& row) {
    constexpr int kWidthWithoutStyle = 2;
    return {
        Line(row.name),
        {row.shownPlace, Check(row.shown, "", Of(row.line, &DmxLine::shown))},
        {row.penPlace, Colour(row.color, "", Of(row.line, &DmxLine::color))},
        {row.penPlace + 1, Number(row.width, "", Of(row.line, &DmxLine::width), 1, 50).Spin(row.spin)},
        {row.penPlace + 2, PenStyle(row.style, "", Of(row.line, &DmxLine::style)).If(row.width, Below(kWidthWithoutStyle))},
    };
}

StudyKind Kind() {
    Settings rows = {
        {2, &Dmx::markSides},
        Group("Settings"),
        {1, Number(1125, "Length:", &Dmx::length, 3, 500).Spin(2090)},
        {4, Check(2230, "DMX as Histogram", &Dmx::histogram)},
        Group("Lines"),
        Grid({"Display", "Color", "Thickness", "Style"}),
    };
    for (const LineRow& line : kLines) rows = rows + LineRows(line);
    const Settings reports = {
        Group("Report in Cursor Data Window..."),
        Line(""),
        {17, Check(2057, "+DI", Of(&Dmx::plus, &DmxLine::report))},
        {18, Check(1715, "-DI", Of(&Dmx::minus, &DmxLine::report))},
        {16, Check(2231, "DMX", Of(&Dmx::dmx, &DmxLine::report))},
    };
    return {.settings = {Dmx(), kKeptWhenMissing, rows + reports}, .plan = Plan, .dialog = {1730, "Jurik Research DMX"}};
}
const StudyKindMaker s_dmx(kDmxStudy, Kind);

} // namespace
