// Moving averages, and envelopes a fixed percentage around one.
#include "ravolt/studies/overlays/MovingAverage.h"

#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/ListStudy.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyDefaults.h"

namespace {
using namespace study;

struct Average {
    int reserved = 1, length = 10, offset = 0, source = kCloseField;
    bool exponential = false;
    COLORREF color = kBlue;
    int width = 1;
    bool hidden = false, report = false;
};

struct Envelope {
    int reserved = 1, length = 20, offset = 0, source = kCloseField;
    bool exponential = false;
    double upperPercent = 10, lowerPercent = 10;
    COLORREF color = kBlue, basisColor = kRed;
    int width = 1, basisWidth = 1;
    bool showBasis = true, hidden = false, reportBasis = false, reportUpper = false, reportLower = false;
};

template <class S> std::string Request(const S& s, const std::string& symbol) {
    return Format("%s(%s,%s,%d,%d)", s.exponential ? "EMA" : "MA", symbol, GetPriceFieldName(s.source), s.length, s.offset);
}

template <class S> std::string CursorTitle(const char* name, const S& s, const std::string& more) {
    return Format("%s(%d%s%s%s)", name, s.length, s.offset ? Format(",%d", s.offset) : "", more, s.exponential ? ",exp" : "");
}

template <class S> std::string ListLabel(const S& s, const std::string& more) {
    return Format("%d,%d%s - %s%s", s.length, s.offset, more, GetPriceFieldName(s.source), s.exponential ? " (exp)" : "");
}

// Averages

StudyPlan PlanAverage(const Average& s, const std::string& symbol) {
    return {.title = "Moving Average",
            .requests = {Request(s, symbol)},
            .offset = s.offset,
            .curves = {StudyCurve("Close", s.color, s.width).Reported(s.report, CursorTitle("MA", s, ""))}};
}

std::string LabelAverage(const Average& s) { return ListLabel(s, ""); }

StudyKind AverageKind() {
    using S = Average;
    const Settings rows = {
        {1, &S::reserved},
        Group("Settings"),
        {2, Number(1108, "Length:", &S::length, 1, 25000).Spin(1041).SpinRange(1, 1000)},
        {3, Number(1035, "Offset:", &S::offset, -25000, 25000).Spin(1042).SpinRange(-1000, 1000)},
        {4, Source(&S::source)},
        {5, Check(1119, "Exponential", &S::exponential)},
        Group("Display"),
        {6, Color(1101, &S::color)},
        {7, Thickness(1036, 1043, &S::width)},
        {{8, 1}, Hidden(&S::hidden)},
        {{8, 2}, Report(2043, "values", &S::report), kKept},
    };
    return {.settings = {S(), kZeroWhenMissing, rows},
            .plan = PlanAverage,
            .dialog = {224, "Moving Average"},
            .pages = {{{1600, "Moving Average (MAVG)"}}},
            .list = {{.dialog = {223, "Moving Averages"},
                      .label = LabelAverage,
                      .swatch = &S::color,
                      .hidden = &S::hidden,
                      .volumeSource = &S::source}}};
}
const StudyKindMaker s_average(kMovingAverageStudy, AverageKind);

// Envelopes

std::string Percentages(const Envelope& s) { return Format(",%g%%,%g%%", s.upperPercent, s.lowerPercent); }

StudyPlan PlanEnvelope(const Envelope& s, const std::string& symbol) {
    const std::string title = CursorTitle("Env", s, Percentages(s));
    return {.title = "Envelope",
            .requests = {Request(s, symbol)},
            .offset = s.offset,
            .curves = {StudyCurve("Close", s.color, s.width).Times(1 + s.upperPercent / 100).Reported(s.reportUpper, title + "Upper"),
                       StudyCurve("Close", s.color, s.width).Times(1 - s.lowerPercent / 100).Reported(s.reportLower, title + "Lower"),
                       StudyCurve("Close", s.basisColor, s.basisWidth)
                           .Under()
                           .Shown(s.showBasis, StudyCurve::kHit)
                           .Reported(s.reportBasis && s.showBasis, title + "Basis")}};
}

std::string LabelEnvelope(const Envelope& s) { return ListLabel(s, Percentages(s)); }

StudyKind EnvelopeKind() {
    using S = Envelope;
    const Settings rows = {
        {1, &S::reserved},
        Group("Moving Average"),
        {3, Length(1108, 1041, &S::length)},
        {4, Number(1035, "Offset:", &S::offset, -1000, 1000).Spin(1042)},
        {6, Source(&S::source)},
        {7, Check(1119, "Exponential", &S::exponential)},
        {{12, 1}, Hidden(&S::hidden)},
        Group("Envelope"),
        {5, Number(1920, "%, Upper:", &S::upperPercent, 0, 100)},
        {{12, 2}, Number(1133, "%, Lower:", &S::lowerPercent, 0, 100), Fallback::Like(&S::upperPercent)},
        {8, Color(1101, &S::color)},
        {9, Thickness(1036, 1043, &S::width)},
        {{12, 4}, Report(2085, "Upper Envelope Line", &S::reportUpper)},
        {{12, 5}, Report(2083, "Lower Envelope Line", &S::reportLower)},
        Group("Basis Line"),
        {2, Check(1124, "Display", &S::showBasis)},
        {10, Color(1111, &S::basisColor)},
        {11, Thickness(1123, 1044, &S::basisWidth)},
        {{12, 3}, Report(2086, "Basis", &S::reportBasis)},
    };
    return {.settings = {S(), kZeroWhenMissing, rows},
            .plan = PlanEnvelope,
            .dialog = {1558, "Envelope"},
            .pages = {{{1612, "Envelope"}}},
            .list = {{.dialog = {1559, "Envelopes"}, .listBox = 1133, .label = LabelEnvelope, .swatch = &S::color, .hidden = &S::hidden}}};
}
const StudyKindMaker s_envelope(kEnvelopeStudy, EnvelopeKind);

} // namespace

void AddMovingAverageFromText(CDataPane& pane, const std::string& request, int width, COLORREF color) {
    const std::vector<std::string> parts = Split(request, ',');
    if (parts.size() < 4 || std::atoi(parts[2].c_str()) <= 0) return;
    AddMovingAverage(pane, std::atoi(parts[2].c_str()), std::atoi(parts[3].c_str()), width, color);
}

void AddMovingAverage(CDataPane& pane, int length, int offset, int width, COLORREF color) {
    PaneStudies& studies = pane.Studies();
    const bool isNew = !studies.FindStudy(kMovingAverageStudy);
    if (isNew) studies.AddStudyOfType(kMovingAverageStudy);
    auto& averages = static_cast<ListStudy&>(*studies.FindStudy(kMovingAverageStudy));
    if (isNew) averages.DeleteAllInstances();

    Average average = UserDefaults(averages.Kind()).As<Average>();
    average.length = length;
    average.offset = offset;
    average.width = width;
    average.color = color;
    averages.Append(StudySettings(average));
}
