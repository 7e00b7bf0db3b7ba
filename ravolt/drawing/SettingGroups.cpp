#include "ravolt/drawing/SettingGroups.h"

#include <algorithm>

namespace tools {

// Widths in a grid, so that two halves of twenty levels and a column of groups fit a small screen.
constexpr int kNarrow = 56, kStyleWidth = 66;
// At OK all ratios are checked before the levels' thicknesses.
constexpr int kRatiosChecked = 1000, kWidthsChecked = 2000, kMultipleChecked = 3000;

Settings StoredRow(Member<Level> level, StoredPlace place, RowEnd end) {
    const auto at = [&](std::initializer_list<int> inner) {
        StoredPlace whole = place;
        whole.path.insert(whole.path.end(), inner);
        return whole;
    };
    const Member<Pen> pen = PenOf(level);
    Settings row{Setting(pen / &Pen::shown, at({1})), Setting(level / &Level::ratio, at({2})), Setting(pen / &Pen::width, at({3})),
                 Setting(pen / &Pen::color, at({4}))};
    if (end == RowEnd::kBlockOfAlertAndStyle)
        return {row, Setting(level / &Level::alert, at({5, 1})).Missing(Fallback::Like(pen / &Pen::shown)),
                Setting(pen / &Pen::style, at({5, 2}))};
    if (end != RowEnd::kStyle) row += Setting(level / &Level::alert, at({5}));
    row += Setting(pen / &Pen::style, at({6}));
    if (end == RowEnd::kAlertAndUnusualStyle) {
        row.back().stored.form = StoredMember::kUnlessZero;
        row.back().stored.fallback = PS_SOLID;
    }
    return row;
}

// ---- Pens

DlgRow Thickness(UINT id, UINT spin) { return Number(id, "Thickness:", {}, 1, Piece::kWidest).Spin(spin); }
DlgRow Style(UINT id, UINT thickness) { return PenStyle(id, "Style:").If(thickness, Below(2)); }

Settings PenFields(Member<Pen> pen, PieceSpan pieces, bool withStyle) {
    const auto id = [&](PieceControl control) { return ControlOf(pieces.first, control); };
    Settings fields{Setting(pen / &Pen::color, {}, InPieces(pieces, &Piece::color), Colour(id(kColor), "Color:")),
                    Setting(pen / &Pen::width, {}, InPieces(pieces, &Piece::width), Thickness(id(kWidth), id(kWidthSpin)))};
    if (withStyle) fields += Setting(pen / &Pen::style, {}, InPieces(pieces, &Piece::penStyle), Style(id(kStyle), id(kWidth)));
    return fields;
}

Setting Display(Member<int32_t> shown, int piece, const char* text, StoredPlace stored) {
    return {shown, std::move(stored), InFlag(piece, Piece::kVisible), Check(ControlOf(piece, kShown), text)};
}

// ---- Levels

DlgRow LevelHeads(const LevelColumns& columns) {
    std::vector<std::string> heads{"Display:", columns.ratioHead, "Color:", "Thickness:"};
    if (columns.alerts) heads.insert(heads.begin() + 1, "Alert:");
    if (columns.styles) heads.push_back("Style:");
    return Grid(std::move(heads));
}

Settings LevelLine(int number, Member<Level> level, int piece, const LevelColumns& columns) {
    Setting shown = Display(PenOf(level) / &Pen::shown, piece);
    shown.place.derives = columns.showingDerives;
    Setting alert(level / &Level::alert, {}, InFlag(piece, Piece::kAlertLevel));
    if (columns.alerts) alert.row = Check(ControlOf(piece, kAlert), "Alert");
    const Setting ratio(
        level / &Level::ratio, {}, InPieces(piece, &Piece::percent).Derives(),
        Number(ControlOf(piece, kRatio), "", {}, -columns.ratioLimit, columns.ratioLimit).Size(kNarrow).Order(kRatiosChecked + piece));
    Settings pen = PenFields(PenOf(level), piece, columns.styles);
    for (Setting& field : pen) {
        field.row->width = field.row->kind == DlgRow::kColour ? kNarrow : kStyleWidth;
        if (field.row->kind == DlgRow::kNumber) field.row->order = kWidthsChecked + piece;
    }
    return {Line(std::to_string(number)), shown, alert, ratio, pen};
}

Settings LabelSwitches(Member<LevelOptions> options, PieceSpan levels, const OptionPlaces& stored, bool inDialog) {
    Settings switches{
        Group("Labels"),
        Setting(options / &LevelOptions::percent, stored.percent, InFlag(levels, Piece::kPercentLabel),
                Check(kDisplayPercent, "Display Percent")),
        Line(""),
        Setting(options / &LevelOptions::price, stored.price, InFlag(levels, Piece::kPriceLabel), Check(kDisplayPrice, "Display Price")),
        Setting(options / &LevelOptions::asDecimal, stored.asDecimal, InFlag(levels, Piece::kPlainNumber), Check(kAsDecimal, "As Decimal")),
        Line(""),
        Setting(options / &LevelOptions::otherSide, stored.otherSide, InFlag(levels, Piece::kOtherSide),
                Check(kRightJustify, "Right Justify"))};
    if (!inDialog)
        for (Setting& setting : switches) setting.row.reset();
    return switches;
}

Settings ExtendChoice(const char* heading, Member<LevelOptions> options, PieceSpan levels, const OptionPlaces& stored) {
    constexpr int kTextWidth = 170;
    return {Group(heading),
            Line(""),
            Setting(options / &LevelOptions::limited, stored.limited, InFlag(levels, Piece::kShort),
                    Radio({}, {{kForever, "Forever"}, {kLimited, ""}})),
            Setting(options / &LevelOptions::factor, stored.factor, InPieces(levels, &Piece::factor),
                    Number(kMultiple, "", {}, 0, 100).Size(kNarrow).Order(kMultipleChecked)),
            Line(""),
            Label(0, "times the distance between anchor points.").Size(kTextWidth)};
}

Setting LabelChoice(Member<LabelCodes> codes, Piece::LabelCode which, int stored, const char* label,
                    const std::vector<std::string>& texts) {
    return {codes[which], stored, InLabelCode(which), Choice(kFirstLabelCode + UINT(which), label, {}, texts)};
}

void DeriveLevels(Sketch& sketch, int connector, PieceSpan levels, const Spot& start, const Spot& end, double move) {
    double low = start.price, high = low;
    for (int i = levels.first; i < levels.end; ++i) {
        const double price = start.price + sketch.Piece(i).percent * move / 100;
        sketch.Set(i, start.At(price), end.At(price));
        if (!sketch.IsShown(i)) continue;
        low = std::min(low, price);
        high = std::max(high, price);
    }
    sketch.Set(connector, start.At(low), start.At(high));
}

// ---- The tools that count bars

constexpr PieceSpan kTimeLines{2, 2 + kLevels};

Settings TimeAnchorGroup(PieceSpan levels, int firstLevelRow) {
    return {
        StoredRow(&TimeValues::anchor, kRows, RowEnd::kStyle),
        StoredRow(&TimeValues::base, kRows + 1, RowEnd::kStyle),
        StoredRows(
            Member(&TimeValues::levels), [=](int i) { return kRows + firstLevelRow + i; }, RowEnd::kStyle),
        Setting(&TimeValues::percentLabels, kPercentLabels, InFlag(levels, Piece::kPercentLabel)),
        Setting(&TimeValues::otherSide, kOtherSide, InFlag(levels, Piece::kOtherSide)),
        Setting(&TimeValues::factor, kFactor, InPieces(levels, &Piece::factor)),
        Group("Anchor Line"),
        PenFields(PenOf(&TimeValues::anchor), 0),
        Display(&TimeValues::anchorAlways, 0, "Display Always", kAnchorAlways),
    };
}

Settings TimeLineGroups(const LevelColumns& columns, std::vector<int> labelKinds) {
    static constexpr const char* kKinds[] = {"None", "Pct", "Bars", "Pct (Bars)", "Bars (Pct)"};
    std::vector<std::string> texts;
    for (const int kind : labelKinds) texts.push_back(kKinds[kind]);
    const auto label = [&](Piece::LabelCode which, int stored, const char* text, const char* onPage) {
        return LabelChoice(&TimeValues::codes, which, stored, text, texts).OnPage(onPage).Entries(labelKinds, 0);
    };
    const Member levels(&TimeValues::levels);
    return {
        Group("Horizontal Line"),
        PenFields(PenOf(&TimeValues::base), 1),
        Display(PenOf(&TimeValues::base) / &Pen::shown, 1),
        Column(),
        LevelGrid("Time Lines", levels, 0, kLevels / 2, kTimeLines.first, columns),
        Group("Labels"),
        label(Piece::kCodeE, kCodeE, "Horizontal Label at Line Top:", "Horiz. Top:"),
        label(Piece::kCodeD, kCodeD, "Horizontal Label at Line Bottom:", "Horiz. Bottom:"),
        label(Piece::kCodeC, kCodeC, "Vertical Label at Top:", "Vert. Top:"),
        label(Piece::kCodeB, kCodeB, "Vertical Label at Bottom:", "Vert. Bottom:"),
        Column(),
        LevelGrid(kContinued, levels, kLevels / 2, kLevels, kTimeLines.first, columns),
        Group("Extend Vertical Lines..."),
        Setting(&TimeValues::limited, kLimitedLines, InFlag(kTimeLines, Piece::kShort),
                Radio({}, {{kForever, "Forever"}, {kLimited, "To Match the Anchor Line"}})),
    };
}

LineRecord TimeRecord(int pieces) {
    return {record::Mode(), record::Count(pieces, RecordItem::kUpTo), record::Pieces({0, pieces}), record::Shown(0)};
}

std::array<BarIndex, kLevels> DeriveTimeLines(Sketch& sketch, BarIndex origin, double barsPerHundred) {
    std::array<BarIndex, kLevels> bars;
    BarIndex left = sketch.later.bar, right = left;
    for (int i = kTimeLines.first; i < kTimeLines.end; ++i) {
        const BarIndex bar = bars[size_t(i - kTimeLines.first)] = origin + WholeBars(barsPerHundred * sketch.Piece(i).percent / 100);
        sketch.Set(i, {bar, sketch.later.price}, {bar, sketch.earlier.price});
        if (!sketch.IsShown(i) || !sketch.Piece(i).anchor1.IsSet()) continue;
        left = std::min(left, bar);
        right = std::max(right, bar);
    }
    sketch.Set(1, {left, sketch.later.price}, {right, sketch.later.price});
    return bars;
}

} // namespace tools
