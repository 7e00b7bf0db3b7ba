// The twin of painting a grid: the same cells, with nothing but a loop around them.
#pragma once
#include "platform/ui/include/DC.h"
#include "ravolt/grid/GridView.h"

#include <benchmark/benchmark.h>

inline void PaintCellsOnly(benchmark::State& state, GridView& view) {
    std::vector<std::pair<CRect, GridCell>> cells;
    for (int line = 0; line <= view.VisibleLines(); ++line)
        for (int column = 0; column <= view.Columns().LastUsed(); ++column)
            cells.emplace_back(view.CellRect(line, column), view.Cell(line, column));
    CFont font(view.GridFont());
    for (auto _ : state) {
        CClientDC dc(&view);
        dc.SelectObject(&font);
        dc.SetTextAlign(TA_RIGHT);
        for (const auto& [rect, cell] : cells) {
            dc.SetBkColor(cell.colors.back);
            dc.ExtTextOut(rect.right, rect.top, ETO_OPAQUE, &rect, cell.text);
        }
    }
}
