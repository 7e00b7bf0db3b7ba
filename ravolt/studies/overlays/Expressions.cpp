// Expressions that the user types, smoothed by an average and fitted to the prices: the overlay expressions, and the data-driven studies
// over the prices and in a pane of their own.
#include "ECommon/Globals.h"
#include "client/include/Formula.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LineListBox.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/panes/DataPane.h"
#include "ravolt/quotes/ExpressionQuote.h"
#include "ravolt/quotes/SplitSince.h"
#include "ravolt/studies/FittedInstance.h"
#include "ravolt/studies/ListStudy.h"
#include "ravolt/studies/SettingRows.h"
#include "ravolt/studies/StudyDefaults.h"
#include "ravolt/studies/StudyDialog.h"

#include <algorithm>
#include <climits>
#include <map>
#include <utility>

namespace {
using namespace study;

constexpr int kChartsMethod = -1, kNoAdjustments = 2, kDisplayedAsAverage = 1;
constexpr std::string_view kChartSymbol = "{0}"; // stands in an expression for the chart's own

struct Expression {
    int reserved = 1, length = 1, offset = 0, source = kCloseField;
    bool exponential = false;
    COLORREF color = kAutomaticColor;
    int width = 1;
    bool hidden = false;
    int displayKind = kDisplayedAsAverage; // only named in the list
    bool report = true;
    int scaleMethod = kChartsMethod;
    std::string text = {}, nickname = {};
    int lastDay = 0; // of an option in the text, as LastDay has it

    bool HasExpired() const { return LastDay(lastDay).IsOver(); }
};

// What the three studies differ in.
struct Flavour {
    int type;
    const char *title, *average, *cursorMark;
    int width;
    int ChartHost::*chartsMethod; // none: a pane of its own shows the values as they are
    std::vector<Fit> fits;        // by the stored method; any other aligns the leftmost bars
    DialogName dialog, list;
    const char* listChoice;
};

const Flavour& FlavourOf(int type) {
    using enum Fit;
    // clang-format off
    static const Flavour kFlavours[] = {
        {kOverlayExpressionStudy, "Overlay Expr", "MA", "*", 1, &ChartHost::m_nOverlayScaleMethod,
         {kAlignLeftmost, kMatchRanges, kUnchanged},
         {1636, "Overlay Expression"}, {1637, "Overlay Expressions"}, "Chart Default Vertical Scale Method"},
        {kDataDrivenOverlayStudy, "Overlay Expr", "DDO", "Data", 2, &ChartHost::m_nDDOScaleMethod,
         {kAlignLeftmost, kMatchRanges, kUnchanged, kMatchRanges, kAroundMiddle},
         {1653, "Data-Driven Overlay"}, {1652, "Data-Driven Overlays"}, "Vertical Scale Method"},
        {kDataDrivenPaneStudy, "Data-Driven Pane Study", "DDO", "Data", 2, nullptr, {},
         {1702, "Data-Driven Pane Study"}, {1703, "Data-Driven Pane Studies"}, ""},
    };
    // clang-format on
    return *std::ranges::find(kFlavours, type, &Flavour::type);
}

// Texts

std::string WithChartSymbol(std::string text, const std::string& symbol) {
    const std::string operand = IsFormula(symbol.c_str()) ? "(" + symbol + ")" : symbol;
    for (size_t at = text.find(kChartSymbol); at != std::string::npos; at = text.find(kChartSymbol, at + operand.size()))
        text.replace(at, kChartSymbol.size(), operand);
    return text;
}

std::string ListLabel(const Expression& s) {
    constexpr const char* kKinds[] = {"Inherit", "MAVG", "OHLC Bar", "Candle", "Line"};
    constexpr size_t kLongestName = 10;
    std::string name = s.nickname.empty() ? s.text.substr(0, kLongestName) : s.nickname;
    if (name.empty()) name = "----";
    name += Format(" %s", size_t(s.displayKind) < std::size(kKinds) ? kKinds[s.displayKind] : "Unknown");
    if (s.displayKind != kDisplayedAsAverage) return name;
    return Format("%s (%d,%d) %s%s", name, s.length, s.offset, GetPriceFieldName(s.source), s.exponential ? " (exp)" : "");
}

template <int type> StudyPlan Plan(const Expression& s, const std::string& symbol) {
    const Flavour& flavour = FlavourOf(type);
    const std::string title = Format("%s %s(%d%s%s)", flavour.cursorMark, s.nickname.empty() ? s.text : s.nickname, s.length,
                                     s.offset ? Format(",%d", s.offset) : "", s.exponential ? ",exp" : "");
    return {.title = flavour.title,
            .requests = {Format("%s(%s,%s,%d,%d)", s.exponential ? "EMA" : flavour.average, WithChartSymbol(s.text, symbol),
                                GetPriceFieldName(s.source), s.length, s.offset)},
            .offset = s.offset,
            .curves = {StudyCurve("Close", s.color == kAutomaticColor ? kGrey : s.color, s.width).Reported(s.report, title)}};
}

COLORREF MakeRandomColor() {
    constexpr int kStep = 32, kChannels = 3;
    uint8_t channels[kChannels];
    for (uint8_t& channel : channels) channel = uint8_t(unsigned(std::rand()) * kStep);
    if (const int doubled = std::rand() % (kChannels + 1); doubled < kChannels) channels[doubled] = uint8_t(channels[doubled] * 2);
    return RGB(channels[0], channels[1], channels[2]);
}

int Distance(COLORREF a, COLORREF b) {
    return std::abs(GetRValue(a) - GetRValue(b)) + std::abs(GetGValue(a) - GetGValue(b)) + std::abs(GetBValue(a) - GetBValue(b));
}

// Of some random colours the one that differs most from those of the other lines. The chart may get a light or a dark ground later on.
void ChooseColor(Expression& added, COLORREF ground, const std::vector<COLORREF>& others) {
    if (added.color != kAutomaticColor) return;
    constexpr int kDraws = 16;
    for (int draw = 0, farthest = -1; draw < kDraws; ++draw) {
        const COLORREF drawn = ReadableOn(ground, ReadableOn(kDarkGround, ReadableOn(kLightGround, MakeRandomColor())));
        int nearest = INT_MAX;
        for (const COLORREF other : others) nearest = std::min(nearest, Distance(drawn, other));
        if (nearest <= farthest) continue;
        farthest = nearest;
        added.color = drawn;
    }
}

// Of one price to another: it lies near neither, and has no cents.
bool IsRatio(const std::string& text) {
    for (size_t at = text.find('/'); at != std::string::npos; at = text.find('/', at + 1)) {
        const size_t divisor = text.find_first_not_of(' ', at + 1);
        if (divisor != std::string::npos && !IsDigit(text[divisor])) return true;
    }
    return false;
}

// Among overlay expressions this word asks for the average of the others. A stock of that name must not take part in it.
bool AsksForAverage(const std::string& text) { return CompareNoCase(text, "AVERAGE") == 0; }

// The chart and its line share the numbers of their records, which mean the same times only when both go by the same trading hours.
std::string WithItsHours(const std::string& chartExpression) {
    const std::string symbol = SymbolPart(chartExpression);
    if (symbol.size() == chartExpression.size()) return chartExpression; // a chart without data
    const bool hasParameters = chartExpression.find(',', symbol.size() + 1) != std::string::npos;
    return chartExpression + (hasParameters ? "&Hours=" : ",&Hours=") + symbol;
}

class ExpressionLine : public FittedInstance {
public:
    using FittedInstance::FittedInstance;

    void Request(const std::string& expression, bool tickChart) override {
        const Expression& s = Settings().As<Expression>();
        if (!s.HasExpired()) FollowOptions();
        const bool hasNoData = s.HasExpired() || (m_kind.type == kOverlayExpressionStudy && AsksForAverage(s.text));
        FittedInstance::Request(WithItsHours(expression), tickChart || hasNoData);
    }

    void KeepLastDay() {
        if (const int32_t day = m_quote.StoredLastDay()) Kept<Expression>().lastDay = day;
    }

    LinearTransform MapOf(const StudyCurve&) const override { return CurrentMap(); }
    bool KeepsDecimals() const override {
        const std::string& text = Settings().As<Expression>().text;
        if (text.find(kChartSymbol) == std::string::npos) return !IsShareSymbol(text);
        return IsRatio(text);
    }
    std::optional<ValueRange> Range(const ScaleInfo& scale) const override {
        return FindMap() ? StudyInstance::Range(scale) : std::nullopt;
    }

private:
    void FollowOptions() {
        const Expression& s = Settings().As<Expression>();
        if (!IsFormula(s.text.c_str()) && !SplitSince::IsOption(s.text)) return;
        m_quote.Open(Upper(s.text));
        if (s.lastDay) m_quote.KeepLastDay(s.lastDay);
    }
    void End() {
        constexpr char kNothing[] = ",";
        KeepLastDay();
        FittedInstance::Request(kNothing, true);
        m_pane.RefreshAll();
    }

    std::optional<LinearTransform> FindMap() const override {
        const Flavour& flavour = FlavourOf(m_kind.type);
        if (!flavour.chartsMethod) return LinearTransform();
        const Expression& s = Shown<Expression>();
        const auto method = size_t(s.scaleMethod == kChartsMethod ? m_pane.GetView().*flavour.chartsMethod : s.scaleMethod);
        return FitToChart(method < flavour.fits.size() ? flavour.fits[method] : Fit::kAlignLeftmost, Plan().curves.front(),
                          GetPriceFieldName(s.source));
    }

    ExpressionQuote m_quote{[this] { End(); }};
};

// The dialogs

// As in "{0} * 0,95". Behind a symbol a comma begins an interval.
bool IsDecimalComma(const std::string& text, size_t comma) {
    size_t number = comma;
    while (number > 0 && IsDigit(text[number - 1])) --number;
    const bool isNumber = number < comma && (number == 0 || std::string_view(" +-*/").find(text[number - 1]) != std::string_view::npos);
    return isNumber && comma + 1 < text.size() && IsDigit(text[comma + 1]) && DesktopMarks() == NumberMarks::Comma;
}

enum Control : UINT { kText = 1058, kNickname = 1914, kScaleMethod = 1918 };

std::vector<std::string> ScaleMethods() { return {"Align Leftmost Bars", "Match Vertical Ranges", "No Adjustments"}; }

std::string s_typedAhead; // on the list, which opens the form for it

template <int type> class ExpressionRules : public StudyFormRules {
public:
    using StudyFormRules::StudyFormRules;

    void OnOpen() override {
        const std::string text = ExpressionIn(m_dialog.GetDlgItemText(kText));
        m_proposed = MethodFor(text);
        m_mirrored = m_dialog.GetDlgItemText(kNickname);
        m_mirrors = m_mirrored == text || m_mirrored == NameOf(text);
        if (!s_typedAhead.empty()) TakeTypedAhead();
    }

    void OnTyped(UINT control) override {
        if (control == kNickname && m_dialog.GetDlgItemText(kNickname) != m_mirrored) m_mirrors = false;
        if (control != kText) return;
        m_settings.As<Expression>().lastDay = 0; // who types it again means the next one
        const std::string text = ExpressionIn(m_dialog.GetDlgItemText(kText));
        ProposeMethod(text);
        m_mirrors |= text.empty();
        if (!m_mirrors) return;
        m_mirrored = NameOf(text);
        m_dialog.SetDlgItemText(kNickname, m_mirrored);
    }

    bool OnEnter(UINT control) override { // a second line would only be dropped
        if (control == kText) m_dialog.PostMessage(WM_COMMAND, IDOK);
        return control == kText;
    }

    bool IsProposed(UINT control) const override { return control == kNickname && m_mirrors; }

    void Exchange(CDataExchange& dx) override {
        Expression& s = m_settings.As<Expression>();
        if (dx.m_bSaveAndValidate) s.text = ExpressionIn(s.text);
        if (type == kDataDrivenPaneStudy) return;
        const bool listed = s.scaleMethod >= kChartsMethod && s.scaleMethod < int(ScaleMethods().size());
        int32_t entry = listed ? s.scaleMethod - kChartsMethod : -1; // a layout may have brought a method that the list lacks
        DDX_CBIndex(dx, kScaleMethod, entry);
        if (entry >= 0) s.scaleMethod = entry + kChartsMethod;
    }

private:
    void TakeTypedAhead() {
        const HWND field = m_dialog.GetDlgItem(kText)->m_hWnd;
        PostFunction([field, letter = std::exchange(s_typedAhead, "")] { // the opening would mark it, and the next one replace it
            auto* entry = dynamic_cast<CEdit*>(CWnd::FromWindowHandle(field));
            if (!entry) return;
            entry->SetSel(0, 0);
            entry->ReplaceSel(letter);
            const int end = int(entry->GetWindowText().size());
            entry->SetSel(end, end);
        });
    }

    static std::string ExpressionIn(const std::string& typed) { // one line, without an interval: the chart has its own
        const std::string text = Trim(typed);
        std::string line = text.substr(0, text.find_first_of("\r\n\t"));
        size_t comma;
        while ((comma = FindTopLevelComma(line)) != std::string::npos && IsDecimalComma(line, comma)) line[comma] = '.';
        return TrimRight(line.substr(0, comma));
    }

    static std::string NameOf(std::string text) {
        const bool keepsPrefix = IsOptionSymbol(text) || (type == kOverlayExpressionStudy && text.find('(') != std::string::npos);
        if (const size_t colon = text.find(':'); colon != std::string::npos && !keepsPrefix) text.erase(0, colon + 1);
        return CapitalizeFirst(text);
    }

    // What is made of the chart's own prices lies where its values say, unless the user chooses otherwise.
    void ProposeMethod(const std::string& text) {
        auto* methods = static_cast<CComboBox*>(m_dialog.GetDlgItem(kScaleMethod));
        if (!methods || methods->GetCurSel() != m_proposed) return;
        m_proposed = MethodFor(text);
        methods->SetCurSel(m_proposed);
    }
    static int MethodFor(const std::string& text) { // in the list
        return (text.find(kChartSymbol) == std::string::npos || IsRatio(text) ? kChartsMethod : kNoAdjustments) - kChartsMethod;
    }

    bool m_mirrors = false; // the nickname follows the expression until the user types one of his own
    std::string m_mirrored;
    int m_proposed = 0;
};

bool IsBlank(const StudySettings& settings) { return settings.As<Expression>().text.empty(); }

class ExpressionListDialog : public StudyListDialog {
public:
    struct Choices {
        int chartsMethod = 0;
    };
    ExpressionListDialog(const StudyKind& kind, StudyEntries& entries, const CDataPane& pane, Choices& choices)
        : StudyListDialog(kind, entries, pane.IsVolumePane(), ChoiceRows(FlavourOf(kind.type)), &choices), m_present(entries),
          m_ground(pane.GetChartBackColor()) {}

private:
    static std::vector<DlgRow> ChoiceRows(const Flavour& flavour) {
        if (!flavour.chartsMethod) return {};
        return {Group(flavour.listChoice), Choice(kScaleMethod, "", &Choices::chartsMethod, ScaleMethods())};
    }
    // Letters typed here are the next symbol. Of "AAPL" the first one would mean Add, and the others another stock.
    BOOL PreTranslateMessage(MSG& message) override {
        const bool isTyped = message.message == WM_CHAR && message.wParam > ' ';
        if (!isTyped || !dynamic_cast<CLineListBox*>(FromWindowHandle(message.hwnd))) return StudyListDialog::PreTranslateMessage(message);
        s_typedAhead = LetterOf(UINT(message.wParam));
        SendMessage(WM_COMMAND, CLineListBox::kAdd);
        return TRUE;
    }
    bool EditEntry(StudySettings& settings) override {
        const bool isNew = IsBlank(settings);
        if (!StudyListDialog::EditEntry(settings)) return false;
        std::vector<COLORREF> others;
        for (const StudyEntry& entry : m_present) others.push_back(entry.settings.As<Expression>().color);
        if (isNew) ChooseColor(settings.As<Expression>(), m_ground, others);
        return true;
    }
    const StudyEntries& m_present;
    const COLORREF m_ground;
};

class ExpressionStudy : public ListStudy {
public:
    using ListStudy::ListStudy;

    bool AddInstanceFromText(const std::string& text) override {
        if (m_instances.size() == 1 && TextOf(*m_instances[0]).empty()) DeleteAllInstances(); // the blank one of a new study
        Expression added = NewInstanceSettings(m_kind, m_pane.IsVolumePane()).As<Expression>();
        added.text = added.nickname = text.substr(0, FindTopLevelComma(text));
        std::vector<COLORREF> others;
        for (const auto& instance : m_instances) others.push_back(instance->Settings().As<Expression>().color);
        ChooseColor(added, m_pane.GetChartBackColor(), others);
        Append(StudySettings(added));
        m_instances.back()->TellRefusal();
        return true;
    }

    std::string GetInstanceName(int instance) const override {
        std::string symbol;
        if (size_t(instance) >= m_instances.size() || !m_pane.GetCurve() || !m_pane.GetCurve()->GetExpr(symbol, false)) return "";
        return WithChartSymbol(TextOf(*m_instances[size_t(instance)]), symbol);
    }

    // What has expired says so in the colour of its line, and hides no bars.
    void DrawForeground(CDC& dc) override {
        if (!m_pane.GetTRecordSet()) return; // an empty chart has a notice of its own
        const int saved = dc.SaveDC();
        dc.SetTextAlign(TA_CENTER | TA_TOP);
        dc.SetBkMode(TRANSPARENT);
        int top = m_pane.GetRect().top + std::max(m_pane.GetView().GetCoveredHeight(), m_pane.GetLabelHeight());
        for (const auto& instance : m_instances) {
            if (instance->IsHidden() || !instance->Settings().As<Expression>().HasExpired()) continue;
            dc.SetTextColor(instance->Plan().curves.front().color);
            const std::string notice = ExpressionQuote::EndNotice(TextOf(*instance));
            dc.TextOut(m_pane.GetRect().CenterPoint().x, top, notice);
            top += dc.GetTextExtent(notice).cy;
        }
        dc.RestoreDC(saved);
    }

    void Save(StreamData& stream) const override {
        for (const auto& instance : m_instances) static_cast<ExpressionLine&>(*instance).KeepLastDay();
        ListStudy::Save(stream);
    }

protected:
    static const std::string& TextOf(const StudyInstance& instance) { return instance.Settings().As<Expression>().text; }

    bool EditEntries(StudyEntries& entries, bool immediate) override {
        if (immediate && m_kind.list->editsOne && !entries.empty()) return ListStudy::EditEntries(entries, true);
        const auto stillThere = WatchLifetime();
        const auto member = FlavourOf(m_type).chartsMethod;
        ExpressionListDialog::Choices choices;
        if (member) choices.chartsMethod = m_pane.GetView().*member;
        if (ExpressionListDialog(m_kind, entries, m_pane, choices).DoModal() != IDOK || !stillThere()) return false;
        if (member && choices.chartsMethod >= 0 && choices.chartsMethod != m_pane.GetView().*member) {
            m_pane.GetView().*member = choices.chartsMethod;
            m_pane.GetView().RefreshPanes(true); // other panes follow it too
        }
        return true;
    }
};

class COlayExprStudy : public ExpressionStudy {
public:
    using ExpressionStudy::ExpressionStudy;

    void Draw(CDC& dc) override {
        if (ShowsAverage()) DrawAverage(dc);
        ExpressionStudy::Draw(dc);
    }

    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) const override {
        m_instanceOfLine.clear();
        for (int i = 0; i < int(m_instances.size()); ++i) {
            const size_t line = labels.size();
            m_instances[size_t(i)]->AddCursorLabels(record, labels);
            if (labels.size() == line) continue;
            labels.back().SetSelected(i == m_pane.Studies().SelectedInstance(*this));
            m_instanceOfLine[int(line)] = i;
        }
    }

    void OnInstanceCommand(int line, int action) override {
        constexpr int kShowInToolbar = 1;
        const auto found = m_instanceOfLine.find(line);
        if (found == m_instanceOfLine.end() || size_t(found->second) >= m_instances.size()) return;
        const int instance = found->second;
        m_pane.Studies().Select(*this, instance);
        m_pane.GetView().RefreshCursorWindow();
        if (action == kShowInToolbar) Frame().ShowExpressionInToolbar(GetInstanceName(instance), {.apply = true});
    }

private:
    bool EditEntries(StudyEntries& entries, bool immediate) override {
        const bool volumePane = m_pane.IsVolumePane();
        if (!ExpressionStudy::EditEntries(entries, immediate)) return false;
        if (volumePane)
            for (StudyEntry& entry : entries) entry.settings.As<Expression>().source = kVolumeField;
        return true;
    }

    bool ShowsAverage() const {
        bool asked = Globals().m_bEnableWipStudies;
        for (const auto& instance : m_instances) asked |= AsksForAverage(TextOf(*instance));
        return asked && m_instances.size() > 1;
    }

    void DrawAverage(CDC& dc) {
        constexpr COLORREF kNavy = RGB(0, 0, 128);
        std::vector<CDataPane::AveragedCurve> curves;
        for (const auto& instance : m_instances) {
            const StudyCurve& curve = instance->Plan().curves.front();
            if (const auto [set, field] = instance->SourceOf(curve); field >= 0) curves.push_back({set, field, instance->MapOf(curve)});
        }
        m_pane.DrawAveragedCurves(dc, curves, ScreenShade(kNavy, m_pane.GetChartBackColor()), 2);
    }

    mutable std::map<int, int> m_instanceOfLine; // of the cursor window
};

Settings Rows(int type) {
    using S = Expression;
    const bool isOverlayExpression = type == kOverlayExpressionStudy, inOwnPane = type == kDataDrivenPaneStudy;
    const auto text = [](int place, DlgRow row) {
        DlgRow unused = row;
        unused.field = {};
        return StudySetting(place, std::move(row)).OnPage(std::move(unused).Disabled()).NoDefault().LayoutOnly();
    };
    Settings rows = {StudySetting(1, &S::reserved).NoDefault(),
                     StudySetting(Group(isOverlayExpression ? "Type an Expression" : "Type a Arkwell Expression"))
                         .OnPage(Group("Type a Arkwell Expression")),
                     text(8, Memo(kText, "", &S::text).Size(0, 48).Focus())};
    if (isOverlayExpression)
        for (const char* hint :
             {"Expression examples:  MSFT - AMAT,  ((YM #F) - (CL #F) * 200) ,\n{0} / $SPX ,  {0} * 0.95 .",
              "Notes: Use {0} as a replacement for current chart symbol.\nPlace a space around operators - + / * > < | ."})
            rows.push_back(Label(0, hint));
    rows = rows
           + Settings{text(11, Text(kNickname, "Short Nickname", &S::nickname)),
                      Group("Moving Average Settings"),
                      {2, Number(1108, "Length:", &S::length, 1, 25000).Spin(1041).SpinRange(1, 1000)},
                      {3, Number(1035, "Offset:", &S::offset, -25000, 25000).Spin(1042).SpinRange(-1000, 1000)},
                      {4, Source(&S::source, inOwnPane ? kAvgOHLCField : kVolumeField)},
                      {5, Check(1119, "Exponential", &S::exponential)},
                      Group("Display"),
                      {6, Color(1101, &S::color)},
                      {7, Thickness(1036, 1043, &S::width)},
                      StudySetting(9, Hidden(&S::hidden)).NoDefault(),
                      {10, &S::displayKind, 0},
                      StudySetting(14, &S::lastDay).NoDefault().LayoutOnly()};
    if (inOwnPane) return rows;
    std::vector<std::string> methods = ScaleMethods();
    methods.insert(methods.begin(), "-- Use The Chart's Default Method --");
    return rows
           + Settings{{12, Report(2043, "values", &S::report), kKept},
                      Group("Vertical Scale Method"),
                      Choice(kScaleMethod, "", {}, methods),
                      {13, &S::scaleMethod, kChartsMethod}};
}

template <int type> StudyKind Kind() {
    constexpr bool isOverlayExpression = type == kOverlayExpressionStudy;
    const Flavour& flavour = FlavourOf(type);
    StudyKind kind{.settings = {Expression{.width = flavour.width}, kZeroInLayouts, Rows(type)},
                   .plan = Plan<type>,
                   .dialog = flavour.dialog,
                   .list = {{.dialog = flavour.list,
                             .label = ListLabel,
                             .swatch = &Expression::color,
                             .hidden = &Expression::hidden,
                             .beginsEmpty = !isOverlayExpression,
                             .editsOne = isOverlayExpression,
                             .prepareAdded = [](StudySettings& added) { added.As<Expression>().color = kAutomaticColor; },
                             .isBlank = IsBlank}},
                   .formRules = RulesOf<ExpressionRules<type>>,
                   .defaultButtons = type != kDataDrivenPaneStudy,
                   .instance = InstanceOf<ExpressionLine>,
                   .study = isOverlayExpression ? StudyOf<COlayExprStudy> : StudyOf<ExpressionStudy>};
    if (isOverlayExpression) {
        kind.pages = {{{1638, "Overlay"}}};
        kind.list->volumeSource = &Expression::source;
    }
    return kind;
}
const StudyKindMaker s_overlay(kOverlayExpressionStudy, Kind<kOverlayExpressionStudy>);
const StudyKindMaker s_dataOverlay(kDataDrivenOverlayStudy, Kind<kDataDrivenOverlayStudy>);
const StudyKindMaker s_dataPane(kDataDrivenPaneStudy, Kind<kDataDrivenPaneStudy>);

} // namespace
