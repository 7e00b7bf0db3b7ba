// Two lines around a middle one: Bollinger bands, Keltner channels and Donchian channels.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Bands {
    int length = 20, source = kCloseField;
    COLORREF color = kBlue, middleColor = kRed;
    bool showMiddle = true;
    int reserved = 1, offset = 0, width = 1, middleWidth = 1;
    int exponential = 0; // Bollinger bands only keep it
    double distance = 2; // in standard deviations or true ranges
    bool hidden = false, reportMiddle = false, reportUpper = false, reportLower = false;
};
using S = Bands;

// `middle` is given its field, its title and when it is reported.
std::vector<StudyCurve> Curves(const S& s, const std::string& title, StudyCurve middle) {
    return {StudyCurve("Upper", s.color, s.width).Reported(s.reportUpper, title + "Up"),
            StudyCurve("Lower", s.color, s.width).Reported(s.reportLower, title + "Lo"),
            std::move(middle).Only(~StudyCurve::kScaled).Under()};
}

StudyCurve Basis(const S& s, const std::string& title) {
    return StudyCurve("Basis", s.middleColor, s.middleWidth).Reported(s.showMiddle && s.reportMiddle, title + "Ba");
}

std::string LabelWithDistance(const S& s) { return Format("%d,%g - %s", s.length, s.distance, GetPriceFieldName(s.source)); }

// Bollinger bands

StudyPlan PlanBollinger(const S& s, const std::string& symbol) {
    const std::string title = Format("BB(%d,%g)", s.length, s.distance);
    return {.title = "Bollinger Bands",
            .requests = {Format("BB(%s,%s,%d,%g)", symbol, GetPriceFieldName(s.source), s.length, s.distance)},
            .curves = Curves(s, title, Basis(s, title).Shown(s.showMiddle, StudyCurve::kHit))};
}

StudyKind BollingerKind() {
    const Settings rows = {
        {1, &S::reserved},
        {4, &S::offset},
        {7, &S::exponential},
        Group("Settings"),
        {3, Length(1108, 1041, &S::length)},
        {5, Number(1121, "Std Dev:", &S::distance, 0, 10)},
        {6, Source(&S::source)},
        {{12, 1}, Hidden(&S::hidden), 0, kKept},
        Group("Bands"),
        {8, Color(1101, &S::color)},
        {9, Thickness(1122, 1042, &S::width)},
        {{12, 3}, Report(2085, "Upper Band", &S::reportUpper), kKept},
        {{12, 4}, Check(2083, "Report Lower Band In Cursor Data Window", &S::reportLower), kKept},
        Column(),
        Group("Basis Line"),
        {2, Check(1124, "Display", &S::showMiddle)},
        {10, Color(1111, &S::middleColor)},
        {11, Thickness(1123, 1043, &S::middleWidth)},
        {{12, 2}, Report(2086, "Basis", &S::reportMiddle), kKept},
    };
    const char* caption = "Bollinger Bands";
    return {.settings = {S(), kZeroWhenMissing, rows},
            .plan = PlanBollinger,
            .dialog = {1553, caption},
            .pages = {{{1611, caption}}},
            .list = {{.dialog = {1552, caption},
                      .listBox = 1120,
                      .label = LabelWithDistance,
                      .swatch = &S::color,
                      .hidden = &S::hidden,
                      .volumeSource = &S::source}}};
}
const StudyKindMaker s_bollinger(kBollingerStudy, BollingerKind);

// Keltner channels

StudyPlan PlanKeltner(const S& s, const std::string& symbol) {
    const std::string title = Format("Ke(%d)", s.length);
    return {.title = "Keltner Channel",
            .requests = {Format("KE(%s,%s,%d,%d,%g,%d)", symbol, GetPriceFieldName(s.source), s.length, s.offset, s.distance,
                                int(s.exponential != 0))},
            .offset = s.offset,
            .curves = Curves(s, title, Basis(s, title).Shown(s.showMiddle))};
}

std::string LabelKeltner(const S& s) { return LabelWithDistance(s) + (s.exponential ? " (exp)" : ""); }

StudyKind KeltnerKind() {
    const Settings rows = {
        {1, &S::reserved},
        {4, &S::offset},
        Group("Settings"),
        {3, Length(1108, 1041, &S::length)},
        {5, Source(&S::source)},
        {6, Check(2032, "Exponential", &S::exponential)},
        {11, Hidden(&S::hidden)},
        Group("Bands"),
        {15, Number(2033, "Multiplier:", &S::distance, 0, 50)},
        {7, Color(1101, &S::color)},
        {8, Thickness(1122, 1042, &S::width)},
        {13, Report(2085, "Upper Band", &S::reportUpper)},
        {14, Check(2083, "Report Lower Band In Cursor Data Window", &S::reportLower)},
        Group("Basis Line"),
        {2, Check(1124, "Display", &S::showMiddle)},
        {9, Color(1111, &S::middleColor)},
        {10, Thickness(1123, 1043, &S::middleWidth)},
        {12, Report(2086, "Basis", &S::reportMiddle)},
    };
    return {.settings = {S{.length = 10, .source = kAvgHLCField}, kKeptWhenMissing, rows},
            .plan = PlanKeltner,
            .dialog = {1668, "Keltner Channel"},
            .pages = {{{1670, "Keltner Channel"}}},
            .list = {{.dialog = {1669, "Keltner Channels"},
                      .listBox = 1120,
                      .label = LabelKeltner,
                      .swatch = &S::color,
                      .hidden = &S::hidden,
                      .volumeSource = &S::source}}};
}
const StudyKindMaker s_keltner(kKeltnerStudy, KeltnerKind);

// Donchian channels

std::string LabelDonchian(const S& s) { return Format("%d,%d", s.length, s.offset); }

StudyPlan PlanDonchian(const S& s, const std::string& symbol) {
    const std::string title = Format("DC(%s)", s.offset ? LabelDonchian(s) : std::to_string(s.length));
    const StudyCurve middle =
        StudyCurve("Mid", s.middleColor, s.middleWidth).Shown(s.showMiddle, StudyCurve::kHit).Reported(s.reportMiddle, title + "Mid");
    return {.title = "Donchian Channels",
            .requests = {Format("PRC(%s,%d,%d)", symbol, s.length, s.offset)},
            .offset = s.offset,
            .curves = Curves(s, title, middle)};
}

StudyKind DonchianKind() {
    constexpr COLORREF kTeal = RGB(0, 128, 128);
    const Settings rows = {
        {1, &S::reserved},
        Group("Settings"),
        {3, Length(1108, 1041, &S::length)},
        {4, Number(1035, "Offset:", &S::offset, -1000, 1000).Spin(1042)},
        StudySetting({9, 1}, Hidden(&S::hidden)).NoDefault(),
        Group("Channels"),
        {5, Color(1101, &S::color)},
        {6, Thickness(1036, 1043, &S::width)},
        {{9, 4}, Report(2030, "Upper", &S::reportUpper), kKept},
        {{9, 2}, Report(2031, "Lower", &S::reportLower), kKept},
        Column(),
        Group("Midpoint"),
        {2, Check(1124, "Display", &S::showMiddle)},
        {7, Color(1111, &S::middleColor)},
        {8, Thickness(1123, 1044, &S::middleWidth)},
        {{9, 3}, Report(2029, "Midpoint", &S::reportMiddle), kKept},
    };
    return {
        .settings = {S{.color = kTeal, .middleColor = kGrey, .showMiddle = false}, kZeroWhenMissing, rows},
        .plan = PlanDonchian,
        .dialog = {1566, "Donchian Channel"},
        .pages = {{{1606, "Donchian Channel"}}},
        .list = {
            {.dialog = {1567, "Donchian Channels"}, .listBox = 1145, .label = LabelDonchian, .swatch = &S::color, .hidden = &S::hidden}}};
}
const StudyKindMaker s_donchian(kDonchianStudy, DonchianKind);

} // namespace
