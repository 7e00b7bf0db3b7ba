// Ellipses around the first point, at shares of its distances in time and price to the second.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;

namespace {

constexpr int kVerticalGuide = 1, kHorizontalGuide = 2; // the second is kept, but never shown
constexpr PieceSpan kEllipses{3, 3 + kLevels};

struct Circles : TimeValues {
    Circles() {
        levels = {On(38.2, kGreen), On(50, kPurple), On(61.8, kTeal),   On(70.7, kBlue), On(78.6, kMaroon),
                  On(84.1, kGrey),  On(100, kNavy),  On(127.2, kOlive), On(161.8, kRed), On(261.8, kBlack)};
        limited = 0;
        codes[Piece::kCodeD] = 1;
    }
    Level horizontalGuide = Plain(kSilver);
};

Tool::Description DescribeTool() {
    const LevelColumns columns{.ratioLimit = 100000, .alerts = false, .showingDerives = false};
    const Member levels(&TimeValues::levels);
    const Member codes(&TimeValues::codes);
    Piece anchor;
    anchor.SetLabelCode(Piece::kCodeA, 1); // without effect; new ones have always had it
    return {.dialog = {1740, "Fibonacci Circles"},
            .page = {1723, "Fibonacci Circles"},
            .shapes = {{0, anchor},
                       {{kVerticalGuide, kEllipses.first}, {}},
                       {kEllipses, {.kind = Piece::kEllipse, .flags = Piece::kNoHandles}}},
            .traits = {.legs = 1},
            .settingsMoveTimes = true,
            .record = TimeRecord(kEllipses.end),
            .settings = {
                StoredRow(&Circles::horizontalGuide, kRows + kHorizontalGuide, RowEnd::kStyle),
                Setting(&TimeValues::limited, kLimitedLines, InFlag(kEllipses, Piece::kShort)),
                Setting(codes[Piece::kCodeB], kCodeB, InLabelCode(Piece::kCodeB)),
                Setting(codes[Piece::kCodeC], kCodeC, InLabelCode(Piece::kCodeC)),
                TimeAnchorGroup(kEllipses, kEllipses.first),
                Group("Horizontal and Vertical Lines"),
                PenFields(PenOf(&TimeValues::base), {kVerticalGuide, kEllipses.first}),
                Display(PenOf(&TimeValues::base) / &Pen::shown, kVerticalGuide),
                Column(),
                LevelGrid("Circles", levels, 0, kLevels / 2, kEllipses.first, columns),
                Group("Labels"),
                LabelChoice(codes, Piece::kCodeE, kCodeE, "On Side:", {"None", "Pct"}),
                LabelChoice(codes, Piece::kCodeD, kCodeD, "Along Bottom:", {"None", "Pct"}),
                Column(),
                LevelGrid(kContinued, levels, kLevels / 2, kLevels, kEllipses.first, columns),
            }};
}

struct Circling : Tool {
    Circling() : Tool(Circles(), DescribeTool()) {}
    void Derive(Sketch& sketch) const override {
        const Spot &centre = sketch.a, &corner = sketch.b;
        sketch.Set(kVerticalGuide, corner, corner.At(centre.price));
        sketch.Set(kHorizontalGuide, corner, centre.At(corner.price));
        for (int i = kEllipses.first; i < kEllipses.end; ++i) {
            const double percent = sketch.Piece(i).percent, height = (corner.price - centre.price) * percent / 100;
            const BarIndex width = WholeBars(double(corner.bar - centre.bar) * percent / 100);
            sketch.Set(i, {centre.bar + width, centre.price + height}, {centre.bar - width, centre.price - height});
        }
    }
};

} // namespace

Tool& CirclesTool() {
    static Circling tool;
    return tool;
}
