// Levels at shares of the move between two points, from the later one on. The Gartley pattern is a smaller one with other ratios.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;
using namespace record;

namespace {

constexpr int kAnchor = 0, kConnector = 1, kFirstLevel = 2;

class Retracing : public Tool {
public:
    using Tool::Tool;
    void Derive(Sketch& sketch) const override {
        const Spot end{2 * sketch.later.bar - sketch.earlier.bar};
        DeriveLevels(sketch, kConnector, Describe().shapes.back().pieces, sketch.later, end, sketch.earlier.price - sketch.later.price);
    }
};

struct Retracement : ToolValues {
    Level anchor = Plain(kYellow, 3), connector = Plain(kSilver);
    Levels levels = kFibonacciLevels;
    LevelOptions options;
    int32_t anchorAlways = 1;
};

// Records and defaults have grown from 10 pieces to 14, and then to 22.
constexpr int kFirstPieces = 10, kSecondPieces = 14;
constexpr PieceSpan kLevelPieces{kFirstLevel, kFirstLevel + kLevels};

StoredPlace PlaceOfRow(int piece) {
    constexpr int kRowsBegin = 10, kMoreRows = 40, kYetMore = 99;
    if (piece < kFirstPieces) return kRowsBegin + piece;
    return piece < kSecondPieces ? StoredPlace{kMoreRows, 1, piece} : StoredPlace{kMoreRows, 1, kYetMore, piece};
}

Tool::Description DescribeRetracement() {
    const OptionPlaces stored{.percent = 1, .price = 2, .otherSide = 3, .asDecimal = 30, .limited = 31, .factor = 32};
    const Member levels(&Retracement::levels);
    return {.dialog = {1705, "Retracements"},
            .page = {1570, "Retracements"},
            .shapes = {{{kAnchor, kFirstLevel}, {}}, {kLevelPieces, {.kind = Piece::kLevel}}},
            .traits = {.legs = 1, .hasAlerts = true},
            .record = {Mode(), Count(kFirstPieces, RecordItem::kUpTo), Pieces({0, kFirstPieces}, 1),
                       Block({Count(kSecondPieces, RecordItem::kUpTo), Pieces({kFirstPieces, kSecondPieces}),
                              Block({Pieces({kSecondPieces, kLevelPieces.end})})}),
                       Block({Shown(kAnchor)})},
            .settings = {
                StoredRow(&Retracement::anchor, PlaceOfRow(kAnchor), RowEnd::kBlockOfAlertAndStyle),
                StoredRow(&Retracement::connector, PlaceOfRow(kConnector), RowEnd::kBlockOfAlertAndStyle),
                StoredRows(
                    levels, [](int i) { return PlaceOfRow(kFirstLevel + i); }, RowEnd::kBlockOfAlertAndStyle),
                Group("Anchor Line"),
                PenFields(PenOf(&Retracement::anchor), kAnchor),
                Display(&Retracement::anchorAlways, kAnchor, "Display Always", {50, 1}).Missing(1),
                Group("Vertical Line"),
                PenFields(PenOf(&Retracement::connector), kConnector),
                Display(PenOf(&Retracement::connector) / &Pen::shown, kConnector),
                Column(),
                LevelGrid("Retracements", levels, 0, kLevels / 2, kFirstLevel, {}),
                LabelSwitches(&Retracement::options, kLevelPieces, stored),
                Column(),
                LevelGrid(kContinued, levels, kLevels / 2, kLevels, kFirstLevel, {}),
                ExtendChoice("Extend Retracement lines:", &Retracement::options, kLevelPieces, stored),
            }};
}

class Retracements : public Retracing {
public:
    Retracements() : Retracing(Retracement(), DescribeRetracement()) {}

    // Some versions wrote the pieces 10 to 13 without having set them.
    int SoundPieces(const CLine& line, int read) const override {
        constexpr uint32_t kCommonFlags = 0xFFFF & ~(Piece::kVisible | Piece::kAlertLevel);
        const Piece &anchor = line.Pieces()[kAnchor], &model = line.Pieces()[kFirstLevel];
        const auto isSound = [&](const Piece& level) {
            return (level.anchor1.tm == anchor.anchor1.tm || level.anchor1.tm == anchor.anchor2.tm) && level.kind == model.kind
                   && !((level.flags ^ model.flags) & kCommonFlags);
        };
        const auto pieces = line.Pieces().begin();
        return read == kLevelPieces.end && std::all_of(pieces + kFirstPieces, pieces + kSecondPieces, isSound)
                   ? read
                   : std::min(read, kFirstPieces);
    }
};

struct Gartley : ToolValues {
    Pen anchor{.width = 3, .color = kYellow}, connector{.color = kSilver};
    std::array<Level, 8> levels{On(38.2, kGreen), On(61.8, kTeal),  On(70.7, kBlue),   On(78.6, kMaroon),
                                On(84.1, kGrey),  On(127.2, kNavy), On(161.8, kOlive), On(261.8, kRed)};
    LevelOptions options;
};

Tool::Description DescribeGartley() {
    constexpr int kCount = 8;
    constexpr PieceSpan kPieces{kFirstLevel, kFirstLevel + kCount};
    return {.dialog = {1593, "Retracements"},
            .shapes = {{{kAnchor, kFirstLevel}, {.flags = Piece::kVisible}}, {kPieces, {.kind = Piece::kPatternLevel}}},
            .traits = {.hasAlerts = true},
            .record = record::Plain(kPieces.end),
            .settings = {
                Group("Anchor Line"),
                PenFields(&Gartley::anchor, kAnchor, false),
                Group("Vertical Line"),
                Display(Member(&Gartley::connector) / &Pen::shown, kConnector),
                PenFields(&Gartley::connector, kConnector, false),
                LabelSwitches(&Gartley::options, kPieces, {}),
                Column(),
                LevelGrid("Retracements", Member(&Gartley::levels), 0, kCount, kFirstLevel, {.styles = false}),
                ExtendChoice("Extend Retracement lines:", &Gartley::options, kPieces, {}),
            }};
}

} // namespace

Tool& RetracementTool() {
    static Retracements tool;
    return tool;
}

Tool& GartleyTool() {
    static Retracing tool(Gartley(), DescribeGartley());
    return tool;
}
