// The pivot levels of the day and of the week: one horizontal piece for each period, with a label.
#include "ECommon/EPrice.h"
#include "platform/core/include/Services.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyCommands.h"
#include "ravolt/studies/StudyDialog.h"
#include "ravolt/studies/StudyInstance.h"

#include <array>

namespace {
using namespace study;

enum Period { kDaily, kWeekly };

// The lines, in their stored order.
constexpr size_t kPivot = 0, kHigh = 2, kLow = 3, kFirstOfLastPeriod = 5, kLastHigh = 7, kLastLow = 8, kLastClose = 9, kSteps = 8,
                 kFirstResistance = 10, kFirstSupport = kFirstResistance + kSteps, kFirstUserLine = kFirstSupport + kSteps, kLines = 32;

struct LineRow {
    const char* field;
    UINT check, color, width, spin, style, percent = 0;
};
// clang-format off
constexpr LineRow kLineRows[kLines] = {
    {"Pivot",     2288, 1116, 1054, 2289, 2290}, {"Open",     2327, 1121, 1059, 2344, 2345}, {"High",     2347, 1157, 1060, 2348, 2349},
    {"Low",       2351, 2359, 1061, 2352, 2353}, {"Close",    2355, 1124, 1062, 2356, 2357},
    {"YestPivot", 2379, 1123, 1067, 2383, 2381}, {"YestOpen", 2360, 1122, 1063, 2363, 2364}, {"YestHigh", 2366, 1158, 1064, 2367, 2368},
    {"YestLow",   2370, 2371, 1065, 2372, 2373}, {"YestClose", 2375, 1125, 1066, 2376, 2377},
    {"R05", 2256, 1102, 1037, 2270, 2260}, {"R10", 2259, 1104, 1038, 2269, 2261}, {"R15", 2257, 1103, 1039, 2268, 2262},
    {"R20", 2254, 1105, 1040, 2267, 2263}, {"R25", 2258, 1106, 1048, 2266, 2264}, {"R30", 2255, 1107, 1050, 1051, 2265},
    {"R35", 2291, 1126, 1068, 2292, 2293}, {"R40", 2294, 1127, 1069, 1070, 2295},
    {"S05", 2271, 1109, 1044, 2272, 2273}, {"S10", 2274, 1111, 1045, 2279, 2280}, {"S15", 2277, 1112, 1046, 2281, 2282},
    {"S20", 2275, 1113, 1047, 2283, 2284}, {"S25", 2278, 1114, 1049, 2285, 2286}, {"S30", 2276, 1115, 1052, 1053, 2287},
    {"S35", 2296, 1128, 1071, 2297, 2298}, {"S40", 2299, 1129, 1072, 1073, 2300},
    {"U1", 2304, 1108, 1041, 2305, 2306, 2328}, {"U2", 2307, 1110, 1042, 2312, 2313, 2329}, {"U3", 2310, 1117, 1043, 2314, 2315, 2330},
    {"U4", 2308, 1118, 1055, 2316, 2317, 2331}, {"U5", 2311, 1119, 1056, 2318, 2319, 2332}, {"U6", 2309, 1120, 1057, 1058, 2320, 2333},
};
// clang-format on

struct PivotLine {
    bool shown = false;
    COLORREF color = kBlack;
    int width = 1, style = PS_SOLID;
    bool showPercent = false;
    double percent = 0; // of the distance between high and low
};

constexpr std::array<PivotLine, kLines> FactoryLines() {
    std::array<PivotLine, kLines> lines;
    for (size_t i = 0; i < kLines; ++i) {
        if (i < kFirstOfLastPeriod)
            lines[i].color = RGB(0, 0, 127);
        else if (i < kFirstResistance)
            lines[i] = {.color = kRed, .style = PS_DOT};
        else if (i < kFirstUserLine)
            lines[i].color = i < kFirstSupport ? RGB(127, 0, 0) : kDarkGreen;
        else
            lines[i].showPercent = true;
    }
    for (const size_t i :
         {kPivot, kLastHigh, kLastLow, kLastClose, kFirstResistance + 1, kFirstResistance + 3, kFirstSupport + 1, kFirstSupport + 3})
        lines[i].shown = true;
    return lines;
}

struct Pivots {
    int formula = 0;
    std::array<PivotLine, kLines> lines = FactoryLines();
    int toMode = 0, toHour = 13, toMinute = 0, fromMode = 0, fromHour = 8, fromMinute = 0; // mode 0: the session's own end
    bool hidden = false;
    int reserved = 0;
    bool drawLabels = true, shortLabels = true, labelPrices = true;
    int periodsToView = 1000; // this and the next are only kept
    bool labelsRight = false;
};

struct LineNames {
    std::string inDialog, full, brief;
};

LineNames NamesOf(Period period, size_t line) {
    const std::string field = kLineRows[line].field, mark = period == kWeekly ? "W" : "";
    if (line >= kFirstUserLine) return {period == kWeekly ? mark + field : "#" + field.substr(1), mark + field, mark + field};
    if (line >= kFirstResistance) return {Format("%s%c %c.%c", mark, field[0], field[1], field[2]), mark + field, mark + field};
    const std::string price = kLineRows[line % kFirstOfLastPeriod].field;
    if (line < kFirstOfLastPeriod) return {price, period == kWeekly ? "Weekly " + price : price, mark + price[0]};
    if (period == kWeekly) return {"Last Week " + price, "Last Week " + price, std::string("LW") + price[0]};
    return {"Yest " + price, field, std::string("Y") + price[0]};
}

constexpr const char* kTitles[] = {"Daily Pivot", "Weekly Pivot"};

// One curve for each line, shown or not.
template <Period period> StudyPlan Plan(const Pivots& s, const std::string& symbol) {
    std::string request = Format("PVT(%s,%s,%d,%d,%d,%d,%d,%d,%d,", symbol, period == kWeekly ? "W" : "D", s.formula, s.fromMode,
                                 s.fromHour, s.fromMinute, s.toMode, s.toHour, s.toMinute);
    for (size_t i = kFirstUserLine; i < kLines; ++i) request += Format("%d,%f,", int(s.lines[i].shown), s.lines[i].percent / 100);
    StudyPlan plan{.title = kTitles[period], .requests = {request + ")"}, .reachesWholePane = true};
    for (size_t i = 0; i < kLines; ++i) {
        const PivotLine& line = s.lines[i];
        plan.curves.push_back(
            StudyCurve(kLineRows[i].field, line.color, line.width).Style(line.style).Only(StudyCurve::kHit).Shown(line.shown));
    }
    return plan;
}

class PivotLevels : public StudyInstance {
public:
    using StudyInstance::StudyInstance;

    void Draw(CDC& dc, bool selected) override {
        if (!SuitsInterval()) return;
        const int mode = dc.SetBkMode(TRANSPARENT);
        for (size_t line = 0; line < kLines; ++line)
            if (Shown<Pivots>().lines[line].shown) DrawLine(dc, line, selected);
        dc.SetBkMode(mode);
    }

    std::optional<int> DistanceTo(CPoint point) const override { return SuitsInterval() ? StudyInstance::DistanceTo(point) : std::nullopt; }

    std::optional<ValueRange> Range(const ScaleInfo& scale) const override {
        if (!SuitsInterval()) return std::nullopt;
        const auto top = Outermost(kFirstResistance, kHigh, kLastHigh), bottom = Outermost(kFirstSupport, kLow, kLastLow);
        if (!top && !bottom) return std::nullopt;
        return ValueRange{bottom ? bottom->min : scale.dMin, top ? top->max : scale.dMax};
    }

private:
    Period GetPeriod() const { return m_kind.type == kWeeklyPivotStudy ? kWeekly : kDaily; }

    bool IsIntervalUpTo(uint32_t longest) const {
        const uint32_t interval = Set() ? Set()->GetIntervalDWord() : ETime::kTicks;
        return interval >= ETime::kMinute && interval <= longest;
    }
    bool SuitsInterval() const { return IsIntervalUpTo(StudyRowOf(m_kind.type).longestInterval); }
    bool HasLabels() const {
        return Shown<Pivots>().drawLabels && IsIntervalUpTo(GetPeriod() == kWeekly ? ETime::kDaily - 1 : uint32_t(ETime::kHour));
    }

    std::optional<ValueRange> Outermost(size_t firstStep, size_t price, size_t lastPrice) const {
        const auto& lines = Shown<Pivots>().lines;
        size_t step = firstStep + kSteps - 1;
        while (step > firstStep && !lines[step].shown) --step;
        for (const size_t line : {step, price, lastPrice})
            if (const auto range = lines[line].shown ? RangeOf(Plan().curves[line]) : std::nullopt) return range;
        return std::nullopt;
    }

    // All pieces of the window, however little of it is painted: each label has to find the same place every time.
    void DrawLine(CDC& dc, size_t line, bool selected) {
        const StudyCurve& curve = Plan().curves[line];
        const auto [set, field] = SourceOf(curve);
        const CTRecordSetLocker lock(set);
        int32_t first = 0, last = 0;
        if (field < 0 || !set->GetRecRange(&first, &last)) return;
        const int width = PenWidth(curve.width, selected);
        CPen pen(ValidPenStyle(curve.style), width, curve.color);
        const CSelect select(dc, pen);
        const CRect& pane = m_pane.GetRect();

        std::optional<double> level;
        CPoint from, at;
        const auto endPiece = [&](int right, bool newest) {
            if (!level || right <= std::max(from.x, pane.left)) return;
            dc.MoveTo(from);
            dc.LineTo(right, from.y);
            if (!HasLabels()) return;
            const int end =
                AddLabel(dc, LabelText(line, *level, set->GetPriceType(field)), from, newest ? pane.right : right, curve.color, width);
            if (newest && StandsForThePeriod(line) && !dc.IsPrinting()) m_pane.GetHScale()->WantRoomUntil(end - pane.left);
        };
        for (int32_t record = first; record <= last; ++record) {
            double value;
            if (!set->GetRecDouble(record, field, &value)) continue;
            at.x = pane.left + m_pane.GetHScale()->XFromIndex(record);
            if (value == level) continue;
            at.y = pane.top + m_pane.GetVScale()->YFromValue(value);
            if (level && at.y == from.y) continue;
            endPiece(at.x, false);
            from = {level ? at.x : std::max(at.x, pane.left), at.y};
            level = value;
        }
        endPiece(GetPeriod() == kDaily ? pane.right : at.x, true);
    }

    std::string LabelText(size_t line, double level, uint8_t priceType) const {
        const Pivots& s = Shown<Pivots>();
        const LineNames names = NamesOf(GetPeriod(), line);
        std::string text = s.shortLabels ? names.brief : names.full;
        if (line == kPivot) text += Format("(%d)", s.formula);
        const uint8_t notation = m_pane.GetVScale()->NotationOf(priceType);
        if (s.labelPrices) text += " " + Trim(m_pane.GetView().WithDecimals(PriceDoubleToText(level, notation), notation)) + " ";
        if (s.lines[line].showPercent) text += Format("(%.1f%%)", s.lines[line].percent);
        return text;
    }

    // Others move with the trades, and so would the whole chart.
    static bool StandsForThePeriod(size_t line) { return line == kPivot || (line >= kFirstOfLastPeriod && line < kFirstUserLine); }

    // Answers where it would end if it were alone.
    int AddLabel(const CDC& dc, std::string text, CPoint from, int roomEnd, COLORREF color, int width) {
        constexpr int kGap = 3;
        const CSize size = dc.GetTextExtent(text);
        const int left = std::max(from.x, m_pane.GetRect().left) + kGap, right = left + size.cx + kGap, bottom = from.y - width / 2 - 1;
        m_pane.GetLabelRects().AddLabel({.rect = {left, bottom - size.cy, right, bottom},
                                         .from = from,
                                         .to = from,
                                         .text = std::move(text),
                                         .textColor = color,
                                         .backColor = m_pane.GetChartBackColor(),
                                         .roomEnd = roomEnd});
        return right;
    }
};

// The dialogs

enum Control : UINT { kFromTime = 2335, kToTime = 2337, kPeriodsToView = 2385, kRight = 2390 };

class PivotRules : public StudyFormRules {
public:
    using StudyFormRules::StudyFormRules;

    void Exchange(CDataExchange& dx) override {
        Pivots& s = m_settings.As<Pivots>();
        ExchangeTime(dx, kFromTime, s.fromHour, s.fromMinute);
        ExchangeTime(dx, kToTime, s.toHour, s.toMinute);
    }
    void OnClick(UINT control) override {
        if (control == kRight) AfxMessageBox(m_dialog.GetDlgItem(kFromTime) ? "Not done yet in Beta." : "Not done yet in beta.");
    }
    void OnTyped(UINT control) override {
        if (control == kPeriodsToView) AfxMessageBox("Not done yet in beta.");
    }

private:
    void ExchangeTime(const CDataExchange& dx, UINT control, int& hour, int& minute) {
        constexpr int kYear2000 = 100;
        auto* picker = static_cast<CDateTimeCtrl*>(m_dialog.GetDlgItem(control));
        if (!picker) return; // weeks have none
        std::tm time = {};
        if (!dx.m_bSaveAndValidate) {
            time.tm_year = kYear2000;
            time.tm_mday = 1;
            time.tm_hour = std::clamp(hour, 0, 23);
            time.tm_min = std::clamp(minute, 0, 59);
            picker->SetTime(&time);
        } else if (picker->GetTime(time)) {
            hour = time.tm_hour;
            minute = time.tm_min;
        }
    }
};

constexpr int kPlacesOfLine = 6, kFirstLinePlace = 2, kAfterLines = kFirstLinePlace + kPlacesOfLine * int(kLines);

template <class T> DlgField OfLine(size_t line, T PivotLine::*member) {
    return [line, member](Pivots& s) -> T& { return s.lines[line].*member; };
}

Settings LineControls(Period period, size_t line) {
    constexpr int kWidthField = 56;
    const LineRow& ids = kLineRows[line];
    const int place = kFirstLinePlace + kPlacesOfLine * int(line);
    const DlgField percent = OfLine(line, &PivotLine::percent);
    return {{place, Check(ids.check, NamesOf(period, line).inDialog, OfLine(line, &PivotLine::shown))},
            {place + 5, ids.percent ? StudySetting::Member(Number(ids.percent, "", percent, -500, 500).Size(kWidthField)) : percent},
            {place + 1, Colour(ids.color, "", OfLine(line, &PivotLine::color))},
            {place + 2, Number(ids.width, "", OfLine(line, &PivotLine::width), 1, 50).Spin(ids.spin).Size(kWidthField)},
            {place + 3, PenStyle(ids.style, "", OfLine(line, &PivotLine::style)).If(ids.width, Below(2))},
            {place + 4, OfLine(line, &PivotLine::showPercent)}};
}

// Two runs of lines side by side; one below the other they would not fit a small screen.
Settings PairedLines(Period period, const char* heading, size_t firstLeft, size_t firstRight) {
    Settings rows = {Group(heading), Grid({"", "Color:", "Thickness:", "Style:", "", "", "Color:", "Thickness:", "Style:"})};
    for (size_t left = firstLeft, right = firstRight; left < firstRight; ++left, ++right)
        rows = rows + Settings{Line(NamesOf(period, left).inDialog)} + LineControls(period, left)
               + Settings{Label(0, NamesOf(period, right).inDialog)} + LineControls(period, right);
    return rows;
}

Settings UserLines(Period period) {
    Settings rows = {Group("User-Defined Percentages of Distance between High and Low"),
                     Grid({"", "Pctage", "Color:", "Thickness:", "Style:"})};
    for (size_t line = kFirstUserLine; line < kLines; ++line)
        rows = rows + Settings{Line(NamesOf(period, line).inDialog)} + LineControls(period, line);
    return rows;
}

Settings Calculation(Period period) {
    using S = Pivots;
    const Settings always = {
        Group("How Pivot is Calculated"),
        {1, Choice(2361, "Pivot is:", &S::formula,
                   {"(PrevHigh + PrevLow + PrevClose)/3", "(PrevOpen + PrevHigh + PrevLow + PrevClose)/4", "(PrevOpen + PrevClose)/2",
                    "(PrevHigh + PrevLow + 2 * Open)/4 (Woody's)", "(PrevHigh + PrevLow + Open)/3 (open-based)"})},
        {kAfterLines + 1, &S::toHour},
        {kAfterLines + 2, &S::toMinute},
        {kAfterLines + 4, &S::fromHour},
        {kAfterLines + 5, &S::fromMinute}};
    if (period == kWeekly) return always + Settings{{kAfterLines, &S::toMode}, {kAfterLines + 3, &S::fromMode}};
    const DlgRow zone = Label(0, "New York time"); // whatever the chart's is
    return always + Settings{Line(""),
                             {kAfterLines + 3, Radio(&S::fromMode, {{2334, "From Open, or..."}, {2338, "From..."}})},
                             Time(kFromTime, ""),
                             zone,
                             Line(""),
                             {kAfterLines, Radio(&S::toMode, {{2336, "To Close, or..."}, {2339, "To..."}})},
                             Time(kToTime, ""),
                             zone};
}

Settings Appearance(Period period) {
    using S = Pivots;
    const auto right = [] { return Check(kRight, "Right", &S::labelsRight); };
    const auto periods = [period](UINT spin) {
        DlgRow row = Number(kPeriodsToView, period == kWeekly ? "Periods To View:" : "", &S::periodsToView, 1, 1000).Spin(spin);
        return period == kWeekly ? row : std::move(row).Hidden();
    };
    return {Group("Appearance"),
            Line(""),
            {kAfterLines + 8, Check(2365, "Draw Labels", &S::drawLabels)},
            {kAfterLines + 9, Check(2382, "Short", &S::shortLabels)},
            {kAfterLines + 10, Check(2384, "W/ Prices", &S::labelPrices)},
            StudySetting(kAfterLines + 12, right()).OnPage(right().Hidden()),
            Line(""),
            {kAfterLines + 6, Hidden(&S::hidden)},
            StudySetting(kAfterLines + 11, periods(period == kWeekly ? 2386 : 2389)).OnPage(periods(2386)),
            {kAfterLines + 7, &S::reserved}};
}

std::string EditedLabel(const Pivots&) { return "Pivot"; }

template <Period period> StudyKind Kind() {
    constexpr bool weekly = period == kWeekly;
    return {.settings = {Pivots(), kZeroInLayouts,
                         Calculation(period) + Appearance(period) + UserLines(period) + Settings{Column()}
                             + PairedLines(period, "", kPivot, kFirstOfLastPeriod)
                             + PairedLines(period, "Resistance and Support", kFirstResistance, kFirstSupport)},
            .plan = Plan<period>,
            .dialog = {weekly ? 1733 : 1727, kTitles[period]},
            .pages = {{{weekly ? 1736 : 1735, kTitles[period]}}},
            .list = {{.dialog = weekly ? DialogName{1734, "Weekly Pivots"} : DialogName{1728, "Daily Pivots"},
                      .label = EditedLabel,
                      .swatch = OfLine(kPivot, &PivotLine::color),
                      .hidden = &Pivots::hidden,
                      .labelAtFirst = kTitles[period]}},
            .formRules = RulesOf<PivotRules>,
            .instance = InstanceOf<PivotLevels>};
}
const StudyKindMaker s_daily(kDailyPivotStudy, Kind<kDaily>), s_weekly(kWeeklyPivotStudy, Kind<kWeekly>);

} // namespace
