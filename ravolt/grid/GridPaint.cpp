// How the grid comes onto the screen and the paper.
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/PrintPage.h"
#include "ravolt/base/messages.h"
#include "ravolt/grid/GridView.h"

#include <algorithm>

constexpr int kSortMarkRoom = 9;

// A small triangle that ends at `right`.
static void DrawSortMark(CDC& dc, int right, int middle, SortMark mark, COLORREF color) {
    constexpr int kRows = 4;
    for (int row = 0; row < kRows; ++row) {
        const int y = middle - kRows / 2 + (mark == SortMark::Ascending ? row : kRows - 1 - row);
        dc.FillSolidRect({right - kRows - row, y, right - kRows + row + 1, y + 1}, color);
    }
}

int GridView::ColumnWidthFor(std::string_view title, std::string_view text) const {
    CDC dc;
    dc.CreateCompatibleDC();
    const CellPainter painter(dc, m_font);
    return std::max(painter.Width(title) + kSortMarkRoom, painter.Width(text)) + 2 * CellPainter::kPadding + 1;
}

GridTile GridView::VisibleTile() const {
    const CRect client = GetClientRect();
    const int lines = std::max(0, (client.bottom - LinesTop() + LineHeight() - 1) / LineHeight());
    return {m_topLine, m_topLine + lines, m_columns.First(), std::max(m_columns.First(), m_columns.ColumnAt(client.right - 1)) + 1};
}

// A cell without its grid lines, which lie along its right and bottom edge.
CRect GridView::InnerRect(const GridTile& tile, int line, int column, bool spansLine) const {
    const int origin = m_columns.Left(tile.firstColumn), top = LinesTop() + (line - tile.firstLine) * LineHeight();
    const int right = spansLine ? m_columns.Left(tile.endColumn) : m_columns.Right(column);
    return {m_columns.Left(column) - origin, top, right - origin - m_gridLines, top + LineHeight() - m_gridLines};
}

void GridView::DrawHeader(CellPainter& painter, const GridTile& tile, const GridChrome& chrome) {
    CDC& dc = painter.DC();
    const int origin = m_columns.Left(tile.firstColumn), bottom = LinesTop(), top = bottom - TitleHeight(), width = GetClientRect().right;
    dc.FillSolidRect({0, m_gridTop, width, bottom}, chrome.headerBack);
    const auto drawTitle = [&](int first, int end, int y, const std::string& title, SortMark mark) {
        CRect rect{m_columns.Left(first) - origin, y, m_columns.Left(end) - origin - 1, y + TitleHeight() - 1};
        dc.FillSolidRect({rect.right, rect.top, rect.right + 1, rect.bottom}, chrome.headerLine);
        if (mark != SortMark::None) {
            DrawSortMark(dc, rect.right - 2, rect.CenterPoint().y, mark, chrome.accent);
            rect.right -= kSortMarkRoom;
        }
        painter.Draw(rect, {title, {chrome.headerText, chrome.headerBack}, CellAlign::Center});
    };
    for (int column = tile.firstColumn, groupFirst = column; column < tile.endColumn; ++column) {
        drawTitle(column, column + 1, top, ColumnTitle(column), ColumnSortMark(column));
        const int side = m_columns[column].side;
        if (!m_groupLine || (column + 1 < tile.endColumn && m_columns[column + 1].side == side)) continue;
        drawTitle(groupFirst, column + 1, m_gridTop, GroupTitle(side), SortMark::None);
        groupFirst = column + 1;
    }
    if (m_groupLine) dc.FillSolidRect({0, top - 1, width, top}, chrome.headerLine);
    dc.FillSolidRect({0, bottom - 1, width, bottom}, chrome.headerLine);
}

void GridView::DrawGridLines(CDC& dc, const GridTile& tile, int firstLine, int endLine) {
    if (!m_gridLines) return;
    const int origin = m_columns.Left(tile.firstColumn), right = m_columns.Left(tile.endColumn) - origin;
    const auto topOf = [&](int line) { return LinesTop() + (line - tile.firstLine) * LineHeight(); };
    for (int line = firstLine + 1; line <= endLine; ++line) dc.FillSolidRect({0, topOf(line) - 1, right, topOf(line)}, Colors().grid);
    for (int column = tile.firstColumn; column < tile.endColumn; ++column) {
        const int x = m_columns.Right(column) - origin;
        dc.FillSolidRect({x - 1, topOf(firstLine), x, topOf(endLine)}, Colors().grid);
    }
}

void GridView::DrawLine(CellPainter& painter, const GridTile& tile, int line, ShownCell* shown) {
    for (int column = tile.firstColumn; column < tile.endColumn; ++column) {
        GridCell cell = Cell(line, column);
        const bool spans = cell.spansLine;
        painter.Draw(InnerRect(tile, line, column, spans), cell);
        if (shown) *shown++ = {std::move(cell)};
        if (spans) return;
    }
}

void GridView::DrawTile(CDC& dc, const GridTile& tile, const GridChrome& chrome, ShownCell* shown) {
    CellPainter painter(dc, m_font);
    const CRect client = GetClientRect();
    dc.FillSolidRect({m_columns.Left(tile.endColumn) - m_columns.Left(tile.firstColumn), LinesTop(), client.right, client.bottom},
                     Colors().empty);
    DrawHeader(painter, tile, chrome);
    DrawGridLines(dc, tile, tile.firstLine, tile.endLine);
    BeginCells();
    for (int line = tile.firstLine; line < tile.endLine; ++line)
        DrawLine(painter, tile, line, shown ? shown + (line - tile.firstLine) * m_shownColumns : nullptr);
    EndCells();
}

bool GridView::IsCursorShown() const { return m_cursorLine >= 0 && !m_paperColors && Frame().IsTopView(this); }

void GridView::DrawFrames(CDC& dc) {
    const CBrush accent(GetSysColor(COLOR_HIGHLIGHT)), grey(GetSysColor(COLOR_GRAYTEXT));
    const auto frame = [&](int line, int first, int last, const CBrush& brush) {
        if (!IsLineVisible(line) || last < m_columns.First()) return;
        CRect rect;
        rect.UnionRect(CellRect(line, std::max(first, m_columns.First())), CellRect(line, last));
        dc.FrameRect(rect, &brush);
    };
    if (const auto [first, last] = CursorColumns(); IsCursorShown()) {
        const bool isMeant = IsFramedMeant();
        frame(m_cursorLine, first, std::max(last, 0), isMeant ? accent : grey);
        if (const int entry = isMeant ? EntryColumn() : -1; entry >= m_columns.First() && IsLineVisible(m_cursorLine)) {
            CRect cell = CellRect(m_cursorLine, entry);
            cell.DeflateRect(1, 1);
            dc.FrameRect(cell, &accent);
        }
    }
    frame(m_dropLine, 0, m_columns.First() + m_shownColumns - 1, accent);
}

// ---- The whole window

void GridView::Repaint() {
    m_shownLines = 0;
    if (m_hWnd) SafeInvalidate(FALSE);
}

// What is remembered of a cell must be what the screen shows of all of it, so the grid is never painted in part.
void GridView::OnPaint() {
    if (CRect update; GetUpdateRect(update) && update.bottom > m_gridTop) InvalidateRect(GridArea(), FALSE);
    CQView::OnPaint();
}

void GridView::OnDraw(CDC& dc) {
    if (!dc.RectVisible(GridArea())) return;
    const GridTile tile = VisibleTile();
    m_shownLines = tile.endLine - tile.firstLine;
    m_shownColumns = tile.endColumn - tile.firstColumn;
    m_shown.resize(size_t(m_shownLines * m_shownColumns));
    m_lineStates.assign(size_t(m_shownLines), LineState::Fresh);
    DrawTile(dc, tile, GridChrome::OfDesktop(), m_shown.data());
    DrawFrames(dc);
}

// ---- Single cells. They are drawn at once, since the layer would unite their scattered rectangles into one large.

bool GridView::MarkLine(int line, LineState state) {
    if (!IsLineVisible(line)) return false;
    LineState& marked = m_lineStates[size_t(line - m_topLine)];
    marked = std::max(marked, state);
    if (!std::exchange(m_refreshPosted, true)) PostMessage(WM_DRAW_REFRESHED);
    return true;
}

void GridView::RefreshCell(int line, int column) {
    const int shownColumn = column - m_columns.First();
    if (shownColumn >= 0 && shownColumn < m_shownColumns && MarkLine(line, LineState::Stale))
        m_shown[size_t((line - m_topLine) * m_shownColumns + shownColumn)].stale = true;
}

void GridView::RefreshLine(int line) {
    if (!MarkLine(line, LineState::Stale)) return;
    for (int i = 0; i < m_shownColumns; ++i) m_shown[size_t((line - m_topLine) * m_shownColumns + i)].stale = true;
}

void GridView::RefreshLines() {
    for (int i = 0; i < m_shownLines; ++i) RefreshLine(m_topLine + i);
}

void GridView::DrawStaleCells(CellPainter& painter, const GridTile& tile, int line, ShownCell* shown) {
    for (int column = tile.firstColumn; column < tile.endColumn; ++column) {
        ShownCell& old = shown[column - tile.firstColumn];
        if (std::exchange(old.stale, false)) {
            GridCell cell = Cell(line, column);
            if (cell.spansLine != old.cell.spansLine) {
                DrawGridLines(painter.DC(), tile, line, line + 1);
                return DrawLine(painter, tile, line, shown);
            }
            if (cell != old.cell) painter.Draw(InnerRect(tile, line, column, cell.spansLine), cell);
            old.cell = std::move(cell);
        }
        if (old.cell.spansLine) return;
    }
}

void GridView::DrawRefreshed() {
    const auto states = std::span(m_lineStates).first(size_t(m_shownLines));
    if (std::ranges::all_of(states, [](LineState state) { return state == LineState::Fresh; })) return;
    const GridTile tile{m_topLine, m_topLine + m_shownLines, m_columns.First(), m_columns.First() + m_shownColumns};
    CClientDC dc(this);
    CellPainter painter(dc, m_font);
    bool touchesFrame = false;
    BeginCells();
    for (int line = tile.firstLine; line < tile.endLine; ++line) {
        const LineState state = std::exchange(states[size_t(line - m_topLine)], LineState::Fresh);
        if (state == LineState::Fresh) continue;
        ShownCell* shown = &m_shown[size_t((line - m_topLine) * m_shownColumns)];
        if (state == LineState::Damaged) {
            DrawGridLines(dc, tile, line, line + 1);
            DrawLine(painter, tile, line, shown);
        } else
            DrawStaleCells(painter, tile, line, shown);
        touchesFrame |= line == m_cursorLine || line == m_dropLine;
    }
    EndCells();
    if (touchesFrame) DrawFrames(dc);
}

// ---- Paper. A page holds as much as the window does.

bool GridView::PrintsWhite() const { return Prefs().m_bPrintWhiteQSOM != 0; }

GridPages GridView::Pages() const { return {m_columns, GetClientRect().right, LineCount(), VisibleLines(), NamingColumn()}; }

// Paper can't be widened afterwards, so no number is cut there.
std::vector<int> GridView::PaperWidths() {
    CDC dc;
    dc.CreateCompatibleDC();
    const CellPainter painter(dc, m_font);
    std::vector<int> widths;
    for (int column = 0; column <= m_columns.LastUsed(); ++column) widths.push_back(m_columns[column].width);
    BeginCells();
    for (int line = 0; line < LineCount(); ++line)
        for (size_t column = 0; column < widths.size(); ++column) {
            const GridCell cell = Cell(line, int(column));
            if (cell.spansLine) break;
            if (cell.align == CellAlign::Left || cell.align == CellAlign::Center) continue;
            widths[column] = std::max(widths[column], painter.Width(cell.text) + 2 * CellPainter::kPadding + 1);
        }
    EndCells();
    return widths;
}

class GridView::OnPaper {
public:
    explicit OnPaper(GridView& view) : m_strip(view.m_columns), m_screen(view.m_columns.All()) {
        for (size_t column = 0; column < view.m_paperWidths.size(); ++column) m_strip.Resize(int(column), view.m_paperWidths[column]);
    }
    ~OnPaper() {
        for (size_t column = 0; column < m_screen.size(); ++column) m_strip.Resize(int(column), m_screen[column].width);
    }
    OnPaper(const OnPaper&) = delete;
    OnPaper& operator=(const OnPaper&) = delete;

private:
    ColumnStrip& m_strip;
    const std::vector<GridColumn> m_screen;
};

BOOL GridView::OnPreparePrinting(CPrintInfo& info) {
    m_paperWidths = PaperWidths();
    {
        const OnPaper columns(*this);
        info.SetMaxPage(UINT(Pages().Count()));
    }
    return DoPreparePrinting(info);
}

void GridView::OnPrint(CDC& dc, CPrintInfo& info) {
    const OnPaper columns(*this);
    const GridPages pages = Pages();
    const int page = int(info.m_nCurPage);
    const CRect area = GridArea();
    const auto draw = [&](CDC& paper) {
        paper.SetWindowOrg(0, area.top);
        paper.IntersectClipRect(area);
        const GridTile tile = pages.Tile(page);
        if (const int naming = pages.NamingColumn(page); naming >= 0) {
            DrawTile(paper, {tile.firstLine, tile.endLine, naming, naming + 1}, GridChrome::OfPaper(), nullptr);
            paper.SetWindowOrg(m_columns.Left(naming) - m_columns.Right(naming), area.top);
        }
        DrawTile(paper, tile, GridChrome::OfPaper(), nullptr);
        paper.SelectClipRgn(nullptr);
        paper.SetWindowOrg(0, 0);
    };
    m_paperColors = m_colors.ForPaper(PrintsWhite());
    PrintPage(dc, GetDocument() ? GetDocument()->GetTitle() : "", area.Size(), draw, pages.Note(page));
    m_paperColors.reset();
}
