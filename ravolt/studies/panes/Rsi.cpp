// The relative strength index.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Rsi {
    int length = 14, upper = 70, lower = 30;
    COLORREF color = kBlue, levelColor = kBlack;
    int width = 1, levelWidth = 1;
    bool autoScale = true, report = false;
};

StudyPlan Plan(const Rsi& s, const std::string& symbol) {
    const std::string title = Format("RSI(%d)", s.length);
    return {.title = title,
            .requests = {Format("RSI(%s,%d)", symbol, s.length)},
            .levels = {{double(s.upper), s.levelColor, s.levelWidth}, {double(s.lower), s.levelColor, s.levelWidth}},
            .curves = {StudyCurve("RSI", s.color, s.width).Reported(s.report, title)},
            .range = {{0, 100}},
            .fixedRange = !s.autoScale};
}

StudyKind Kind() {
    using S = Rsi;
    return {.settings = {S(),
                         kZeroWhenMissing,
                         {
                             Group("Settings"),
                             {1, Length(1108, 1041, &S::length)},
                             {4, Color(1101, &S::color)},
                             {5, Thickness(1036, 1042, &S::width)},
                             {9, Report(2043, "RSI", &S::report), kKept},
                             Group("Level Lines"),
                             {2, Number(1117, "Upper:", &S::upper, 0, 100).Spin(1043)},
                             {3, Number(1120, "Lower:", &S::lower, 0, 100).Spin(1044)},
                             {6, Color(1118, &S::levelColor)},
                             {7, Thickness(1119, 1045, &S::levelWidth)},
                             Group(""),
                             {8, AutoScale(&S::autoScale), 1},
                         }},
            .plan = Plan,
            .dialog = {1555, "RSI"},
            .pages = {{{1604, "RSI"}}}};
}
const StudyKindMaker s_rsi(kRsiStudy, Kind);

} // namespace
