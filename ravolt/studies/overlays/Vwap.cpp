// The day's average price, weighted by volume.
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyDialog.h"

namespace {
using namespace study;

struct Vwap {
    int reserved = 1, width = 1;
    COLORREF color = kBlue;
    int length = 10, offset = 0, source = kCloseField; // the dialog shows these of an average, but the day's price has no use for them
    bool exponential = false;
};

struct ForgetAverage : StudyFormRules {
    ForgetAverage(CDialog& dialog, StudySettings& settings) : StudyFormRules(dialog, settings) {
        Vwap& s = settings.As<Vwap>();
        s = {.reserved = s.reserved, .width = s.width, .color = s.color};
    }
};

StudyPlan Plan(const Vwap& s, const std::string& symbol) {
    return {.title = "VWAP",
            .requests = {Format("VWAP(%s)", symbol)},
            .curves = {StudyCurve("Close", s.color, s.width).Only(~StudyCurve::kHit).Reported(true, "VWAP()")}};
}

std::string ListLabel(const Vwap&) { return "Just a VWAP"; }

StudyKind Kind() {
    const Settings rows = {
        {1, &Vwap::reserved},
        Group("Settings"),
        Number(1108, "Length:", &Vwap::length, 1, 25000).Spin(1041).SpinRange(1, 1000),
        Number(1035, "Offset:", &Vwap::offset, -25000, 25000).Spin(1042).SpinRange(-1000, 1000),
        Source(&Vwap::source, kCloseField),
        Check(1119, "Exponential", &Vwap::exponential),
        Group("Display"),
        {2, Color(1101, &Vwap::color)},
        {3, Thickness(1036, 1043, &Vwap::width)},
    };
    const char* caption = "VWAP - Volume-Weighted Average Price";
    return {.settings = {Vwap(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1615, caption},
            .list = {{.dialog = {1614, caption}, .label = ListLabel, .swatch = &Vwap::color, .editsOne = false, .removeAllEnds = true}},
            .formRules = RulesOf<ForgetAverage>,
            .defaultButtons = false};
}
const StudyKindMaker s_vwap(kVwapStudy, Kind);

} // namespace
