#include "ravolt/grid/GridPages.h"

#include "platform/core/include/Text.h"

#include <algorithm>

GridPages::GridPages(const ColumnStrip& columns, int pageWidth, int lineCount, int linesPerPage, int naming)
    : m_groupEdges{0}, m_lineCount(lineCount), m_linesPerPage(std::max(linesPerPage, 1)) {
    const int end = std::max(columns.LastUsed(), 0) + 1, namingWidth = naming >= 0 ? columns.Right(naming) - columns.Left(naming) : 0;
    const auto fits = [&](int group, int last) {
        return columns.Right(last) - columns.Left(group) + (naming < group ? namingWidth : 0) <= pageWidth;
    };
    for (int column = 1; column < end; ++column)
        if (!fits(m_groupEdges.back(), column)) m_groupEdges.push_back(column);
    m_groupEdges.push_back(end);
    for (int group = 0; group < Groups(); ++group) {
        const int first = m_groupEdges[size_t(group)], last = m_groupEdges[size_t(group) + 1] - 1;
        m_naming.push_back(naming < first && fits(first, last) ? naming : -1);
    }
}

int GridPages::Bands() const { return std::max(1, (m_lineCount + m_linesPerPage - 1) / m_linesPerPage); }

GridTile GridPages::Tile(int page) const {
    const int firstLine = IndexOf(page) / Groups() * m_linesPerPage;
    const size_t group = size_t(IndexOf(page) % Groups());
    return {firstLine, std::min(firstLine + m_linesPerPage, m_lineCount), m_groupEdges[group], m_groupEdges[group + 1]};
}

int GridPages::NamingColumn(int page) const { return m_naming[size_t(IndexOf(page) % Groups())]; }

std::string GridPages::Note(int page) const {
    const int index = IndexOf(page);
    return Format("Page %d of %d (row %d of %d, col %d of %d)", index + 1, Count(), index / Groups() + 1, Bands(), index % Groups() + 1,
                  Groups());
}
