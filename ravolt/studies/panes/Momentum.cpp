// How fast the price moves: momentum, rate of change, and the smooth velocity.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Momentum {
    int length = 12, source = kCloseField;
    COLORREF color = kBlue, centerColor = kBlack;
    int width = 1, centerWidth = 1;
    bool showCenter = true, report = false, ratio = false;
};
using S = Momentum;

enum Mode { kDifference, kRate, kRatio }; // the last argument of MOM

Settings Rows(const Settings& calculation, const char* reported) {
    const Settings first = {Group("Settings"), {1, Length(1108, 1041, &S::length)}, {2, Source(&S::source, kAvgOHLCField)}};
    const Settings last = {
        Group("Display"),
        {3, Color(1101, &S::color)},
        {4, Thickness(1036, 1042, &S::width)},
        {8, Report(2043, reported, &S::report), kKept},
        Group("Center Line"),
        {5, Check(1144, "Display", &S::showCenter)},
        {6, Color(1118, &S::centerColor)},
        {7, Thickness(1119, 1043, &S::centerWidth)},
    };
    return first + calculation + last;
}

struct Names {
    const char *title, *keyword, *field, *cursor;
};

StudyPlan Plan(const S& s, const std::string& symbol, const Names& names, Mode mode) {
    return {.title = Format("%s(%d)", names.title, s.length),
            .requests = {Format("%s(%s,%s,%d,%d)", names.keyword, symbol, GetPriceFieldName(s.source), s.length, int(mode))},
            .levels = {{mode == kRatio ? 100.0 : 0.0, s.centerColor, s.centerWidth, s.showCenter}},
            .curves = {StudyCurve(names.field, s.color, s.width).Reported(s.report, names.cursor)}};
}

StudyPlan PlanMomentum(const S& s, const std::string& symbol) {
    return Plan(s, symbol, {s.ratio ? "Momentum Ratio" : "Momentum", "MOM", "Momentum", "Momo"}, s.ratio ? kRatio : kDifference);
}
StudyPlan PlanRoc(const S& s, const std::string& symbol) { return Plan(s, symbol, {"ROC", "MOM", "Momentum", "ROC"}, kRate); }
StudyPlan PlanVelocity(const S& s, const std::string& symbol) { return Plan(s, symbol, {"Jurik VEL", "VEL", "VEL", "VEL"}, kDifference); }

StudyKind MomentumKind() {
    const Settings calculation = {
        {9, Radio(&S::ratio, {{1324, "Calculate as Difference"}, {1325, "Calculate as Ratio in Percent"}}), kKept}};
    return {.settings = {S(), kZeroWhenMissing, Rows(calculation, "")},
            .plan = PlanMomentum,
            .dialog = {1556, "Momentum"},
            .pages = {{{1601, "Momentum"}}}};
}
const StudyKindMaker s_momentum(kMomentumStudy, MomentumKind);

StudyKind RocKind() {
    return {.settings = {S(), kZeroInLayouts, Rows({}, "ROC")},
            .plan = PlanRoc,
            .dialog = {1635, "ROC"},
            .pages = {{{1609, "Rate of Change (ROC)"}}}};
}
const StudyKindMaker s_roc(kRocStudy, RocKind);

StudyKind VelocityKind() {
    return {.settings = {S(), kZeroInLayouts, Rows({}, "")}, .plan = PlanVelocity, .dialog = {1726, "Jurik Research Velocity (VEL)"}};
}
const StudyKindMaker s_velocity(kVelStudy, VelocityKind);

} // namespace
