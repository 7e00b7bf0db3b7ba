// From a field's text to the cell of a grid that shows it.
#pragma once
#include "ravolt/grid/CellPainter.h"
#include "ravolt/quotes/FieldText.h"

// Texts as long as those of options get, for the widths of columns.
constexpr char kUsualOptionSymbol[] = "O:$INDU 00M00000", kUsualOptionTitle[] = "$INDU MAR00 00000 Call";

inline CellColors Accented(const GridColors& window, const RowColors& line, CellColors plain, Accent accent) {
    if (accent == Accent::None) return plain;
    if (accent == Accent::Change) return window.Highlighted(plain, line.change);
    return window.Highlighted(plain, accent == Accent::High ? line.high : line.low);
}

inline GridCell FieldCell(FieldText shown, CellColors colors) {
    const CellAlign ofNumber = shown.fraction ? CellAlign::Fraction : CellAlign::Right;
    return {.text = std::move(shown.text), .colors = colors, .align = shown.left ? CellAlign::Left : ofNumber};
}
