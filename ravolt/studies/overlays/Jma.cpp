// The smooth moving average, in one colour while it rises and another while it falls.
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Jma {
    int length = 7, phase = 50, offset = 0, source = kCloseField;
    COLORREF risingColor = kBlue, fallingColor = kBlue;
    int style = PS_SOLID, width = 1;
    bool singleColor = false, hidden = false, report = false;
};

constexpr UINT kRising = 1101, kFalling = 1799, kSingleColor = 1714; // only files set that switch

StudyPlan Plan(const Jma& s, const std::string& symbol) {
    const std::string title = s.phase ? Format("JMA(%d,%d)", s.length, s.phase) : Format("JMA(%d)", s.length);
    return {.title = "Jurik JMA",
            .requests = {Format("JMA(%s,%s,%d,%d,%d)", symbol, GetPriceFieldName(s.source), s.length, s.phase, s.offset)},
            .offset = s.offset,
            .curves = {StudyCurve("Close", s.risingColor, s.width).Falling(s.fallingColor).Style(s.style).Reported(s.report, title)}};
}

std::string ListLabel(const Jma& s) { return Format("%d,%d - %s", s.length, s.offset, GetPriceFieldName(s.source)); }

void ApplySingleColor(CDialog& dialog, UINT) {
    const auto box = [&](UINT id) -> CColorListBox& { return static_cast<CColorListBox&>(*dialog.GetDlgItem(id)); };
    if (dialog.IsDlgButtonChecked(kSingleColor)) box(kFalling).SelectColor(box(kRising).GetColor());
}

StudyKind Kind() {
    using S = Jma;
    const Settings rows = {
        Group("Settings"),
        {1, Number(1108, "Smoothing", &S::length, 3, 100).Spin(1041)},
        {2, Number(1037, "Phase", &S::phase, -100, 100).Spin(1044)},
        {3, Number(1035, "Offset:", &S::offset, -25000, 25000).Spin(1042).SpinRange(-1000, 1000)},
        {4, Source(&S::source)},
        Group("Display"),
        {5, Colour(kRising, "Ascending Color", &S::risingColor)},
        {6, Colour(kFalling, "Descending Color", &S::fallingColor).If(kSingleColor, Unchecked)},
        {8, PenStyle(1182, "Style", &S::style)},
        {9, Thickness(1036, 1043, &S::width)},
        {10, Hidden(&S::hidden)},
        {11, Report(2043, "values", &S::report)},
        {7, Check(kSingleColor, "", &S::singleColor).Hidden()},
    };
    return {.settings = {S(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1724, "Jurik Research Moving Average (JMA)"},
            .list = {{.dialog = {1725, "Jurik Research Moving Averages (JMA)"},
                      .label = ListLabel,
                      .swatch = &S::risingColor,
                      .hidden = &S::hidden,
                      .volumeSource = &S::source}},
            .controlRule = ApplySingleColor};
}
const StudyKindMaker s_jma(kJmaStudy, Kind);

} // namespace
