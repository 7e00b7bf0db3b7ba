// Williams %R: where the close lies in the recent range, from 0 at its top to -100.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Williams {
    int length = 14, smoothing = 1, upper = -20, lower = -80;
    COLORREF color = kBlue, levelColor = kBlack;
    int width = 1, levelWidth = 1;
    bool autoScale = true, report = false;
};

StudyPlan Plan(const Williams& s, const std::string& symbol) {
    constexpr int kMiddle = -50;
    const std::string name = Format("%%R(%d,%d)", s.length, s.smoothing);
    return {.title = "Williams " + name,
            .requests = {Format("WMSR(%s,%d,%d)", symbol, s.length, s.smoothing)},
            .levels = Levels({s.upper, kMiddle, s.lower}, s.levelColor, s.levelWidth),
            .curves = {StudyCurve("WmsR", s.color, s.width).Reported(s.report, name), ErrorMarks()},
            .range = {{-100, 0}},
            .fixedRange = !s.autoScale};
}

StudyKind Kind() {
    using S = Williams;
    const Settings rows = {
        Group("%K"),
        {1, Length(1111, 1041, &S::length)},
        {8, Length(1121, 1048, &S::smoothing, "Smoothing:"), 1, kKept},
        {4, Color(1113, &S::color)},
        {5, Thickness(1114, 1042, &S::width)},
        StudySetting(10, Report(2087, "Williams %R", &S::report), kKept).NoDefault(),
        Group("Bands"),
        {2, Number(1117, "Upper:", &S::upper, -100, 0).Spin(1045)},
        {3, Number(1120, "Lower:", &S::lower, -100, 0).Spin(1047)},
        {6, Color(1118, &S::levelColor)},
        {7, Thickness(1119, 1046, &S::levelWidth)},
        Group(""),
        {9, AutoScale(&S::autoScale), 1, kKept},
    };
    return {.settings = {S(), kZeroInLayouts, rows}, .plan = Plan, .dialog = {1630, "Williams %R"}, .pages = {{{1629, "Williams %R"}}}};
}
const StudyKindMaker s_williams(kWilliamsStudy, Kind);

} // namespace
