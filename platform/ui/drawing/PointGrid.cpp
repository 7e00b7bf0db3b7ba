#include "platform/ui/include/PointGrid.h"

#include "platform/ui/drawing/DrawState.h"

void DrawPointGrid(CDC& dc, std::span<const int> columns, std::span<const int> rows, COLORREF color) {
    DrawState& state = *dc.State();
    if (!state.canvas) return;
    if (state.IsScaled()) { // there a point may be any number of dots
        const CBrush brush(color);
        for (const int x : columns)
            for (const int y : rows) dc.FillRect({x, y, x + 1, y + 1}, &brush);
        return;
    }
    std::vector<int> x(columns.begin(), columns.end()), y(rows.begin(), rows.end());
    for (int& column : x) column = state.ToDevice({column, 0}).x;
    for (int& row : y) row = state.ToDevice({0, row}).y;
    state.canvas->Points(x, y, color);
}
