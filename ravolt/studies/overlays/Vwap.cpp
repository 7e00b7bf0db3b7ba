// The day's average price, weighted by volume.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Vwap {
    int reserved = 1, width = 1;
    COLORREF color = kBlue;
};

StudyPlan Plan(const Vwap& s, const std::string& symbol) {
    return {.title = "VWAP",
            .requests = {Format("VWAP(%s)", symbol)},
            .curves = {StudyCurve("Close", s.color, s.width).Only(~StudyCurve::kHit).Reported(true, "VWAP()")}};
}

std::string ListLabel(const Vwap&) { return "Just a VWAP"; }

StudyKind Kind() {
    const Settings rows = {
        {1, &Vwap::reserved}, Group("Display"), {2, Color(1101, &Vwap::color)}, {3, Thickness(1036, 1043, &Vwap::width)}};
    const char* caption = "VWAP - Volume-Weighted Average Price";
    return {.settings = {Vwap(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1615, caption},
            .list = {{.dialog = {1614, caption}, .label = ListLabel, .swatch = &Vwap::color, .editsOne = false, .removeAllEnds = true}},
            .defaultButtons = false};
}
const StudyKindMaker s_vwap(kVwapStudy, Kind);

} // namespace
