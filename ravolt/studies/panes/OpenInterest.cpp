// The open interest, which comes with the chart's own bars.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct OpenInterest {
    COLORREF color = kBlack;
    bool report = false;
};

StudyPlan Plan(const OpenInterest& s, const std::string&) {
    return {.title = "Open Interest",
            .curves = {StudyCurve("OpenInt", s.color).AsHistogram().Reported(s.report, "OI")},
            .fitRange =
                [](ValueRange values) {
                    return ValueRange{0, std::max(values.max, 1.0)};
                },
            .standsOnBottom = true};
}

StudyKind Kind() {
    using S = OpenInterest;
    const Settings rows = {Group(""), {1, Color(1101, &S::color)}, {2, Report(2043, "OI", &S::report), kKept}};
    const char* caption = "Open Interest (OI)";
    return {.settings = {S(), kZeroInLayouts, rows}, .plan = Plan, .dialog = {1666, caption}, .pages = {{{1667, caption}}}};
}
const StudyKindMaker s_openInterest(kOpenInterestStudy, Kind);

} // namespace
