// What the files of the tools are written with: the groups of settings that several have, and the factory colours.
#pragma once
#include "ravolt/drawing/Tool.h"

#include <array>

namespace tools {

using namespace dlg;
using Piece = CChartLine;

constexpr COLORREF kBlack = 0, kRed = RGB(255, 0, 0), kLime = RGB(0, 255, 0), kBlue = RGB(0, 0, 255), kYellow = RGB(255, 255, 0),
                   kPink = RGB(255, 128, 255), kSilver = RGB(192, 192, 192), kGrey = RGB(127, 127, 127), kGreen = RGB(0, 127, 0),
                   kPurple = RGB(127, 0, 127), kTeal = RGB(0, 127, 127), kMaroon = RGB(127, 0, 0), kNavy = RGB(0, 0, 127),
                   kOlive = RGB(127, 127, 0);

constexpr int kLevels = 20;
using Levels = std::array<Level, kLevels>;
constexpr Level Plain(COLORREF color, int width = 1) { return {{1, width, color}}; }
constexpr Level On(double ratio, COLORREF color, int width = 1) { return {{1, width, color}, ratio, 1}; }
constexpr Level Off(double ratio, COLORREF color) { return {{0, 1, color}, ratio, 1}; }
constexpr Levels kFibonacciLevels{On(38.2, kGreen), On(50, kPurple),  On(61.8, kTeal),   On(70.7, kBlue), On(78.6, kMaroon),
                                  On(84.1, kGrey),  On(127.2, kNavy), On(161.8, kOlive), On(261.8, kRed)};

// Controls: each piece has a number for each of these, and the others have one.
enum PieceControl : UINT { kShown, kAlert, kRatio, kColor, kWidth, kWidthSpin, kStyle };
constexpr UINT ControlOf(int piece, PieceControl control) { return 3000 + 10 * UINT(piece) + control; }
enum Control : UINT {
    kDisplayPercent = 2900,
    kDisplayPrice,
    kAsDecimal,
    kRightJustify,
    kForever,
    kLimited,
    kMultiple,
    kFirstLabelCode,
    kFirstOwnControl = kFirstLabelCode + 5
};

// ---- Rows of LineDefaults.dat: a block with shown, ratio, width and colour, and then

enum class RowEnd { kStyle, kAlertAndStyle, kAlertAndUnusualStyle, kBlockOfAlertAndStyle };
Settings StoredRow(Member<Level> level, StoredPlace place, RowEnd end);
template <size_t N, class PlaceOf> Settings StoredRows(Member<std::array<Level, N>> levels, PlaceOf placeOf, RowEnd end) {
    Settings all;
    for (int i = 0; i < int(N); ++i) all += StoredRow(levels[i], placeOf(i), end);
    return all;
}

// ---- Pens

DlgRow Thickness(UINT id, UINT spin);
DlgRow Style(UINT id, UINT thickness);                                        // only thin pens have one
Settings PenFields(Member<Pen> pen, PieceSpan pieces, bool withStyle = true); // colour, thickness and style; in a grid without labels
Setting Display(Member<int32_t> shown, int piece, const char* text = "Display", StoredPlace stored = {});
inline Member<Pen> PenOf(Member<Level> level) { return level / &Level::pen; }

// ---- Levels

struct LevelColumns {
    const char* ratioHead = "Percent:";
    double ratioLimit = 500;
    bool alerts = true, styles = true;
    bool showingDerives = true; // a line joins the levels that are shown
};
DlgRow LevelHeads(const LevelColumns& columns);
Settings LevelLine(int number, Member<Level> level, int piece, const LevelColumns& columns);
// Levels `first` to `end` under their heads; level 0 is `firstPiece`.
template <size_t N> Settings LevelGrid(const char* heading, Member<std::array<Level, N>> levels, int first, int end, int firstPiece,
                                       const LevelColumns& columns) {
    Settings all{Group(heading), LevelHeads(columns)};
    for (int i = first; i < end; ++i) all += LevelLine(i + 1, levels[i], firstPiece + i, columns);
    return all;
}
constexpr const char* kContinued = " "; // as the heading of a grid's second half, it keeps both at one height

// What the levels of one drawing have in common.
struct LevelOptions {
    int32_t percent = 1, price = 1, asDecimal = 1, otherSide = 0;
    int32_t limited = 0;
    double factor = 1;
};
struct OptionPlaces { // in LineDefaults.dat
    StoredPlace percent, price, otherSide, asDecimal, limited, factor;
};
Settings LabelSwitches(Member<LevelOptions> options, PieceSpan levels, const OptionPlaces& stored, bool inDialog = true);
Settings ExtendChoice(const char* heading, Member<LevelOptions> options, PieceSpan levels, const OptionPlaces& stored);

using LabelCodes = std::array<int32_t, 5>; // by CChartLine::LabelCode
Setting LabelChoice(Member<LabelCodes> codes, Piece::LabelCode which, int stored, const char* label, const std::vector<std::string>& texts);

// Price levels at their ratios of `move` from the start's price, and the connector over those that are shown, on the start's bar.
void DeriveLevels(Sketch& sketch, int connector, PieceSpan levels, const Spot& start, const Spot& end, double move);

// ---- The tools that count bars

struct TimeValues : ToolValues {
    Level anchor = Plain(kPink, 3), base = Plain(kSilver);
    Levels levels;
    int32_t anchorAlways = 0, limited = 1;
    int32_t percentLabels = 1, otherSide = 1; // for drawings without label codes
    double factor = 1;                        // without effect
    LabelCodes codes{};
};
// The places in their blocks. The rows of the pieces begin at kRows.
enum TimePlace { kPercentLabels, kOtherSide, kRows, kLimitedLines = 100, kFactor, kAnchorAlways, kCodeA, kCodeD, kCodeE, kCodeB, kCodeC };
Settings TimeAnchorGroup(PieceSpan levels, int firstLevelRow);                     // and all that is only stored
Settings TimeLineGroups(const LevelColumns& columns, std::vector<int> labelKinds); // all behind that group, for vertical lines
LineRecord TimeRecord(int pieces);
// Vertical lines so many bars from the origin, as pieces 2 to 21, and the line that joins them, as piece 1. Answers their bars.
std::array<BarIndex, kLevels> DeriveTimeLines(Sketch& sketch, BarIndex origin, double barsPerHundred);

} // namespace tools
