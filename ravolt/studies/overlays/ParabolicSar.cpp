#include "ravolt/studies/overlays/ParabolicSar.h"

#include "ECommon/EPrice.h"
#include "ECommon/GUtil.h"
#include "client/include/TradeCosts.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "ravolt/base/BarTime.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/studies/SettingRows.h"

#include <cmath>

namespace {
using namespace study;

// Something that can be shown. It has one colour while the position is long and one while it is short.
struct Element {
    COLORREF longColor, shortColor = 0;
    int width = 1, style = PS_SOLID;
    bool shown = true, reported = false;
};

struct Sar {
    int source = kCloseField;
    bool hidden = false;
    Element line{RGB(0, 192, 0), RGB(192, 0, 0)};
    Element dots{kDarkGreen, RGB(127, 0, 0), 4};
    Element envelopes{RGB(127, 127, 0), RGB(0, 127, 127), 1, PS_DOT};
    Element zone{RGB(127, 127, 0), RGB(0, 127, 127), 1, PS_DOT};
    Element trades{RGB(0, 192, 0), RGB(192, 0, 0), 2};
    Element profit{RGB(0, 0, 127)};
    double initialAcceleration = 0.02, accelerationStep = 0.02, maxAcceleration = 0.2;
    int zoneBars = 2, advanceMode = 0, stepMode = 0;
    double commission = kUsualTradeCosts;
    int reserved = 0;
};

enum State { kFlat = 1, kGetLong, kGetShort, kLong, kShort }; // the values of the field below
constexpr char kStateField[] = "PTTYPE", kProfitField[] = "PROFIT";

std::string Arguments(const Sar& s) {
    return Format("%s,%g,%g,%g,%d,%d,%d,%g", GetPriceFieldName(s.source), s.initialAcceleration, s.accelerationStep, s.maxAcceleration,
                  s.zoneBars, s.advanceMode, s.stepMode, s.commission);
}

// The curves serve the marker and the hit test. None widens the scale: a stop may lie far from the prices.
StudyPlan PlanSar(const Sar& s, const std::string& symbol) {
    const auto curve = [](const char* field, const Element& element) {
        return StudyCurve(field, element.longColor, element.width).Only(StudyCurve::kHit).Shown(element.shown);
    };
    return {.title = "Parabolic SAR",
            .requests = {Format("PSAR(%s,%s)", symbol, Arguments(s))},
            .curves = {StudyCurve("PSAR", s.dots.longColor, std::max(s.dots.width, s.line.width))
                           .Only(StudyCurve::kHit | StudyCurve::kMarked)
                           .Shown(s.line.shown || s.dots.shown, StudyCurve::kMarked),
                       curve("SOS", s.envelopes), curve("EOS", s.envelopes), curve("BOZ", s.zone), curve("TOZ", s.zone),
                       curve("BASIS", s.trades), curve(kProfitField, s.profit)}};
}

template <class T> DlgField Of(Element Sar::*element, T Element::*member) {
    return [element, member](Sar& s) -> T& { return s.*element.*member; };
}

struct Slot {
    UINT control = 0; // 0: the element has no such setting
    int place = 0;
};
struct ElementRow {
    const char* label;
    Element Sar::*element;
    Slot shown, upColor, downColor, width;
    UINT spin;
    Slot style, reported;
};
// clang-format off
constexpr ElementRow kElements[] = {
    {"PSAR Line:",            &Sar::line,      {2393, 3}, {2397, 9},  {2402, 10}, {2398, 25}, 2400, {2399, 20}, {2417, 32}},
    {"PSAR Dots:",            &Sar::dots,      {2401, 4}, {2403, 11}, {2406, 12}, {2404, 26}, 2405, {},         {}},
    {"Envelopes:",            &Sar::envelopes, {2394, 5}, {2408, 13}, {2412, 14}, {2409, 27}, 2410, {2411, 21}, {2422, 31}},
    {"Reversal Zone:",        &Sar::zone,      {2395, 6}, {2413, 15}, {2414, 16}, {2415, 28}, 2416, {2418, 22}, {2425, 33}},
    {"Trade Levels && Bars:", &Sar::trades,    {2396, 8}, {2426, 18}, {2428, 17}, {2429, 30}, 2430, {2431, 24}, {2432, 34}},
    {"Profit/Loss Curve:",    &Sar::profit,    {2407, 7}, {2433, 19}, {},         {2435, 29}, 2436, {2437, 23}, {2438, 35}},
};
// clang-format on

Settings Appearance() {
    Settings rows = {Group("Appearance"),
                     Grid({"Display:", "Up\nColor", "Dn\nColor", "Thickness:", "Style:", "Report in\nCsr Data Window"})};
    for (const ElementRow& row : kElements) {
        const auto add = [&](Slot slot, const DlgRow& control) {
            rows.push_back(slot.control ? StudySetting(slot.place, control) : Label(0, ""));
        };
        DlgField up = Of(row.element, &Element::longColor), down = Of(row.element, &Element::shortColor);
        if (row.element == &Sar::trades) std::swap(up, down); // a short trade is entered up there
        rows.push_back(Line(row.label));
        add(row.shown, Check(row.shown.control, "", Of(row.element, &Element::shown)));
        add(row.upColor, Colour(row.upColor.control, "", up));
        add(row.downColor, Colour(row.downColor.control, "", down));
        add(row.width, Number(row.width.control, "", Of(row.element, &Element::width), 1, 50).Spin(row.spin));
        add(row.style, PenStyle(row.style.control, "", Of(row.element, &Element::style)).If(row.width.control, Below(2)));
        add(row.reported, Check(row.reported.control, "", Of(row.element, &Element::reported)));
    }
    return rows;
}

StudyKind Kind() {
    using S = Sar;
    const Settings rule = {
        Group("PSAR Basics"),
        Grid({"Source Field:", "Initial Acceleration", "Acceleration Increment", "Acceleration, Maximum", "Hidden"}),
        Line(""),
        {1, Source(&S::source, kVolumeField, "")},
        {36, Number(2419, "", &S::initialAcceleration, 0, 0.2)},
        {37, Number(2424, "", &S::accelerationStep, 0.005, 0.2)},
        {38, Number(2420, "", &S::maxAcceleration, 0.1, 0.5)},
        {2, Hidden(&S::hidden)},
        Group("PSAR Conditions for Acceleration and Reversal"),
        {40, Choice(2441, "Advance PSAR...", &S::advanceMode,
                    {"But not into Reversal Zone, unless a reversal would occur", "Without restriction"})},
        {41, Choice(1312, "Step Acceleration...", &S::stepMode, {"Whenever new swing price extreme is made", "On every bar"})},
        Line(""),
        {39, Number(2421, "Reversal Zone is the high/low range of the most recent", &S::zoneBars, 1, 10).Spin(2427).Size(64)},
        Label(0, "bars."),
        Group("Approximation of Trade Execution"),
        Line("Commission and/or Slippage:"),
        {42, Number(2439, "", &S::commission, 0, 100)},
        Label(0, "cost per share, per trade."),
        Line(""),
        Label(0, "0.01 means one price step where that is less, as with currencies."),
        StudySetting(43, &S::reserved).LayoutOnly().NoDefault()};
    return {.settings = {S(), kKeptWhenMissing, rule + Appearance()},
            .plan = PlanSar,
            .dialog = {1748, "Parabolic Stop And Reverse (Parabolic SAR)"},
            .pages = {{{1749, "Parabolic SAR"}}},
            .list = {{.dialog = {1747, "Parabolic SARs"},
                      .label = Arguments,
                      .swatch = Of(&S::dots, &Element::longColor),
                      .hidden = &S::hidden,
                      .volumeSource = &S::source}},
            .instance = InstanceOf<CParabolicSAR>};
}
const StudyKindMaker s_sar(kParabolicSarStudy, Kind);

} // namespace

// Drawing

std::optional<LinearTransform> CParabolicSAR::FindMap() const {
    return Shown<Sar>().profit.shown ? FitToChart(Fit::kShiftToMiddle, Plan().curves.back(), "Close") : std::nullopt;
}

LinearTransform CParabolicSAR::MapOf(const StudyCurve& curve) const {
    return curve.field == kProfitField ? CurrentMap() : LinearTransform();
}

void CParabolicSAR::DrawBackground(CDC& dc) {
    const Element& trades = Shown<Sar>().trades;
    if (const auto [set, state] = Field(kStateField); trades.shown && state >= 0)
        m_pane.DrawStateBlocks(dc, set, state, trades.longColor, trades.shortColor);
}

void CParabolicSAR::Draw(CDC& dc, bool selected) {
    const Sar& s = Shown<Sar>();
    TRecordSet* set = Set();
    if (!set) return;
    const int16_t state = set->GetFieldIx(kStateField);
    const int mode = dc.SetBkMode(TRANSPARENT);
    const auto draw = [&](const Element& element, const char* name) {
        if (!element.shown) return;
        const COLORREF colors[] = {element.longColor, element.longColor, element.shortColor, element.shortColor};
        const int16_t field = set->GetFieldIx(name);
        const int width = PenWidth(element.width, selected), style = ValidPenStyle(element.style);
        if (&element == &s.profit)
            m_pane.DrawStyledCurve(dc, set, field, style, element.longColor, width, CurrentMap());
        else if (&element == &s.trades)
            m_pane.DrawStateStepCurve(dc, set, field, state, style, colors, width);
        else if (&element == &s.dots)
            m_pane.DrawStateDots(dc, set, field, state, colors, width);
        else
            m_pane.DrawStateLine(dc, nullptr, set, field, state, style, colors, width);
    };
    for (const char* field : {"SOS", "EOS"}) draw(s.envelopes, field);
    for (const char* field : {"TOZ", "BOZ"}) draw(s.zone, field);
    draw(s.profit, kProfitField);
    draw(s.trades, "BASIS");
    draw(s.line, "PSAR");
    draw(s.dots, "PSAR");
    dc.SetBkMode(mode);
}

void CParabolicSAR::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const {
    const Sar& s = Shown<Sar>();
    if (!Set()) return;
    const int state = ToInt32(Field(kStateField).At(record).value_or(kFlat));
    const bool isLong = state == kGetLong || state == kLong, inTrade = isLong || state == kGetShort || state == kShort;
    const auto sideColor = [&](const Element& element) { return isLong ? element.longColor : element.shortColor; };
    const std::string trade = isLong ? "PSAR Trade Long" : "PSAR Trade Short";
    const auto add = [&](bool wanted, const std::string& title, COLORREF color, const char* field) {
        if (wanted) AddCursorLabel(StudyCurve(field, color).Reported(true, title), record, labels);
    };
    add(s.line.reported && inTrade, "PSAR", sideColor(s.line), "PSAR");
    add(s.envelopes.reported && inTrade, "PSAR Ep Up", s.envelopes.longColor, isLong ? "EOS" : "SOS");
    add(s.envelopes.reported && inTrade, "PSAR Ep Dn", s.envelopes.shortColor, isLong ? "SOS" : "EOS");
    add(s.zone.reported, "PSAR RevZone Top", s.zone.longColor, "TOZ");
    add(s.zone.reported, "PSAR RevZone Bot", s.zone.shortColor, "BOZ");
    add(s.trades.reported && inTrade, trade, sideColor(s.trades), "BASIS");
    add(s.profit.reported, "PSAR ChangeInEquity", s.profit.longColor, kProfitField);
    add(s.profit.reported && inTrade, trade + " PL", sideColor(s.trades), isLong ? "PITL" : "PITS");
}

// The report

static constexpr char kNotice[] = "\n                          -- print in landscape orientation -- \n\n"
                                  "PARABOLIC SAR -- SIMULATION OF TRADING RESULTS\n\n"
                                  "Real trading outcomes depend on factors that can't be determined automatically,\n"
                                  "such as the point in time when one concludes a trading signal has occurred or is\n"
                                  "imminent, and the timing and quality of trades themselves. The Parabolic SAR\n"
                                  "generates a signal at the end of a bar, and assumes one can then trade at a\n"
                                  "price close to what was available in that bar: This may not be possible. Vistrel\n"
                                  "can assume no responsibility for your trading decisions, and hopes this simulation\n"
                                  "will increase your cautiousness, not decrease it.\n\n";
static constexpr char kRowFormat[] = "%s %9s %9s%9s%9s%9s%9s%9s%9s%9s%9s\n";

static int DecimalsOf(double priceUnit) {
    constexpr int kFewest = 2, kMost = 4; // fit the columns
    int decimals = kFewest;
    for (double unit = 100 * priceUnit; decimals < kMost && std::abs(unit - std::round(unit)) > 1e-6; unit *= 10) ++decimals;
    return decimals;
}

static std::string ReportHeading(const Sar& s, const std::string& symbol, double priceUnit) {
    const auto mode = [](int value, const char* zero, const char* one) {
        if (value != 0 && value != 1) return "?";
        return value == 0 ? zero : one;
    };
    return Format("%s\nSYMBOL: %s\nSource Field: %s\nAcceleration: initial=%g, incremental=%g, maxlimit=%g,\n"
                  "Reversal Zone Size, in Bars: %d\nAdvance PSAR When: %d (%s)\nStep Acceleration When: %d (%s)\n"
                  "Commission & Slippage per Side: %g\n\n",
                  kNotice, symbol, GetPriceFieldName(s.source), s.initialAcceleration, s.accelerationStep, s.maxAcceleration, s.zoneBars,
                  s.advanceMode, mode(s.advanceMode, "(Not into Reversal Zone, unless a reversal would occur)", "(Without restriction)"),
                  s.stepMode, mode(s.stepMode, "(When new price extreme has been reached in the current bar)", "(On every bar)"),
                  TradeCosts(s.commission, priceUnit))
           + Format(kRowFormat, "YYYY.MM.DD HH:MM", "PSAR", "ACTION", "Trade", "L_Trd_PL", "S_Trd_PL", "Total_PL", "BarLow", "BarClose",
                    "BarHigh", "Accel");
}

std::string CParabolicSAR::ReportRow(int32_t record, TRecordSet& bars, int decimals) const {
    constexpr const char* kActions[] = {"Flat", "GetLong", "GetShort", "Long", "Short"};
    const auto cell = [&](const Source& source, const char* missing, bool applies = true) -> std::string {
        const auto value = source.At(record);
        if (!value) return missing;
        return applies ? Format("%.*f", decimals, *value) : "-";
    };
    const auto price = [&](const char* name) {
        const int16_t field = bars.GetFieldIx(name);
        return cell({&bars, field >= 0 ? field : bars.GetFieldIx("Close")}, "-");
    };
    const ETime time = ShownTimeOf(*Set(), record);
    int year, month, day, hour, minute, second;
    time.GetYMD(year, month, day);
    time.GetHMS(hour, minute, second);

    const auto stop = Field("PSAR").At(record), stored = Field(kStateField).At(record);
    const int code = ToInt32(stored.value_or(kFlat)), state = code >= kGetLong && code <= kShort ? code : kFlat;
    return Format(kRowFormat, Format("%d.%02d.%02d %02d:%02d", year, month, day, hour, minute),
                  stop ? Format("%.*f", decimals + 1, *stop) : "", stored ? kActions[state - kFlat] : "?",
                  cell(Field("BASIS"), "!!!", state == kGetLong || state == kGetShort), cell(Field("PITL"), "!!!", state != kShort),
                  cell(Field("PITS"), "!!!", state != kLong), cell(Field(kProfitField), "?"), price("Low"), price("Close"), price("High"),
                  cell(Field("ACCEL"), "-"));
}

std::string CParabolicSAR::BuildTradeReport() const {
    TRecordSet* bars = m_pane.GetTRecordSet();
    std::string symbol;
    if (Set() && bars) m_pane.GetCurve()->GetExpr(symbol, false);
    const double priceUnit = bars ? PriceTypeFactor(bars->GetPriceType(bars->GetFieldIx("Close"))) : kUsualTradeCosts;
    std::string report = ReportHeading(Settings().As<Sar>(), symbol, priceUnit);
    int32_t first = 0, last = 0;
    if (!Set() || !bars || bars->GetFieldIx("Close") < 0 || !Set()->GetRecRange(&first, &last)) return report;

    const Source stops = Field("PSAR");
    while (last > first && !stops.At(last)) --last;
    int32_t opening = first - 1; // the first record with a stop has no row
    while (opening < last && !stops.At(opening)) ++opening;
    for (int32_t record = last; record > opening; --record) report += ReportRow(record, *bars, DecimalsOf(priceUnit));
    return report;
}

void CParabolicSAR::ShowReport() const {
    const std::string path = TempFile("PSAR");
    if (!path.empty() && WriteWholeFile(path, BuildTradeReport()))
        GUtil::OpenInNotepad(path);
    else
        TellUnsaved("The report", path.empty() ? TempFolder() : path);
}
