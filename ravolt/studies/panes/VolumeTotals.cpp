// Running totals of volume: on balance volume, and accumulation and distribution.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Total {
    COLORREF color = kBlue;
    int width = 1;
    bool report = false;
};

Settings Rows(const char* reported, const Fallback& missingReport) {
    return {
        Group(""),
        {1, Color(1101, &Total::color)},
        {2, Thickness(1036, 1041, &Total::width)},
        {3, Report(2043, reported, &Total::report), missingReport},
    };
}

StudyPlan Plan(const Total& s, const std::string& symbol, const char* keyword, const char* title) {
    return {.title = title,
            .requests = {Format("%s(%s)", keyword, symbol)},
            .curves = {StudyCurve(keyword, s.color, s.width).Reported(s.report, keyword)}};
}
StudyPlan PlanObv(const Total& s, const std::string& symbol) { return Plan(s, symbol, "OBV", "On Balance Volume"); }
StudyPlan PlanAdi(const Total& s, const std::string& symbol) { return Plan(s, symbol, "ADI", "Accumulation Distribution"); }

StudyKind ObvKind() {
    return {.settings = {Total(), kZeroWhenMissing, Rows("OBV", kKept)},
            .plan = PlanObv,
            .dialog = {1557, "On Balance Volume"},
            .pages = {{{1608, "On Balance Volume (OBV)"}}}};
}
const StudyKindMaker s_obv(kObvStudy, ObvKind);

StudyKind AdiKind() {
    return {.settings = {Total(), kKeptWhenMissing, Rows("", 0)},
            .plan = PlanAdi,
            .dialog = {1656, "Accumulation Distribution Index (ADI)"},
            .pages = {{{1657, "Accum. Distrib. Index (ADI)"}}}};
}
const StudyKindMaker s_adi(kAccumulationStudy, AdiKind);

} // namespace
