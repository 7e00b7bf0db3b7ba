#include "ravolt/panes/ScalePane.h"

#include "platform/ui/include/PointGrid.h"
#include "ravolt/panes/ChartHost.h"

#include <algorithm>
#include <utility>

CScalePane::CScalePane(ChartHost& view) : CPane(view), m_view(view) {}

void CScalePane::SetDirty(ChartChange::Level level) {
    m_due.Merge({level});
    Invalidate();
}

void CScalePane::KeepRange() {
    m_due = {};
    SetDirty(ChartChange::kLabels);
}

void CScalePane::Prepare(CDC& dc) {
    if (!IsDirty()) return;
    if (std::exchange(m_due, {}).level == ChartChange::kScale) ReScale();
    m_labels.clear();
    for (std::vector<int>* list : {&m_separators, &m_majorGrid, &m_minorGrid, &m_fineGrid}) list->clear();
    BuildLabels(dc);
    if (!(m_rectData == m_rect)) Invalidate(); // marked during this paint, which does not cover all of it
}

void CScalePane::DrawContents(CDC& dc) {
    Prepare(dc);
    if (!m_rectData.IsRectEmpty()) DrawLabels(dc);
}

// Columns come from the right, rows from the top.
static std::vector<int> Columns(const std::vector<int>& columns, const CRect& area) {
    const auto begin = std::find_if(columns.begin(), columns.end(), [&](int x) { return x < area.right; });
    return {begin, std::find_if(begin, columns.end(), [&](int x) { return x < area.left; })};
}
static std::vector<int> Rows(const std::vector<int>& rows, const CRect& area) {
    const auto begin = std::find_if(rows.begin(), rows.end(), [&](int y) { return y >= area.top; });
    return {begin, std::find_if(begin, rows.end(), [&](int y) { return y >= area.bottom; })};
}

void DrawChartGrid(CDC& dc, const CRect& pane, const CRect& paint, const CScalePane& vertical, const CScalePane& horizontal, int ticks,
                   COLORREF color) {
    const CBrush brush(color);
    const auto line = [&](int left, int top, int right, int bottom) { dc.FillRect({left, top, right, bottom}, &brush); };
    const auto points = [&](const std::vector<int>& columns, const std::vector<int>& rows) {
        DrawPointGrid(dc, Columns(columns, paint), Rows(rows, paint), color);
    };
    points(horizontal.m_fineGrid, vertical.m_majorGrid);
    points(horizontal.m_majorGrid, vertical.m_fineGrid);
    points(horizontal.m_minorGrid, vertical.m_minorGrid);

    for (const int x : horizontal.m_separators)
        if (x >= pane.left && x < pane.right) line(x, pane.top, x + 1, pane.bottom);

    const auto rowTicks = [&](const std::vector<int>& rows, int length) {
        for (const int y : Rows(rows, paint)) {
            line(pane.right - length, y, pane.right, y + 1);
            line(pane.left, y, pane.left + length, y + 1);
        }
    };
    rowTicks(vertical.m_majorGrid, 3);
    rowTicks(vertical.m_minorGrid, 1);
    const auto columnTicks = [&](const std::vector<int>& columns, int length) {
        for (const int x : Columns(columns, paint)) {
            if (ticks & 2) line(x, pane.bottom - length, x + 1, pane.bottom);
            if (ticks & 1) line(x, pane.top, x + 1, pane.top + length);
        }
    };
    columnTicks(horizontal.m_majorGrid, 3);
    columnTicks(horizontal.m_minorGrid, 1);
}
