#include "ravolt/depth/DepthLayout.h"

#include <algorithm>

constexpr int kDividerWidth = 6;
constexpr int kRowGap = 2, kBandGap = 4, kIndicatorGap = 7; // beyond the size of the text

DepthLayout::DepthLayout(const DepthSettings& settings, const Metrics& metrics, CSize client)
    : m_traditional(settings.traditional), m_rowHeight(metrics.textHeight + kRowGap) {
    const int width = std::max(0, client.cx - metrics.scrollBarWidth), bandHeight = metrics.textHeight + kBandGap;
    m_pane = {0, 0, client.cx, settings.showQuote ? metrics.paneHeight : 0};
    m_meter = {0, m_pane.bottom, client.cx, m_pane.bottom + (settings.showMeter ? bandHeight : 0)};
    m_header = {0, m_meter.bottom, width, m_meter.bottom + bandHeight};
    m_rows = {0, m_header.bottom, width, std::max(m_header.bottom, client.cy)};
    m_scrollBar = {width, m_header.top, client.cx, m_rows.bottom};
    m_visibleRows = std::max(0, m_rows.Height() + m_rowHeight - 1 - (m_traditional ? 0 : kDividerWidth)) / m_rowHeight;

    const int half = std::max(0, width - kDividerWidth) / 2;
    m_edges.bid = EdgesOf(settings.columns.bid, 0, m_traditional ? half : width, metrics.characterWidth);
    m_edges.ask = EdgesOf(settings.columns.ask, width - half, half, metrics.characterWidth);
}

// ---- Columns

// The least room that a column's texts need, in characters. Columns share the width in these proportions.
static int NeedOf(DepthColumn column) {
    if (!column.visible) return 0;
    switch (column.field) {
    case DepthField::Indicator: return 0;
    case DepthField::Maker: return 6;
    case DepthField::Size: return 7;
    default: return 8;
    }
}

DepthLayout::Edges DepthLayout::EdgesOf(const DepthColumns& columns, int left, int width, int characterWidth) {
    const auto shows = [&](DepthField field) { return std::ranges::count(columns, DepthColumn{field, true}) > 0; };
    const int indicatorWidth = shows(DepthField::Indicator) ? std::min(characterWidth + kIndicatorGap, width) : 0;
    int shared = width - indicatorWidth, needs = 0;
    for (const DepthColumn& column : columns) needs += NeedOf(column);

    // In a narrow window the time gives way first, so that prices and sizes can still be read.
    const int timeNeed = NeedOf({DepthField::Time, shows(DepthField::Time)});
    constexpr int kWithDay = 11; // characters of a time that isn't of today
    const int fairWidth = timeNeed ? std::max(shared * timeNeed / needs, kWithDay * characterWidth) : 0;
    const int timeWidth = std::clamp(shared - (needs - timeNeed) * characterWidth, 0, fairWidth);
    shared -= timeWidth;
    needs -= timeNeed;

    Edges edges{left};
    for (size_t i = 0; i < columns.size(); ++i) {
        int own = 0;
        if (columns[i].field == DepthField::Indicator) {
            own = indicatorWidth;
        } else if (columns[i].field == DepthField::Time) {
            own = timeWidth;
        } else if (const int need = NeedOf(columns[i])) {
            own = shared * need / needs;
            shared -= own;
            needs -= need;
        }
        edges[i + 1] = edges[i] + own;
    }
    return edges;
}

std::optional<DepthLayout::Place> DepthLayout::ColumnAt(int x) const {
    const BookSide side = ColumnSide(x < m_edges.bid.back() ? BookSide::Bid : BookSide::Ask);
    const Edges& edges = m_edges[side];
    if (x < edges.front() || x >= edges.back()) return {};
    return Place{side, int(std::ranges::upper_bound(edges, x) - edges.begin()) - 1};
}

bool DepthLayout::ReachesColumn(Place dragged, int target, int x) const {
    const auto [side, from] = dragged;
    const int width = Right(side, from) - Left(side, from);
    return from < target ? x >= Right(side, target) - width : from > target && x <= Left(side, target) + width;
}

// ---- Rows

DepthLayout::Range DepthLayout::ScrollRange(PerSide<int> counts) const {
    if (m_traditional || (!counts.bid && !counts.ask)) return {0, std::max({counts.bid, counts.ask, 1})};
    const int half = (m_visibleRows + 1) / 2, first = half - counts.ask - 1;
    return {first, std::max(first + 1, counts.bid + half - 1)};
}

void DepthLayout::ScrollTo(int position, PerSide<int> counts) {
    const Range range = ScrollRange(counts);
    m_scroll = std::clamp(position, range.first, range.end - 1);
}

// The top of the divider in a single list, also when it is scrolled out of the window.
int DepthLayout::ListMiddle() const { return m_rows.top + ((m_rows.Height() - kDividerWidth) / 2 / m_rowHeight - m_scroll) * m_rowHeight; }

CRect DepthLayout::Divider() const {
    if (m_traditional) return {m_edges.bid.back(), m_header.top, m_edges.ask.front(), m_rows.bottom};
    const int top = std::max(m_rows.top, std::min(ListMiddle(), m_rows.bottom - kDividerWidth));
    return {0, top, m_rows.right, top + kDividerWidth};
}

CRect DepthLayout::SideArea(BookSide side) const {
    if (m_traditional) return {m_edges[side].front(), m_rows.top, m_edges[side].back(), m_rows.bottom};
    const CRect divider = Divider();
    return RunsUpward(side) ? CRect(0, m_rows.top, m_rows.right, divider.top) : CRect(0, divider.bottom, m_rows.right, m_rows.bottom);
}

// Where the side's best row begins, seen from the direction in which its rows run.
int DepthLayout::Origin(BookSide side) const {
    if (m_traditional) return m_rows.top - m_scroll * m_rowHeight;
    return ListMiddle() + (RunsUpward(side) ? 0 : kDividerWidth);
}

DepthLayout::Range DepthLayout::VisiblePositions(BookSide side) const {
    const CRect area = SideArea(side);
    if (area.IsRectEmpty()) return {};
    const int near = RunsUpward(side) ? Origin(side) - area.bottom : area.top - Origin(side);
    return {near / m_rowHeight, (near + area.Height() + m_rowHeight - 1) / m_rowHeight};
}

CRect DepthLayout::RowsRect(BookSide side, Range positions) const {
    const int top = Origin(side) + (RunsUpward(side) ? -positions.end : positions.first) * m_rowHeight;
    const Edges& edges = m_edges[ColumnSide(side)];
    return {edges.front(), top, edges.back(), top + (positions.end - positions.first) * m_rowHeight};
}

std::optional<DepthLayout::Place> DepthLayout::RowAt(CPoint point) const {
    for (const BookSide side : kBookSides)
        if (SideArea(side).PtInRect(point))
            return Place{side, (RunsUpward(side) ? Origin(side) - 1 - point.y : point.y - Origin(side)) / m_rowHeight};
    return {};
}
