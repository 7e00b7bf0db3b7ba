// The average true range.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Atr {
    int length = 14, offset = 0, width = 1;
    COLORREF color = kBlue;
    bool report = false;
};

StudyPlan Plan(const Atr& s, const std::string& symbol) {
    const std::string title = Format("ATR(%d,%d)", s.length, s.offset);
    return {.title = title,
            .requests = {Format("ATR(%s,%d,%d)", symbol, s.length, s.offset)},
            .offset = s.offset,
            .curves = {StudyCurve("ATR", s.color, s.width).Reported(s.report, title)}};
}

StudyKind Kind() {
    const Settings rows = {
        Group("Settings"),
        {1, Length(1108, 2090, &Atr::length)},
        {3, Number(1035, "Offset:", &Atr::offset, 0, 1000).Spin(2089)},
        Group("Display"),
        {4, Color(1101, &Atr::color)},
        {2, Thickness(1036, 2088, &Atr::width)},
        {5, Report(2087, "numbers", &Atr::report)},
    };
    return {.settings = {Atr(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1633, "Avg True Range (ATR)"},
            .pages = {{{1634, "Average True Range (ATR)"}}}};
}
const StudyKindMaker s_atr(kAtrStudy, Kind);

} // namespace
