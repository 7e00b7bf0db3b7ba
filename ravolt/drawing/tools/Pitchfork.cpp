// A median ray and two tines parallel to it, from three points. The three kinds differ in where those begin.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;
using namespace record;

namespace {

constexpr int kMedian = 2, kPieces = 5;

struct Fork : ToolValues {
    explicit Fork(bool firstLeg) { lines[0].pen.shown = firstLeg; }
    std::array<Level, kPieces> lines{Plain(kTeal, 2), Plain(kTeal, 2), Plain(kRed), Plain(kLime), Plain(kBlue)};
};

Tool::Description DescribeTool(UINT page, const char* title) {
    constexpr const char* kNames[] = {"Anchor #1", "Anchor #2", "Fork Line #1", "Fork Line #2", "Fork Line #3"};
    const Member lines(&Fork::lines);
    Settings settings{StoredRows(
                          lines,
                          [](int i) {
                              return StoredPlace{1, i};
                          },
                          RowEnd::kAlertAndStyle),
                      Group(""), Grid({"Display:", "Color:", "Thickness:", "Style:"})};
    for (int i = 0; i < kPieces; ++i)
        settings += {Line(kNames[i]), Display(PenOf(lines[i]) / &Pen::shown, i), PenFields(PenOf(lines[i]), i)};
    return {.dialog = {1661, title},
            .page = {page, title},
            .shapes = {{{0, kMedian}, {}}, {{kMedian, kPieces}, {.kind = Piece::kRay}}},
            .record = {Mode(), Block({Count(kPieces, RecordItem::kAtMost), Pieces({0, kPieces})})},
            .settings = std::move(settings)};
}

class Forking : public Tool {
public:
    enum Kind { kPlain, kSchiff, kInside };
    Forking(Kind kind, UINT page, const char* title) : Tool(Fork(kind != kPlain), DescribeTool(page, title)), m_kind(kind) {}

    void Derive(Sketch& sketch) const override {
        const Spot &a = sketch.a, &b = sketch.b, &c = sketch.c;
        const Spot first{(a.bar + b.bar) / 2, (a.price + b.price) / 2},
            second{(b.bar + c.bar) / 2, (b.price + c.price) / 2}; // legs' middles
        const BarIndex halfFirst = (b.bar - a.bar) / 2, halfSecond = (c.bar - b.bar) / 2;
        const auto fork = [&](const Spot& pivot, const Spot& target, BarIndex end1, const Spot& start2, BarIndex end2) {
            const double rise = target.price - pivot.price;
            sketch.Set(kMedian, pivot, target);
            sketch.Set(kMedian + 1, b, {end1, b.price + rise});
            sketch.Set(kMedian + 2, start2, {end2, start2.price + rise});
        };
        switch (m_kind) {
        case kPlain: return fork(a, second, second.bar + b.bar - a.bar, c, second.bar + c.bar - a.bar);
        case kSchiff: return fork(first, second, second.bar + halfFirst, c, second.bar + halfFirst + c.bar - b.bar);
        case kInside: return fork(first, c, c.bar + halfFirst, second, c.bar + halfFirst + halfSecond);
        }
    }

private:
    const Kind m_kind;
};

} // namespace

Tool& PitchforkTool() {
    static Forking tool(Forking::kPlain, 1662, "Andrews Pitchfork");
    return tool;
}
Tool& SchiffPitchforkTool() {
    static Forking tool(Forking::kSchiff, 1663, "Andrews Pitchfork (Modified Schiff)");
    return tool;
}
Tool& InsidePitchforkTool() {
    static Forking tool(Forking::kInside, 1664, "Andrews Pitchfork (Inside)");
    return tool;
}
