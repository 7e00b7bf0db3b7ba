// The commodity channel index, as a line, a histogram or both.
#include "platform/ui/include/Dialog.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Cci {
    int length = 20, source = kAvgHLCField, upper = 100, lower = -100;
    COLORREF color = kBlue, levelColor = kBlack, aboveColor = kDarkGreen, belowColor = kRed;
    int width = 1, levelWidth = 1;
    bool autoScale = true, report = false, showLine = true, showHistogram = true, showZero = true;
};

constexpr UINT kShowLine = 2061, kShowHistogram = 1139;

StudyPlan Plan(const Cci& s, const std::string& symbol) {
    const std::string title = Format("CCI(%d)", s.length);
    const auto paintHistogram = [=](CDataPane& pane, CDC& dc, TRecordSet* set, int16_t field) {
        pane.DrawSignedHistogram(dc, set, field, s.aboveColor, s.belowColor);
    };
    return {.title = title,
            .requests = {Format("CCI(%s,%s,%d)", symbol, GetPriceFieldName(s.source), s.length)},
            .levels = s.showZero ? Levels({s.upper, s.lower, 0}, s.levelColor, s.levelWidth)
                                 : Levels({s.upper, s.lower}, s.levelColor, s.levelWidth),
            .curves = {StudyCurve("CCI", s.aboveColor).PaintedBy(paintHistogram).Only(StudyCurve::kDrawn).Shown(s.showHistogram),
                       StudyCurve("CCI", s.color, s.width).Shown(s.showLine, ~StudyCurve::kDrawn).Reported(s.report, title)},
            .range = {{-200, 200}},
            .fixedRange = !s.autoScale};
}

void KeepOneShown(CDialog& dialog, UINT control) {
    if ((control == kShowLine || control == kShowHistogram) && !dialog.IsDlgButtonChecked(control))
        dialog.CheckDlgButton(control == kShowLine ? kShowHistogram : kShowLine, 1);
}

StudyKind Kind() {
    using S = Cci;
    const Settings rows = {
        Group("Calculation"),
        {1, Length(1108, 1041, &S::length)},
        {9, Source(&S::source, kAvgOCField), kAvgHLCField},
        {10, Report(2087, "CCI", &S::report), kKept},
        Group("CCI Graph"),
        {11, Check(kShowLine, "Display Envelope", &S::showLine), kKept},
        {4, Color(1101, &S::color)},
        {5, Thickness(1036, 1042, &S::width)},
        {12, Check(kShowHistogram, "Display Histogram", &S::showHistogram), kKept},
        {14, Colour(1102, "Above-Zero Color:", &S::aboveColor), kKept},
        {15, Colour(1103, "Below-Zero Color:", &S::belowColor), kKept},
        Group("Level Lines"),
        {2, Number(1117, "Upper:", &S::upper, 0, 200).Spin(1043)},
        {3, Number(1120, "Lower:", &S::lower, -200, 0).Spin(1044)},
        {6, Color(1118, &S::levelColor)},
        {7, Thickness(1119, 1045, &S::levelWidth)},
        {13, Check(2060, "Display Zero Line", &S::showZero), kKept},
        Group(""),
        {8, AutoScale(&S::autoScale), 1},
    };
    const char* caption = "Commodity Channel Index (CCI)";
    return {.settings = {S(), kZeroInLayouts, rows},
            .plan = Plan,
            .dialog = {1658, caption},
            .pages = {{{1659, caption}}},
            .controlRule = KeepOneShown};
}
const StudyKindMaker s_cci(kCciStudy, Kind);

} // namespace
