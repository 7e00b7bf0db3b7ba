// Vertical lines from the earlier of two points on, with an arc from each to the next: at Fibonacci numbers of bars, or at multiples of the
// time between the points.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;

namespace {

constexpr PieceSpan kLines{2, 2 + kLevels}, kArcs{kLines.end, kLines.end + kLevels - 1};

struct Cycles : TimeValues {
    // The lines have the colours of the Fibonacci levels.
    Cycles(const std::vector<double>& distances, int labelBelow) {
        for (size_t i = 0; i < distances.size(); ++i) levels[i] = On(distances[i], kFibonacciLevels[i].pen.color);
        arcs.fill(On(0, kBlack));
        codes[Piece::kCodeD] = labelBelow;
        codes[Piece::kCodeE] = 2;
    }
    std::array<Level, kLevels - 1> arcs; // only stored: each arc looks like the line where it begins
};

class Cycling : public Tool {
public:
    enum Unit { kBars, kPercentOfAnchor };
    Cycling(Unit unit, const Cycles& factory, UINT dialog, UINT page, const char* title, const char* head, std::vector<int> labelKinds)
        : Tool(factory, {.dialog = {dialog, title},
                         .page = {page, title},
                         .shapes = {{{0, kLines.first}, {}}, {kLines, {.kind = Piece::kTimeLine}}, {kArcs, {.kind = Piece::kHalfEllipse}}},
                         .traits = {.legs = 1},
                         .settingsMoveTimes = true,
                         .record = TimeRecord(kArcs.end),
                         .settings = {StoredRows(
                                          Member(&Cycles::arcs), [](int i) { return kRows + kArcs.first + i; }, RowEnd::kStyle),
                                      TimeAnchorGroup(kLines, kLines.first),
                                      TimeLineGroups({.ratioHead = head, .ratioLimit = 100000, .alerts = false}, std::move(labelKinds))}}),
          m_unit(unit) {}

    void Derive(Sketch& sketch) const override {
        const auto bars =
            DeriveTimeLines(sketch, sketch.earlier.bar, m_unit == kBars ? 100 : double(sketch.later.bar - sketch.earlier.bar));
        for (size_t i = 0; i + 1 < bars.size(); ++i)
            sketch.Set(kArcs.first + int(i), {bars[i], sketch.a.price}, {bars[i + 1], sketch.b.price});
    }

    bool Give(const ToolValues& values, CLine& line, Giving what) const override {
        const std::vector<Piece> before = line.Pieces();
        const bool derive = Tool::Give(values, line, what);
        if (line.Pieces() == before) return derive;
        std::vector<Piece>& pieces = line.EditPieces();
        for (size_t arc = kArcs.first, from = kLines.first; arc < kArcs.end; ++arc, ++from) {
            Piece like = pieces[from];
            like.kind = Piece::kHalfEllipse;
            like.anchor1 = pieces[arc].anchor1;
            like.anchor2 = pieces[arc].anchor2;
            if (!pieces[from + 1].Has(Piece::kVisible)) like.Set(Piece::kVisible, false);
            pieces[arc] = like;
        }
        return derive;
    }

private:
    const Unit m_unit;
};

} // namespace

Tool& FibonacciCyclesTool() {
    static Cycling tool(Cycling::kBars, Cycles({0, 8, 13, 21, 34, 55, 89, 144, 233, 377, 610, 987, 1597}, 0), 1741, 1742,
                        "Fibonacci Time Cycles", "Bars:", {0, 2});
    return tool;
}

Tool& TimeCyclesTool() {
    static Cycling tool(
        Cycling::kPercentOfAnchor,
        Cycles({0, 100, 200, 300, 400, 500, 600, 700, 800, 900, 1000, 1100, 1200, 1300, 1400, 1500, 1600, 1700, 1800, 1900}, 1), 1744, 1743,
        "Time Cycles", "Bars (as %\nof Anchor\nInterval):", {0, 1, 2, 3, 4});
    return tool;
}
