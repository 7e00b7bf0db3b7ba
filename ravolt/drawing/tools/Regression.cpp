// The straight line that fits the bars between two times best, in a channel of so many standard errors. The fit is kept in the anchors: new
// data don't move it.
#include "ECommon/StreamData.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/ToolLine.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/DataPane.h"

#include <cmath>

using namespace tools;
using namespace record;

namespace {

enum PieceIndex {
    kHolder,
    kUpper,
    kLower,
    kMiddle,
    kEndLine,
    kMedialLine,
    kPieceCount
}; // the holder has the user's points, and never shows
enum RegressionControl : UINT { kSource = kFirstOwnControl };

constexpr struct {
    const char* name;
    int16_t TRecSetCurve::*field;
} kBases[] = {{"Open", &TRecSetCurve::m_ixOpen},       {"High", &TRecSetCurve::m_ixHigh},   {"Low", &TRecSetCurve::m_ixLow},
              {"Close", &TRecSetCurve::m_ixClose},     {"AvgHL", &TRecSetCurve::m_ixAvgHL}, {"AvgHLC", &TRecSetCurve::m_ixAvgHLC},
              {"AvgOHLC", &TRecSetCurve::m_ixAvgOHLC}, {"AvgOC", &TRecSetCurve::m_ixAvgOC}, {"H-L Flip", &TRecSetCurve::m_ixClose}};
constexpr int kClose = 3, kFlip = 8;

bool HasBasis(const TRecSetCurve& curve, int basis) {
    if (basis < 0 || basis > kFlip || curve.*kBases[basis].field < 0) return false;
    return basis != kFlip || (curve.m_ixHigh >= 0 && curve.m_ixLow >= 0);
}

struct FitOptions {
    double upperDevs = 2, lowerDevs = -2;
    int32_t reserved1 = 1, reserved2 = 1;
    int32_t basis = kClose;
};

struct Fit {
    int32_t first, last;
    double start, slope, error;
};

// A record without a value counts like the one before it.
Fit FitRegression(const TRecordSet& set, int16_t field, int32_t first, int32_t last) {
    std::vector<double> values;
    double value = 0, mean = 0, covariance = 0, variance = 0, squares = 0;
    for (int32_t record = first; record <= last; ++record) {
        set.GetRecDouble(record, field, &value);
        mean += values.emplace_back(value) / (last - first + 1);
    }
    const double middle = (last - first) / 2.0;
    for (size_t i = 0; i < values.size(); ++i) {
        covariance += (double(i) - middle) * (values[i] - mean);
        variance += (double(i) - middle) * (double(i) - middle);
    }
    const double slope = covariance / variance, start = mean - slope * middle;
    for (size_t i = 0; i < values.size(); ++i) squares += std::pow(values[i] - (start + slope * double(i)), 2);
    return {first, last, start, slope, std::sqrt(squares / (last - first))};
}

class CRegressionLine : public ToolLine {
public:
    using ToolLine::ToolLine;
    std::unique_ptr<CLine> Clone() const override { return std::make_unique<CRegressionLine>(*this); }
    bool Derive(const ChartAxes& axes) override { return CalcRegression(axes, GetPoint(1).IsBefore(GetPoint(0))); }
    void EndDrag() override;
    void CatchUp(const ChartAxes& axes) override;
    void Save(StreamData& stream) const override;

    FitOptions m_options;

private:
    bool Complete(int piecesRead) override;
    int16_t FieldOn(const CDataPane& pane) const;
    std::optional<Fit> FitOn(const ChartAxes& axes) const;
    bool CalcRegression(const ChartAxes& axes, bool reversed);
    void PlaceVerticals();
};

int16_t CRegressionLine::FieldOn(const CDataPane& pane) const {
    const TRecSetCurve& curve = *pane.GetCurve();
    if (pane.IsVolumePane()) return curve.m_ixVolume;
    if (HasBasis(curve, m_options.basis)) return curve.*kBases[m_options.basis].field;
    return curve.m_ixClose >= 0 ? curve.m_ixClose : curve.m_ixPrice;
}

std::optional<Fit> CRegressionLine::FitOn(const ChartAxes& axes) const {
    constexpr BarIndex kMostBars = 2'000'000; // more are never loaded; anchors that are years apart on a tick chart ask for them
    const CDataPane& pane = axes.Pane();
    const TRecSetCurve& curve = *pane.GetCurve();
    const TRecordSet& set = *curve.GetTRecordSet();
    const BarIndex a = axes.BarOf(GetPoint(0)), b = axes.BarOf(GetPoint(1));
    int16_t field = FieldOn(pane);
    if (field < 0 || std::max(std::abs(a), std::abs(b)) > kMostBars) return {};

    const CTRecordSetLocker lock(&set);
    int32_t first = int32_t(std::min(a, b)), last = int32_t(std::max(a, b));
    double firstValue = 0, lastValue = 0;
    while (last > first && !set.GetRecDouble(last, field, &lastValue)) --last;
    while (first < last && !set.GetRecDouble(first, field, &firstValue)) ++first;
    if (first == last) return {};
    if (m_options.basis == kFlip && HasBasis(curve, kFlip) && !pane.IsVolumePane())
        field = firstValue <= lastValue ? curve.m_ixLow : curve.m_ixHigh;
    return FitRegression(set, field, first, last);
}

bool CRegressionLine::CalcRegression(const ChartAxes& axes, bool reversed) {
    const std::optional<Fit> fit = FitOn(axes);
    CCharPoint from, to;
    if (!fit || !axes.MoveToBar(from, fit->first) || !axes.MoveToBar(to, fit->last)) return false;
    const std::pair<PieceIndex, double> offsets[] = {
        {kHolder, 0}, {kUpper, m_options.upperDevs}, {kLower, m_options.lowerDevs}, {kMiddle, 0}};
    for (const auto& [index, devs] : offsets) {
        from.pr = fit->start + devs * fit->error;
        to.pr = from.pr + fit->slope * (fit->last - fit->first);
        Piece& piece = EditPieces()[index];
        piece.anchor1 = reversed ? to : from;
        piece.anchor2 = reversed ? from : to;
    }
    PlaceVerticals();
    EditPieces()[kHolder].Set(Piece::kAwaitsBars, false);
    return true;
}

void CRegressionLine::PlaceVerticals() {
    std::vector<Piece>& pieces = EditPieces();
    for (const auto& [index, end] : {std::pair{kEndLine, &Piece::anchor1}, std::pair{kMedialLine, &Piece::anchor2}}) {
        pieces[index].anchor1 = pieces[kLower].*end;
        pieces[index].anchor2 = pieces[kUpper].*end;
    }
}

void CRegressionLine::EndDrag() {
    Piece& holder = EditPieces()[kHolder];
    if (holder.anchor2.IsBefore(holder.anchor1)) std::swap(holder.anchor1, holder.anchor2);
}

// A fit over the loaded part of its range would shorten the channel for good. History arrives from the newest bar backward.
void CRegressionLine::CatchUp(const ChartAxes& axes) {
    constexpr BarIndex kLongestGap = 500; // of bars without a trade
    const BarIndex first = std::min(axes.BarOf(GetPoint(0)), axes.BarOf(GetPoint(1)));
    if (std::abs(first) > INT32_MAX / 2) return;
    const TRecordSet* set = axes.Pane().GetTRecordSet();
    const int16_t field = FieldOn(axes.Pane());
    bool loaded = false;
    {
        const CTRecordSetLocker lock(set);
        double value;
        for (BarIndex bar = first; !loaded && field >= 0 && bar > first - kLongestGap; --bar)
            loaded = set->GetRecDouble(int32_t(bar), field, &value);
    }
    if (!loaded) return;
    CalcRegression(axes, Pieces()[kMiddle].anchor2.IsBefore(Pieces()[kMiddle].anchor1)); // it goes on pointing the same way
    EndDrag();
}

// ---- Files

LinePlace InOptions(DlgField member) {
    return {[=](const CLine& line) { return member.Get(&static_cast<const CRegressionLine&>(line).m_options); },
            [=](CLine& line, const DlgValue& value) { member.Set(&static_cast<CRegressionLine&>(line).m_options, value); }};
}

constexpr PieceSpan kVerticals{kEndLine, kPieceCount};
constexpr int kOldPieces = 3; // version 3 has no holder

LineRecord RecordOf(std::vector<int> pieces) {
    return {Value(RecordItem::kDouble, InOptions(&FitOptions::upperDevs)),
            Value(RecordItem::kDouble, InOptions(&FitOptions::lowerDevs)),
            Value(RecordItem::kLong, InOptions(&FitOptions::reserved1)),
            Value(RecordItem::kLong, InOptions(&FitOptions::reserved2)),
            Value(RecordItem::kLong, InOptions(&FitOptions::basis)),
            Mode(),
            Count(int(pieces.size()), RecordItem::kAtMost),
            {.kind = RecordItem::kPieces, .pieces = pieces},
            Shown(kEndLine),
            Shown(kMedialLine),
            Value(RecordItem::kLong, InPieces(kVerticals, &Piece::penStyle)),
            Value(RecordItem::kDWord, InPieces(kVerticals, &Piece::color)),
            Value(RecordItem::kLong, InPieces(kVerticals, &Piece::width))};
}

void CRegressionLine::Save(StreamData& stream) const {
    if (!Prefs().m_bWorkspaceFormat3) return ToolLine::Save(stream);
    stream.PutLong(int32_t(m_nType));
    WriteLineRecord(stream, RecordOf({kMiddle, kUpper, kLower}), *this);
}

bool CRegressionLine::Complete(int piecesRead) {
    std::vector<Piece>& pieces = EditPieces();
    if (piecesRead == kOldPieces) {
        pieces[kMiddle] = pieces[kHolder];
        pieces[kMiddle].Set(Piece::kVisible, true);
        pieces[kHolder].Set(Piece::kVisible, false);
    }
    for (int i = kVerticals.first; i < kVerticals.end; ++i) pieces[size_t(i)].LimitPen();
    PlaceVerticals();
    return piecesRead >= kOldPieces && std::isfinite(m_options.upperDevs) && std::isfinite(m_options.lowerDevs);
}

// ---- Settings

struct Regression : ToolValues {
    FitOptions options;
    Pen middle, upper{.color = kBlue}, lower{.color = kBlue}, verticals{.shown = 0, .color = RGB(128, 128, 128)};
    int32_t showMedial = 1;
};

// In the defaults a pen is shown, style, colour and width, from the given place on.
Settings PenGroup(const char* heading, Member<Pen> pen, PieceSpan pieces, int stored, const char* display = "Display") {
    return {Setting(pen / &Pen::style, stored + 2),
            Setting(pen / &Pen::color, stored + 3),
            Setting(pen / &Pen::width, stored + 4),
            Group(heading),
            Display(pen / &Pen::shown, pieces.first, display, stored),
            PenFields(pen, pieces)};
}

Tool::Description DescribeTool() {
    enum Stored {
        kUpperDevs,
        kLowerDevs,
        kReserved1,
        kReserved2,
        kBasis,
        kMiddlePen = 10,
        kUpperPen = 20,
        kLowerPen = 30,
        kVerticalPen = 40
    };
    const Member options(&Regression::options);
    const auto devs = [&](double FitOptions::*member, int stored, int piece) {
        return Setting(options / member, stored, InOptions(member).Derives(), Number(ControlOf(piece, kRatio), "Std Devs:", {}, -5, 5));
    };
    std::vector<std::string> names;
    std::vector<int> codes;
    for (const auto& basis : kBases) {
        codes.push_back(int(names.size()));
        names.push_back(basis.name);
    }
    return {
        .dialog = {1573, "Regression Line"},
        .page = {1572, "Regression Line"},
        .shapes = {{kHolder, {.width = 0}}, {{kUpper, kEndLine}, {.kind = Piece::kRay}}, {kVerticals, {}}},
        .traits = {.length = LineTraits::kTimes, .keepsShape = true},
        .settingsMoveTimes = true,
        .record = RecordOf({kHolder, kUpper, kLower, kMiddle}),
        .settings = {
            Setting(options / &FitOptions::reserved1, kReserved1),
            Setting(options / &FitOptions::reserved2, kReserved2),
            PenGroup("Regression Line", &Regression::middle, kMiddle, kMiddlePen),
            Setting(options / &FitOptions::basis, kBasis, InOptions(&FitOptions::basis).Derives(), Choice(kSource, "Source:", {}, names))
                .Entries(codes, {}),
            PenGroup("Vertical Segments", &Regression::verticals, kVerticals, kVerticalPen, "Display End"),
            Display(&Regression::showMedial, kMedialLine, "Display Medial", kVerticalPen + 1),
            Column(),
            PenGroup("Upper Channel", &Regression::upper, kUpper, kUpperPen),
            devs(&FitOptions::upperDevs, kUpperDevs, kUpper),
            PenGroup("Lower Channel", &Regression::lower, kLower, kLowerPen),
            devs(&FitOptions::lowerDevs, kLowerDevs, kLower),
        }};
}

// The dialog offers only the sources that the chart's series has, and none for a channel that fits the volume.
class SourceList : public ToolControls {
public:
    explicit SourceList(const Form& form) : m_window(form.window), m_fitsVolume(form.pane && form.pane->IsVolumePane()) {
        if (!form.pane || !form.pane->GetTRecordSet()) return;
        for (int basis = kFlip; basis >= 0; --basis)
            if (!HasBasis(*form.pane->GetCurve(), basis)) m_missing.push_back(basis);
    }
    void OnInit() override {
        for (const int basis : m_missing) static_cast<CComboBox*>(m_window.GetDlgItem(kSource))->DeleteString(basis);
        m_window.UpdateData(FALSE);
        m_window.GetDlgItem(kSource)->EnableWindow(!m_fitsVolume);
    }

private:
    CDialog& m_window;
    const bool m_fitsVolume;
    std::vector<int> m_missing; // the last first
};

struct Regressing : Tool {
    Regressing() : Tool(Regression(), DescribeTool()) {}
    std::unique_ptr<ToolLine> MakeLine(const ToolRow& row) const override { return std::make_unique<CRegressionLine>(row); }
    std::unique_ptr<ToolControls> MakeControls(const ToolControls::Form& form) const override { return std::make_unique<SourceList>(form); }

    // In files the holder has the colour and style of the middle line.
    bool Give(const ToolValues& values, CLine& line, Giving what) const override {
        const Piece before = line.Pieces()[kMiddle];
        const bool derive = Tool::Give(values, line, what);
        if (const Piece middle = line.Pieces()[kMiddle]; middle != before) {
            line.EditPieces()[kHolder].color = middle.color;
            line.EditPieces()[kHolder].penStyle = middle.penStyle;
        }
        return derive;
    }
};

} // namespace

Tool& RegressionTool() {
    static Regressing tool;
    return tool;
}
