// The stochastic of prices, of five lengths at once, of the RSI, and of the on balance volume.
#include "ravolt/studies/SettingRows.h"

namespace {
using namespace study;

struct Stochastic {
    int dSmoothing = 3, length = 14, kSmoothing = 1, upper = 80, lower = 20;
    int innerLength = 14; // of the RSI or the volume function
    COLORREF kColor = kBlue, dColor = kRed, levelColor = kBlack;
    int kWidth = 1, dWidth = 1, levelWidth = 1;
    bool autoScale = true, reportK = false, reportD = false;
    int volumeFunction = 0; // there is only this one
};
using S = Stochastic;
constexpr Stochastic kOfAnIndicator{.dSmoothing = 1};

// The inner length has the third place.
Settings Rows(const Fallback& missingSmoothing) {
    return {
        Group("%K"),
        {1, Length(1111, 1041, &S::length)},
        {12, Length(1121, 1048, &S::kSmoothing, "Smoothing:"), missingSmoothing},
        {6, Color(1113, &S::kColor)},
        {7, Thickness(1114, 1042, &S::kWidth)},
        {14, Report(2027, "%K", &S::reportK), kKept},
        Group("%D"),
        {2, Length(1112, 1043, &S::dSmoothing, "Smoothing:")},
        {8, Color(1115, &S::dColor)},
        {9, Thickness(1116, 1044, &S::dWidth)},
        {15, Report(2028, "%D", &S::reportD), kKept},
        Group("Bands"),
        {4, Number(1117, "Upper:", &S::upper, 0, 100).Spin(1045)},
        {5, Number(1120, "Lower:", &S::lower, 0, 100).Spin(1047)},
        {10, Color(1118, &S::levelColor)},
        {11, Thickness(1119, 1046, &S::levelWidth)},
        Group(""),
        {13, AutoScale(&S::autoScale)},
    };
}

StudyPlan Plan(const S& s, std::string title, const char* kField, const char* dField) {
    return {.title = std::move(title),
            .levels = Levels({s.upper, s.lower}, s.levelColor, s.levelWidth),
            .curves = {StudyCurve(kField, s.kColor, s.kWidth).Reported(s.reportK, Format("%%K(%d,%d)", s.length, s.kSmoothing)),
                       StudyCurve(dField, s.dColor, s.dWidth).Reported(s.reportD, Format("%%D(%d)", s.dSmoothing)), ErrorMarks()},
            .range = {{0, 100}},
            .fixedRange = !s.autoScale};
}
constexpr size_t kDCurve = 1;

// Of prices

std::string Lengths(const S& s) { return Format("%d(%d),%d", s.length, s.kSmoothing, s.dSmoothing); }
std::string Request(const S& s, const std::string& symbol, int length) {
    return Format("STOC(%s,%d,%d,%d)", symbol, length, s.dSmoothing, s.kSmoothing);
}

StudyPlan PlanStochastic(const S& s, const std::string& symbol) {
    StudyPlan plan = Plan(s, "Stochastic(" + Lengths(s) + ")", "StocK", "StocD");
    plan.requests = {Request(s, symbol, s.length)};
    return plan;
}

// Only %K is drawn; markers and cursor lines are those of the shortest length.
StudyPlan PlanMultiple(const S& s, const std::string& symbol) {
    StudyPlan plan = Plan(s, "MultiStoch(" + Lengths(s) + ")", "StocK", "StocD");
    plan.curves[kDCurve].uses &= ~StudyCurve::kDrawn;
    plan.requests = {Request(s, symbol, 5)};
    for (const int length : {13, 21, 34, 55}) {
        const size_t request = plan.requests.size();
        plan.requests.push_back(Request(s, symbol, length));
        plan.curves.push_back(StudyCurve("StocK", s.kColor, s.kWidth).Of(request).Only(StudyCurve::kDrawn | StudyCurve::kScaled));
        plan.curves.push_back(StudyCurve("StocD", s.dColor).Of(request).Only(StudyCurve::kScaled));
        plan.curves.push_back(ErrorMarks(request));
    }
    return plan;
}

StudyKind StochasticKind() {
    return {.settings = {S(), kZeroWhenMissing, Rows(1)},
            .plan = PlanStochastic,
            .dialog = {227, "Stochastic"},
            .pages = {{{1605, "Stochastic"}}}};
}
const StudyKindMaker s_stochastic(kStochasticStudy, StochasticKind);

StudyKind MultipleKind() {
    return {
        .settings = {S(), kZeroWhenMissing, Rows(1)}, .plan = PlanMultiple, .dialog = {227, "Stochastic"}, .defaultsOf = kStochasticStudy};
}
const StudyKindMaker s_multiple(kMultiStochStudy, MultipleKind);

// Of another indicator

StudyPlan PlanOfIndicator(const S& s, const std::string& symbol, const char* name, const char* keyword) {
    StudyPlan plan = Plan(s, Format("%s(%d,%s)", name, s.innerLength, Lengths(s)), "SrsiK", "SrsiD");
    plan.requests = {Format("%s(%s,%d,%d,%d,%d)", keyword, symbol, s.innerLength, s.length, s.dSmoothing, s.kSmoothing)};
    plan.curves[kDCurve].depth = 1;
    return plan;
}

StudyPlan PlanStochRsi(const S& s, const std::string& symbol) { return PlanOfIndicator(s, symbol, "StochRSI", "SRSI"); }

StudyPlan PlanTsv(const S& s, const std::string& symbol) {
    StudyPlan plan = PlanOfIndicator(s, symbol, "TSV", "TSV");
    plan.fixedRange = true;
    return plan;
}

StudyKind StochRsiKind() {
    const Settings inner = {Group("RSI"), {3, Length(1122, 1049, &S::innerLength)}};
    return {.settings = {kOfAnIndicator, kKeptWhenMissing, inner + Rows(kKept)},
            .plan = PlanStochRsi,
            .dialog = {1631, "StochRSI"},
            .pages = {{{1632, "StochRSI"}}}};
}
const StudyKindMaker s_stochRsi(kStochRsiStudy, StochRsiKind);

StudyKind TsvKind() {
    const Settings inner = {
        Group("Volume Function"),
        Radio(&S::volumeFunction, {{1324, "On Balance Volume"}, {1325, "Accumulation Distribution"}}).Disabled(),
        {3, Length(1122, 1049, &S::innerLength, "").Hidden()},
    };
    return {.settings = {kOfAnIndicator, kKeptWhenMissing, inner + Rows(kKept)},
            .plan = PlanTsv,
            .dialog = {1685, "Time-Segmented Volume (TSV) - Stoch of OBV"}};
}
const StudyKindMaker s_tsv(kTsvStudy, TsvKind);

} // namespace
