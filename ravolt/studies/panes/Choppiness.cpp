// The choppiness index: high while the price goes sideways.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Choppiness {
    int length = 14;
    double upper = 61.8, lower = 38.2;
    COLORREF color = kBlue, levelColor = kGrey;
    int width = 1, levelWidth = 1;
    bool autoScale = true, report = false;
};

StudyPlan Plan(const Choppiness& s, const std::string& symbol) {
    return {.title = Format("Choppiness(%d)", s.length),
            .requests = {Format("CHOP(%s,%d)", symbol, s.length)},
            .levels = {{s.upper, s.levelColor, s.levelWidth}, {s.lower, s.levelColor, s.levelWidth}},
            .curves = {StudyCurve("Chop", s.color, s.width).Reported(s.report, "Chop")},
            .range = {{0, 100}},
            .fitRange = [=](ValueRange values) {
                return s.autoScale ? values : values.With({s.lower, s.upper});
            }};
}

StudyKind Kind() {
    using S = Choppiness;
    const S factory;
    const Settings rows = {
        Group("Settings"),
        {1, Length(1108, 1041, &S::length)},
        {2, Color(1177, &S::color)},
        {3, Thickness(1178, 1042, &S::width)},
        {9, Report(2043, "Choppiness", &S::report), kKept},
        Group("Bands"),
        {4, Number(1117, "Upper:", &S::upper, 0, 100), factory.upper},
        {5, Number(1120, "Lower:", &S::lower, 0, 100), factory.lower},
        {6, Color(1118, &S::levelColor), kGrey},
        {7, Thickness(1119, 1043, &S::levelWidth), 1},
        Group(""),
        {8, AutoScale(&S::autoScale), 1},
    };
    return {.settings = {factory, kZeroWhenMissing, rows},
            .plan = Plan,
            .dialog = {256, "Choppiness Index"},
            .pages = {{{1602, "Choppiness"}}}};
}
const StudyKindMaker s_choppiness(kChoppinessStudy, Kind);

} // namespace
