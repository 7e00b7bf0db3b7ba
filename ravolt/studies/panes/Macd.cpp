// The difference of two averages with its signal line: in prices (MACD) or in percent (PPO).
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Macd {
    int length1 = 12, length2 = 26, smoothing = 9, source = kCloseField;
    bool simple = false, dropLines = false, showHistogram = true, overlayLines = true, showCenter = true;
    COLORREF color = kBlue, signalColor = kRed, centerColor = kBlack;
    int width = 1, signalWidth = 1, centerWidth = 1;
    COLORREF upAbove = kMagenta, upBelow = kMagenta, downAbove = kMagenta, downBelow = kMagenta; // of zero, then of the signal
    bool sameColors = true, report = false, reportHistogram = false, reportSignal = false;
};

enum Control : UINT { kUpAbove = 1153, kUpBelow = 2062, kDownAbove = 1154, kDownBelow = 1152, kSameColors = 1714, kMakeDistinct = 2063 };

Settings Rows(const char* name) {
    using S = Macd;
    const Fallback first = Fallback::Like(&S::upAbove);
    return {
        Group(name),
        {1, Length(1125, 1041, &S::length1, "Length1:")},
        {2, Length(1126, 1042, &S::length2, "Length2:")},
        {4, Source(&S::source)},
        {15, Check(1253, "Simple Moving Average (Oscillator)", &S::simple), 0},
        {7, Color(1130, &S::color)},
        {8, Thickness(1131, 1043, &S::width)},
        {16, Check(1254, "Drop Lines", &S::dropLines), 0},
        {17, Report(2084, name, &S::report), 0},
        Column(),
        Group("Signal Line"),
        {3, Length(1127, 1044, &S::smoothing, "Smoothing:")},
        {9, Color(1128, &S::signalColor)},
        {10, Thickness(1129, 1045, &S::signalWidth)},
        {19, Report(2042, "Signal Line", &S::reportSignal), 0},
        Group("Center Line"),
        {11, Check(1144, "Display", &S::showCenter)},
        {12, Color(1118, &S::centerColor)},
        {13, Thickness(1119, 1047, &S::centerWidth)},
        Column(),
        Group("Histogram"),
        {5, Check(1139, "Display", &S::showHistogram)},
        {6, Check(1148, "Overlay", &S::overlayLines)},
        {20, Colour(kUpBelow, "(When Fast > 0 && Fast < Slow)", &S::upBelow), first, kKept},
        {22, Colour(kDownBelow, "(When Fast < 0 && Fast < Slow)", &S::downBelow), first, kKept},
        {14, Colour(kUpAbove, "(When Fast > 0 && Fast > Slow)", &S::upAbove), kMagenta},
        {21, Colour(kDownAbove, "(When Fast < 0 && Fast > Slow)", &S::downAbove), first, kKept},
        Line(""),
        {23, Check(kSameColors, "Same Colors", &S::sameColors), 1},
        Push(kMakeDistinct, "Make Distinct"),
        Line(""),
        {18, Report(2058, "Histogram", &S::reportHistogram), 0},
    };
}

void HistogramColors(CDialog& dialog, UINT control) {
    constexpr std::pair<UINT, COLORREF> kDistinct[] = {
        {kUpAbove, kGreen}, {kUpBelow, RGB(127, 0, 0)}, {kDownAbove, kDarkGreen}, {kDownBelow, kRed}};
    const auto box = [&](UINT id) -> CColorListBox& { return static_cast<CColorListBox&>(*dialog.GetDlgItem(id)); };
    if (control == kMakeDistinct) {
        dialog.CheckDlgButton(kSameColors, 0);
        for (const auto& [id, color] : kDistinct) box(id).SelectColor(color);
        return;
    }
    const UINT leader = control == 0 || control == kSameColors ? UINT(kUpBelow) : control;
    const bool ofHistogram = std::ranges::any_of(kDistinct, [&](const auto& entry) { return entry.first == leader; });
    if (!ofHistogram || !dialog.IsDlgButtonChecked(kSameColors)) return;
    for (const auto& [id, color] : kDistinct)
        if (id != leader) box(id).SelectColor(box(leader).GetColor());
}

// `name` is also the keyword and the main field.
StudyPlan Plan(const Macd& s, const std::string& symbol, const char* name, bool histogramMarkedFirst) {
    using Curve = StudyCurve;
    const bool lines = !s.showHistogram || s.overlayLines;
    const auto paintHistogram = [=](CDataPane& pane, CDC& dc, TRecordSet* set, int16_t field) {
        pane.DrawComparedHistogram(dc, set, field, set->GetFieldIx(name), set->GetFieldIx("Signal"),
                                   {s.upAbove, s.upBelow, s.downAbove, s.downBelow});
    };
    const Curve histogram = Curve("Diff", s.upAbove).PaintedBy(paintHistogram).Under(-1).Shown(s.showHistogram);
    const unsigned earlyMarker = histogramMarkedFirst ? Curve::kMarked : 0u, lateMarker = Curve::kMarked & ~earlyMarker;
    return {.title = Format("%s(%d,%d,%d)%s", name, s.length1, s.length2, s.smoothing, s.simple ? "(Osc)" : ""),
            .requests = {Format("%s(%s,%s,%d,%d,%d,%d)", name, symbol, GetPriceFieldName(s.source), s.length1, s.length2, s.smoothing,
                                int(s.simple))},
            .levels = {{0, s.centerColor, s.centerWidth, s.showCenter}},
            .curves = {Curve(histogram).Only(~lateMarker).Reported(s.showHistogram && s.reportHistogram, name),
                       Curve(name, s.color).AsHistogram().Only(Curve::kDrawn).Shown(lines && s.dropLines),
                       Curve(name, s.color, s.width).Shown(lines, lateMarker).Reported(lines && s.report, name),
                       Curve("Signal", s.signalColor, s.signalWidth).Shown(lines).Reported(lines && s.reportSignal, "Signal"),
                       Curve(histogram).Only(lateMarker).Shown(lines)}};
}
StudyPlan PlanMacd(const Macd& s, const std::string& symbol) { return Plan(s, symbol, "MACD", false); }
StudyPlan PlanPpo(const Macd& s, const std::string& symbol) { return Plan(s, symbol, "PPO", true); }

StudyKind MacdKind() {
    return {.settings = {Macd(), kZeroWhenMissing, Rows("MACD")},
            .plan = PlanMacd,
            .dialog = {1554, "MACD"},
            .pages = {{{1603, "MACD"}}},
            .controlRule = HistogramColors};
}
const StudyKindMaker s_macd(kMacdStudy, MacdKind);

StudyKind PpoKind() {
    const char* caption = "Percent Price Oscillator (PPO)";
    const Fallbacks fallbacks{.missingDefaults = StoredMembers::MissingBlock::kTakeFallbacks};
    return {.settings = {Macd(), fallbacks, Rows("PPO")},
            .plan = PlanPpo,
            .dialog = {1688, caption},
            .pages = {{{1689, caption}}},
            .controlRule = HistogramColors};
}
const StudyKindMaker s_ppo(kPpoStudy, PpoKind);

} // namespace
