// The cycles study. Nothing is predicted, so the settings for that are only kept.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Cycles {
    int source = kAvgHLCField, bars = 200, fft = 1, maximumEntropy = 1, display = 0, upper = 100, lower = -100;
    COLORREF color = kBlue, predictedColor = kRed, levelColor = kBlack;
    int width = 1, levelWidth = 1;
    bool autoScale = true, report = false, showZero = true;
};

StudyPlan Plan(const Cycles& s, const std::string& symbol) {
    const std::string numbers = Format("%d,%d,%d", s.bars, s.fft, s.maximumEntropy), title = "Orvane Cycles(" + numbers + ")";
    std::vector<StudyLevel> levels = Levels({s.upper, s.lower, 0}, s.levelColor, s.levelWidth);
    levels.back().shown = s.showZero;
    return {.title = title,
            .requests = {Format("CYC(%s,%s,%s)", symbol, GetPriceFieldName(s.source), numbers)},
            .levels = levels,
            .curves = {StudyCurve("CyclesOverlay", s.color, s.width).Reported(s.report, title)},
            .range = {{-200, 200}},
            .fixedRange = !s.autoScale};
}

StudyKind Kind() {
    using S = Cycles;
    const Settings rows = {
        {3, &S::fft},
        {4, &S::maximumEntropy},
        Group("Calculation"),
        {2, Number(1108, "Num. Bars:", &S::bars, 1, 999).Spin(2150)},
        {1, Source(&S::source, kAvgOCField, "Data Source:"), kAvgHLCField},
        Label(0, "Display..."),
        {5, Radio(&S::display, {{1064, "Default"}, {1065, "Calculated"}})},
        Push(1308, "Save Cycles as Default").Disabled(),
        Group("Appearance"),
        {14, Colour(2470, "Calculated", &S::color), kKept},
        {15, Colour(2471, "Predicted", &S::predictedColor), kKept},
        {8, Thickness(1036, 2472, &S::width, "Thickness")},
        Group("Level Lines"),
        {6, Number(1117, "Upper:", &S::upper, 0, 200).Spin(2475)},
        {7, Number(1120, "Lower:", &S::lower, -200, 0).Spin(2474)},
        {9, Color(1118, &S::levelColor)},
        {10, Thickness(1119, 2473, &S::levelWidth)},
        {13, Check(2060, "Display Zero Line", &S::showZero), kKept},
        Group("Other"),
        {12, Report(2087, "", &S::report), kKept},
        {11, AutoScale(&S::autoScale), 1},
    };
    return {.settings = {S(), kZeroInLayouts, rows}, .plan = Plan, .dialog = {1765, "Orvane Cycles"}};
}
const StudyKindMaker s_cycles(kCyclesStudy, Kind);

} // namespace
