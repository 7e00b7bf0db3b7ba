// The directional movement: its two sides, and the strength of the trend.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Adx {
    int length = 14, smoothing = 14;
    COLORREF color = kMagenta, plusColor = kRed, minusColor = kBlue;
    int width = 2, sideWidth = 1;
    bool showSides = true, report = false, reportPlus = false, reportMinus = false;
};

StudyPlan Plan(const Adx& s, const std::string& symbol) {
    return {
        .title = Format("Directional Movement (ADX)(%d,%d)", s.length, s.smoothing),
        .requests = {Format("ADX(%s,%d,%d)", symbol, s.length, s.smoothing)},
        .curves = {StudyCurve("ADX", s.color, s.width).Reported(s.report, "ADX"),
                   StudyCurve("+DI", s.plusColor, s.sideWidth).Under(1).Shown(s.showSides).Reported(s.showSides && s.reportPlus, "+DI"),
                   StudyCurve("-DI", s.minusColor, s.sideWidth).Under(2).Shown(s.showSides).Reported(s.showSides && s.reportMinus, "-DI")},
        .range = {{0, 100}}};
}

StudyKind Kind() {
    using S = Adx;
    const Settings rows = {
        Group("+DI, -DI Lines"),
        {1, Length(1125, 1041, &S::length)},
        {3, Check(1148, "Display", &S::showSides)},
        {6, Colour(1173, "Color (+DI):", &S::plusColor)},
        {7, Colour(1132, "Color (-DI):", &S::minusColor)},
        {8, Thickness(1174, 1042, &S::sideWidth)},
        {10, Report(2057, "+DI", &S::reportPlus)},
        {11, Report(1715, "-DI", &S::reportMinus)},
        Group("ADX"),
        {2, Length(1126, 1043, &S::smoothing, "Smoothing:")},
        {4, Color(1175, &S::color)},
        {5, Thickness(1176, 1044, &S::width)},
        {9, Report(1716, "ADX", &S::report)},
    };
    return {.settings = {S(), kZeroWhenMissing, rows},
            .plan = Plan,
            .dialog = {1569, "Directional Movement (ADX)"},
            .pages = {{{1607, "ADX"}}}};
}
const StudyKindMaker s_adx(kAdxStudy, Kind);

} // namespace
