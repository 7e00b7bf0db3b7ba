// An average that is quick in a trend and slow in noise.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Adaptive {
    int reserved = 1, period = 10, fast = 2, slow = 30, source = kCloseField;
    COLORREF color = kBlue;
    int width = 1;
    bool hidden = false;
};

constexpr int kLongest = 1'000'000; // that the client library takes

std::string Periods(const Adaptive& s) { return Format("%d,%d,%d", s.period, s.fast, s.slow); }
std::string ListLabel(const Adaptive& s) { return Periods(s) + " - " + GetPriceFieldName(s.source); }

StudyPlan Plan(const Adaptive& s, const std::string& symbol) {
    int warmUp = 0;
    for (const int period : {s.period, s.fast, s.slow}) warmUp += std::clamp(period, 0, kLongest);
    return {.title = "Adaptive Moving Average",
            .requests = {Format("AMA(%s,%s,%s)", symbol, GetPriceFieldName(s.source), Periods(s))},
            .warmUp = warmUp,
            .curves = {StudyCurve("AMA", s.color, s.width).Reported(true, "AMA(" + Periods(s) + ")")},
            .invertedWhenSelected = kMagenta};
}

StudyKind Kind() {
    using S = Adaptive;
    const auto period = [](UINT id, const char* label, DlgField field, UINT spin) {
        return Number(id, label, std::move(field), 1, 25000).Spin(spin).SpinRange(1, 1000);
    };
    const Settings rows = {
        {1, &S::reserved},
        Group("Settings"),
        StudySetting(2, period(1108, "Period:", &S::period, 1041)).OnPage(period(1108, "Length:", &S::period, 1041)),
        StudySetting(3, Number(1915, "Fast:", &S::fast, 0, kLongest).Spin(1042)).OnPage(period(1915, "Fast", &S::fast, 1042)),
        StudySetting(4, Number(1037, "Slow:", &S::slow, 0, kLongest).Spin(1044)).OnPage(period(1037, "Slow", &S::slow, 1044)),
        {5, Source(&S::source)},
        Group("Display"),
        {6, Color(1101, &S::color)},
        {7, Thickness(1036, 1043, &S::width)},
        StudySetting(8, Hidden(&S::hidden)).NoDefault(),
    };
    return {.settings = {S(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1640, "Adaptive Moving Average"},
            .pages = {{{1642, "AMA"}}},
            .list = {{.dialog = {1641, "Adaptive Moving Averages"},
                      .label = ListLabel,
                      .swatch = &S::color,
                      .hidden = &S::hidden,
                      .editsOne = false}},
            .defaultButtons = false};
}
const StudyKindMaker s_adaptive(kAdaptiveAverageStudy, Kind);

} // namespace
