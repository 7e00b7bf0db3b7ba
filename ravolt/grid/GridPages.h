// A table cut into printed pages: bands of whole lines and groups of whole columns. Pages run across a band before they go down.
#pragma once
#include "ravolt/grid/ColumnStrip.h"

#include <string>

struct GridTile { // the ends lie outside
    int firstLine = 0, endLine = 0, firstColumn = 0, endColumn = 0;
    bool operator==(const GridTile&) const = default;
};

class GridPages {
public:
    // A page takes at least one line and one column, however small it is.
    // The one that names the lines comes again before later columns, as far as there is room; -1: none does.
    GridPages(const ColumnStrip& columns, int pageWidth, int lineCount, int linesPerPage, int naming = -1);

    int Count() const { return Bands() * Groups(); }
    GridTile Tile(int page) const;    // from 1; one that doesn't exist counts as the first
    int NamingColumn(int page) const; // that stands before its tile; -1: none
    std::string Note(int page) const;

private:
    int Bands() const;
    int Groups() const { return int(m_groupEdges.size()) - 1; }
    int IndexOf(int page) const { return page >= 1 && page <= Count() ? page - 1 : 0; }

    std::vector<int> m_groupEdges; // the first column of each group, and the end of the last
    std::vector<int> m_naming;     // before each group
    int m_lineCount, m_linesPerPage;
};
