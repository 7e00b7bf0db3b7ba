// Levels at multiples of the move from A to B, counted from C. The projection's run on from C; the extension's lie between B and C, and it
// has two more across its first leg.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;
using namespace record;

namespace {

constexpr int kConnector = 2;
constexpr PieceSpan kLegs{0, 2}, kLevelPieces{3, 3 + kLevels};
constexpr RowEnd kRowEnd = RowEnd::kAlertAndUnusualStyle;
enum Stored { kRowsBlock = 4, kFirstAlways = 8, kSecondAlways, kLeft, kAboveLeft, kRight, kAboveRight };
const OptionPlaces kOptions{.percent = 1, .price = 2, .otherSide = 3, .asDecimal = 5, .limited = 6, .factor = 7};

struct Legs : ToolValues {
    Level legs = Plain(kLime, 3), connector = Plain(kSilver);
    Levels levels;
    LevelOptions options;
    int32_t firstAlways = 1, secondAlways = 1;
};

Settings LegGroups(const char* onPage) {
    return {
        StoredRow(&Legs::legs, {kRowsBlock, 0}, kRowEnd),
        StoredRow(&Legs::legs, {kRowsBlock, 1}, kRowEnd),
        StoredRow(&Legs::connector, {kRowsBlock, kConnector}, kRowEnd),
        Setting(Group("Anchor Lines")).OnPage(onPage),
        PenFields(PenOf(&Legs::legs), kLegs),
        Display(&Legs::firstAlways, 0, "Display #1 Always", kFirstAlways),
        Display(&Legs::secondAlways, 1, "Display #2 Always", kSecondAlways),
        Group("Vertical Line"),
        PenFields(PenOf(&Legs::connector), kConnector),
        Display(PenOf(&Legs::connector) / &Pen::shown, kConnector),
    };
}

// ---- Projection

struct Projection : Legs {
    Projection() {
        levels = {Off(38.2, kGreen), Off(50, kPurple),   On(61.8, kTeal),   Off(70.7, kBlue),  On(78.6, kMaroon),
                  Off(84.1, kGrey),  On(100, kBlack, 2), Off(127.2, kNavy), On(161.8, kOlive), Off(261.8, kRed)};
    }
};

Tool::Description DescribeProjection() {
    constexpr int kOldPieces = 15, kLaterRows = 99; // the pieces that came later lie in a block of their own
    const auto placeOf = [](int level) {
        const int piece = kLevelPieces.first + level;
        return piece < kOldPieces ? StoredPlace{kRowsBlock, piece} : StoredPlace{kRowsBlock, kLaterRows, piece};
    };
    const Member levels(&Legs::levels);
    return {.dialog = {1706, "Projections"},
            .page = {1651, "Projections"},
            .shapes = {{{0, kLevelPieces.first}, {}}, {kLevelPieces, {.kind = Piece::kLevel}}},
            .traits = {.legs = 2, .hasAlerts = true},
            .record = {Mode(),
                       Block({Count(kOldPieces, RecordItem::kUnused), Pieces({0, kOldPieces}, 2),
                              Block({Pieces({kOldPieces, kLevelPieces.end})})}),
                       Shown(0), Shown(1)},
            .settings = {
                StoredRows(levels, placeOf, kRowEnd),
                LegGroups("Anchor Line"),
                Column(),
                LevelGrid("Projections", levels, 0, kLevels / 2, kLevelPieces.first, {}),
                LabelSwitches(&Legs::options, kLevelPieces, kOptions),
                Column(),
                LevelGrid(kContinued, levels, kLevels / 2, kLevels, kLevelPieces.first, {}),
                ExtendChoice("Extend Projection lines:", &Legs::options, kLevelPieces, kOptions),
            }};
}

struct Projecting : Tool {
    Projecting() : Tool(Projection(), DescribeProjection()) {}
    void Derive(Sketch& sketch) const override {
        DeriveLevels(sketch, kConnector, kLevelPieces, sketch.c, {2 * sketch.c.bar - sketch.earlier.bar}, sketch.b.price - sketch.a.price);
    }
};

// ---- Extension

constexpr PieceSpan kLegLevels{kLevelPieces.end, kLevelPieces.end + 2};

struct Extension : Legs {
    Extension() {
        levels = {On(0, kBlack),    Off(38.2, kGreen), Off(50, kPurple),  On(61.8, kTeal),   Off(70.7, kBlue), On(78.6, kMaroon),
                  Off(84.1, kGrey), On(100, kBlack),   Off(127.2, kNavy), On(161.8, kOlive), Off(261.8, kRed)};
        options.limited = 1;
        firstAlways = secondAlways = 0;
        codes[Piece::kCodeD] = 1;
    }
    std::array<Level, 2> legLevels{On(0, kGreen), On(100, kPurple)};
    LabelCodes codes{};
};

Tool::Description DescribeExtension() {
    const auto label = [](Piece::LabelCode which, int stored, const char* text, const char* onPage) {
        return LabelChoice(&Extension::codes, which, stored, text, {"None", "Pct", "Price", "Pct (Price)", "Price (Pct)"}).OnPage(onPage);
    };
    const Member levels(&Legs::levels);
    const Member legLevels(&Extension::legLevels);
    return {.dialog = {1745, "Extension"},
            .page = {1746, "Extensions"},
            .shapes = {{{0, kLevelPieces.first}, {}},
                       {kLevelPieces, {.kind = Piece::kLabelledLevel}},
                       {kLegLevels, {.kind = Piece::kLabelledLevel, .flags = Piece::kShort, .factor = 1}}},
            .traits = {.legs = 2, .hasAlerts = true},
            .record = {Mode(), Block({Count(kLegLevels.end, RecordItem::kUnused), Pieces({0, kLegLevels.end}, 2)}), Shown(0), Shown(1)},
            .settings = {
                StoredRows(
                    levels,
                    [](int i) {
                        return StoredPlace{kRowsBlock, kLevelPieces.first + i};
                    },
                    kRowEnd),
                StoredRows(
                    legLevels,
                    [](int i) {
                        return StoredPlace{kRowsBlock, kLegLevels.first + i};
                    },
                    kRowEnd),
                LabelSwitches(&Legs::options, {kLevelPieces.first, kLegLevels.end}, kOptions, false),
                LegGroups("Anchor Lines"),
                ExtendChoice("Extend Projection lines:", &Legs::options, kLevelPieces, kOptions),
                Column(),
                LevelGrid("Right-side Extension Lines", levels, 0, kLevels / 2, kLevelPieces.first, {}),
                Group("Labels"),
                label(Piece::kCodeE, kAboveLeft, "Above Line, on Left Side:", "Above, Left:"),
                label(Piece::kCodeD, kLeft, "To the Left of the Line:", "Left:"),
                label(Piece::kCodeC, kAboveRight, "Above Line, on Right Side:", "Above, Right:"),
                label(Piece::kCodeB, kRight, "To the Right of the Line:", "Right:"),
                Column(),
                LevelGrid(kContinued, levels, kLevels / 2, kLevels, kLevelPieces.first, {}),
                LevelGrid("Left-side Lines", legLevels, 0, 2, kLegLevels.first, {.showingDerives = false}),
            }};
}

struct Extending : Tool {
    Extending() : Tool(Extension(), DescribeExtension()) {}
    void Derive(Sketch& sketch) const override {
        const double move = sketch.b.price - sketch.a.price;
        DeriveLevels(sketch, kConnector, kLevelPieces, sketch.b.At(sketch.c.price), sketch.c, move);
        if (sketch.b.exact->SameTime(*sketch.c.exact)) { // the connector would cover the second leg
            const Spot lowest = sketch.b.At(sketch.Piece(kConnector).anchor1.pr);
            sketch.Set(kConnector, lowest, lowest);
        }
        for (int i = kLegLevels.first; i < kLegLevels.end; ++i) {
            const double price = sketch.a.price + sketch.Piece(i).percent * move / 100;
            sketch.Set(i, sketch.earlier.At(price), sketch.later.At(price));
        }
    }
};

} // namespace

Tool& ProjectionTool() {
    static Projecting tool;
    return tool;
}

Tool& ExtensionTool() {
    static Extending tool;
    return tool;
}
