// A straight line between two points, beyond the second, or beyond both. Its dialog turns each into the others.
#include "ravolt/drawing/SettingGroups.h"
#include "ravolt/drawing/Tools.h"

using namespace tools;

namespace {

struct Trend : ToolValues {
    int32_t kind;
    Pen pen;
};
enum TrendControl : UINT { kLineType = 1182, kLineColor = 1033, kLineWidth = 1036, kLineWidthSpin = 1041, kLineStyle = 2381 };

Tool MakeTool(Piece::Kind kind, Tool::Window page, COLORREF color, COLORREF colorMissing) {
    const Member pen(&Trend::pen);
    return {Trend{{}, kind, {.color = color}},
            {.dialog = {269, "Trend Line"},
             .page = std::move(page),
             .shapes = {{0, {.flags = Piece::kVisible}}},
             .traits = {.length = LineTraits::kAnchors, .straight = true},
             .record = record::Plain(1),
             .settings = {
                 Group(""),
                 Setting(&Trend::kind, {}, InPieces(0, &Piece::kind), Choice(kLineType, "Line Type:", {}, {"Segment", "Ray", "Extended"}))
                     .DialogOnly(),
                 Setting(pen / &Pen::color, 2, InPieces(0, &Piece::color), Colour(kLineColor, "Color:")).Missing(colorMissing),
                 Setting(pen / &Pen::width, 1, InPieces(0, &Piece::width), Thickness(kLineWidth, kLineWidthSpin)).Missing(1),
                 Setting(pen / &Pen::style, 3, InPieces(0, &Piece::penStyle), Style(kLineStyle, kLineWidth)).Missing(PS_SOLID),
             }}};
}

} // namespace

Tool& TrendTool() {
    static Tool tool = MakeTool(Piece::kSegment, {108, "Line"}, RGB(0, 128, 128), kBlack);
    return tool;
}
Tool& RayTool() {
    static Tool tool = MakeTool(Piece::kRay, {109, "Ray"}, kRed, kRed);
    return tool;
}
Tool& ExtendedTool() {
    static Tool tool = MakeTool(Piece::kExtended, {112, "Extended Line"}, kBlue, kBlue);
    return tool;
}
