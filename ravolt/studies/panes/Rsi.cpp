// The relative strength index, and the money flow index, which weighs it by volume.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Rsi {
    int length = 14, upper = 70, lower = 30;
    COLORREF color = kBlue, levelColor = kBlack;
    int width = 1, levelWidth = 1;
    bool autoScale = true, report = false;
};

Settings Rows(const char* name) {
    using S = Rsi;
    return {
        Group("Settings"),
        {1, Length(1108, 1041, &S::length)},
        {4, Color(1101, &S::color)},
        {5, Thickness(1036, 1042, &S::width)},
        {9, Report(2043, name, &S::report), kKept},
        Group("Level Lines"),
        {2, Number(1117, "Upper:", &S::upper, 0, 100).Spin(1043)},
        {3, Number(1120, "Lower:", &S::lower, 0, 100).Spin(1044)},
        {6, Color(1118, &S::levelColor)},
        {7, Thickness(1119, 1045, &S::levelWidth)},
        Group(""),
        {8, AutoScale(&S::autoScale), 1},
    };
}

// The indicator's field has the name of its keyword.
StudyPlan Plan(const Rsi& s, const std::string& symbol, const char* keyword, const char* name, const char* shortName) {
    return {.title = Format("%s(%d)", name, s.length),
            .requests = {Format("%s(%s,%d)", keyword, symbol, s.length)},
            .levels = Levels({s.upper, s.lower}, s.levelColor, s.levelWidth),
            .curves = {StudyCurve(keyword, s.color, s.width).Reported(s.report, Format("%s(%d)", shortName, s.length))},
            .range = {{0, 100}},
            .fixedRange = !s.autoScale};
}
StudyPlan PlanRsi(const Rsi& s, const std::string& symbol) { return Plan(s, symbol, "RSI", "RSI", "RSI"); }
StudyPlan PlanMoneyFlow(const Rsi& s, const std::string& symbol) { return Plan(s, symbol, "MFLOI", "Money Flow Index", "MFI"); }

StudyKind RsiKind() {
    return {.settings = {Rsi(), kZeroWhenMissing, Rows("RSI")}, .plan = PlanRsi, .dialog = {1555, "RSI"}, .pages = {{{1604, "RSI"}}}};
}
const StudyKindMaker s_rsi(kRsiStudy, RsiKind);

StudyKind MoneyFlowKind() {
    const char* caption = "Money Flow Index (MFI)";
    return {
        .settings = {Rsi(), kKeptWhenMissing, Rows("MFI")}, .plan = PlanMoneyFlow, .dialog = {1654, caption}, .pages = {{{1655, caption}}}};
}
const StudyKindMaker s_moneyFlow(kMoneyFlowStudy, MoneyFlowKind);

} // namespace
