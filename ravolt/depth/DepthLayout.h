// Where the bands, columns and rows of a depth window lie, with the sides next to each other or as one list. Pure geometry, for painting
// and hit tests alike. A row's position counts from the best price of its side.
#pragma once
#include "ravolt/depth/DepthSettings.h"

#include <optional>

class DepthLayout {
public:
    struct Metrics {
        int textHeight = 8, characterWidth = 3, paneHeight = 0, scrollBarWidth = 0;
    };
    struct Place {
        BookSide side;
        int index; // a position, or a column
        bool operator==(const Place&) const = default;
    };
    struct Range {
        int first = 0, end = 0;
    };

    DepthLayout() = default;
    DepthLayout(const DepthSettings& settings, const Metrics& metrics, CSize client);

    const CRect& Pane() const { return m_pane; } // empty when hidden, like the meter
    const CRect& Meter() const { return m_meter; }
    const CRect& Header() const { return m_header; }
    const CRect& Rows() const { return m_rows; }
    const CRect& ScrollBar() const { return m_scrollBar; }
    CRect Divider() const; // between the sides

    BookSide ColumnSide(BookSide side) const { return m_traditional ? side : BookSide::Bid; } // whose columns its rows have
    int Left(BookSide side, int column) const { return m_edges[ColumnSide(side)][size_t(column)]; }
    int Right(BookSide side, int column) const { return Left(side, column + 1); }
    std::optional<Place> ColumnAt(int x) const;
    bool ReachesColumn(Place dragged, int target, int x) const; // so far that the pointer is still on it after the swap

    int VisibleRows() const { return m_visibleRows; }
    Range ScrollRange(PerSide<int> counts) const;
    void ScrollTo(int position, PerSide<int> counts);
    int Scroll() const { return m_scroll; }

    CRect SideArea(BookSide side) const;
    Range VisiblePositions(BookSide side) const;
    CRect RowsRect(BookSide side, Range positions) const; // may reach beyond the side's area
    std::optional<Place> RowAt(CPoint point) const;       // whether or not the book has that many rows

private:
    using Edges = std::array<int, std::tuple_size_v<DepthColumns> + 1>;
    static Edges EdgesOf(const DepthColumns& columns, int left, int width, int characterWidth);
    bool RunsUpward(BookSide side) const { return !m_traditional && side == BookSide::Ask; }
    int ListMiddle() const;
    int Origin(BookSide side) const;

    bool m_traditional = true;
    CRect m_pane, m_meter, m_header, m_rows, m_scrollBar;
    PerSide<Edges> m_edges;
    int m_rowHeight = 8, m_visibleRows = 0, m_scroll = 0;
};
