#include "ravolt/grid/GridPages.h"

#include "platform/core/include/Text.h"

#include <algorithm>

GridPages::GridPages(const ColumnStrip& columns, int pageWidth, int lineCount, int linesPerPage)
    : m_groupEdges{0}, m_lineCount(lineCount), m_linesPerPage(std::max(linesPerPage, 1)) {
    const int end = std::max(columns.LastUsed(), 0) + 1;
    for (int column = 1; column < end; ++column)
        if (columns.Right(column) - columns.Left(m_groupEdges.back()) > pageWidth) m_groupEdges.push_back(column);
    m_groupEdges.push_back(end);
}

int GridPages::Bands() const { return std::max(1, (m_lineCount + m_linesPerPage - 1) / m_linesPerPage); }

GridTile GridPages::Tile(int page) const {
    const int firstLine = IndexOf(page) / Groups() * m_linesPerPage;
    const size_t group = size_t(IndexOf(page) % Groups());
    return {firstLine, std::min(firstLine + m_linesPerPage, m_lineCount), m_groupEdges[group], m_groupEdges[group + 1]};
}

std::string GridPages::Note(int page) const {
    const int index = IndexOf(page);
    return Format("Page %d of %d (row %d of %d, col %d of %d)", index + 1, Count(), index / Groups() + 1, Bands(), index % Groups() + 1,
                  Groups());
}
