// Vertical lines at shares of the time between two points, counted from one of them.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;

namespace {

constexpr PieceSpan kLines{2, 2 + kLevels};
enum OriginControl : UINT { kFromRightEnd = kFirstOwnControl, kFromLeftEnd };

struct FibonacciTime : TimeValues {
    FibonacciTime() {
        levels = kFibonacciLevels;
        levels[9] = On(0, kBlack);
        levels[10] = On(-100, kBlack);
        codes[Piece::kCodeD] = 1;
        codes[Piece::kCodeE] = 2;
    }
};

Tool::Description DescribeTool() {
    return {.dialog = {1690, "Fibonacci Time Interval"},
            .page = {1691, "Fibonacci Time Intervals"},
            .shapes = {{{0, kLines.first}, {}}, {kLines, {.kind = Piece::kTimeLine}}},
            .traits = {.legs = 1},
            .settingsMoveTimes = true,
            .record = TimeRecord(kLines.end),
            .settings = {
                TimeAnchorGroup(kLines, kLines.first),
                Label(0, "Measure Distances From:"),
                Setting(Member(&TimeValues::codes)[Piece::kCodeA], kCodeA, InLabelCode(Piece::kCodeA).Derives(),
                        Radio({}, {{kFromRightEnd, "Anchor's Right End"}, {kFromLeftEnd, "Anchor's Left End"}})),
                TimeLineGroups({.ratioLimit = 100000, .alerts = false}, {0, 1, 2, 3, 4}),
            }};
}

bool FromLaterPoint(const Piece& anchor) { return anchor.GetLabelCode(Piece::kCodeA) == 0; }

struct Timing : Tool {
    Timing() : Tool(FibonacciTime(), DescribeTool()) {}
    bool CountsFromLaterPoint(const CLine& line) const override { return FromLaterPoint(line.Pieces()[0]); }
    void Derive(Sketch& sketch) const override {
        const Spot& origin = FromLaterPoint(sketch.Piece(0)) ? sketch.later : sketch.earlier;
        DeriveTimeLines(sketch, origin.bar, double(sketch.later.bar - sketch.earlier.bar));
    }
};

} // namespace

Tool& FibonacciTimeTool() {
    static Timing tool;
    return tool;
}
