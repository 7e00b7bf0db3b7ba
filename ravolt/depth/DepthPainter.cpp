#include "ravolt/depth/DepthPainter.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr int kColumns = std::tuple_size_v<DepthColumns>;

const char* SignOf(int tick) { return tick > 0 ? "+" : tick < 0 ? "-" : ""; }

int Outward(BookSide side) { return side == BookSide::Bid ? -1 : 1; } // from the meter's centre

} // namespace

DepthTitle TitleOf(DepthField field, BookSide side, bool traditional) {
    switch (field) {
    case DepthField::Time: return {"Time"};
    case DepthField::Size: return {"Size"};
    case DepthField::Maker: return {"MMID", "The market maker or the exchange."};
    case DepthField::Indicator: return {"I", "The condition of the quote; L means stale."};
    case DepthField::Price: break;
    }
    if (!traditional) return {"Price"};
    return {side == BookSide::Bid ? "Bid" : "Ask"};
}

DepthPainter::DepthPainter(CDC& dc, CFont& font, const DepthSettings& settings, const DepthLayout& layout, const DepthEmphasis& emphasis)
    : m_dc(dc), m_cells(dc, font), m_settings(settings), m_layout(layout), m_emphasis(emphasis),
      m_colors(dc.IsPrinting() ? settings.colors.ForPaper() : settings.colors),
      m_chrome(dc.IsPrinting() ? GridChrome::OfPaper() : GridChrome::OfDesktop()), m_ready(Frame().IsReady()),
      m_signWidth(std::max(m_cells.Width("+"), m_cells.Width("-"))) {}

void DepthPainter::DrawHeader() {
    const CRect& header = m_layout.Header();
    m_dc.FillSolidRect(header, m_chrome.headerLine);
    for (const BookSide side : kBookSides) {
        if (m_layout.ColumnSide(side) != side) continue;
        for (int i = 0; i < kColumns; ++i) {
            const CRect cell{m_layout.Left(side, i), header.top, m_layout.Right(side, i) - 1, header.bottom - 1};
            const char* title = TitleOf(m_settings.columns[side][size_t(i)].field, side, m_settings.traditional).text;
            if (!cell.IsRectEmpty()) m_cells.Draw(cell, {title, {m_chrome.headerText, m_chrome.headerBack}, CellAlign::Center});
        }
    }
    m_dc.FillSolidRect(m_layout.Divider(), m_chrome.headerLine);
    if (m_dc.IsPrinting()) m_dc.FillSolidRect(m_layout.ScrollBar(), m_chrome.headerBack);
}

// ---- The meter

void DepthPainter::DrawMeter(const PerSide<DepthSide::LevelSizes>& sizes) {
    if (m_layout.Meter().IsRectEmpty()) return;
    CRect band = m_layout.Meter();
    m_dc.FillSolidRect(band, m_chrome.headerLine);
    band.DeflateRect(0, 1);
    m_dc.FillSolidRect(band, m_colors.empty);
    PerSide<int64_t> sums;
    for (const BookSide side : kBookSides) sums[side] = std::reduce(sizes[side].begin(), sizes[side].end());
    const int64_t larger = std::max(sums.bid, sums.ask);
    if (!larger) return;

    // Where empty space looks like the rows' ground, the bar of the farther prices would not be seen.
    const COLORREF farther = m_colors.back == m_colors.empty ? Tinted({m_colors.text, m_colors.back}, Tint::Marked) : m_colors.back;
    const int center = m_layout.Rows().Width() / 2;
    for (const BookSide side : kBookSides) {
        int64_t sum = 0;
        for (int level = 0, from = center; level < std::ssize(sizes[side]); ++level) {
            sum += sizes[side][size_t(level)];
            const int to = center + Outward(side) * int(sum * center / larger);
            m_dc.FillSolidRect({std::min(from, to), band.top, std::max(from, to), band.bottom}, ColorOr(m_colors.OfLevel(level), farther));
            from = to;
        }
    }
    DrawMeterScale(band, center, sums);
}

void DepthPainter::DrawMeterScale(const CRect& band, int center, PerSide<int64_t> sums) {
    constexpr int64_t kShares = 1000, kMostOfPlainScale = 100'000, kLongEvery = 10;
    const int64_t larger = std::max(sums.bid, sums.ask), step = larger > kMostOfPlainScale ? larger / kLongEvery : kShares;
    const int middle = band.CenterPoint().y, shortTop = band.bottom - band.Height() / 4;
    const COLORREF color = NotReady({m_colors.text, m_colors.back}).text;
    for (const BookSide side : kBookSides) {
        for (int64_t tick = 0; tick == 0 || tick * step < sums[side]; ++tick) {
            const int x = center + Outward(side) * int(tick * step * center / larger);
            m_dc.FillSolidRect({x, tick % kLongEvery ? shortTop : middle, x + 1, band.bottom}, color);
        }
    }
    for (int y = middle, reach = 0; y >= band.top; --y, ++reach) m_dc.FillSolidRect({center - reach, y, center + reach + 1, y + 1}, color);
}

// ---- Rows

bool DepthPainter::IsEmphasized(BookSide side, const LevelIIFooer& row) const {
    return m_emphasis.sides[side] && !m_emphasis.maker.empty() && CompareNoCase(row.maker, m_emphasis.maker) == 0;
}

GridCell DepthPainter::Cell(BookSide side, const LevelIIFooer& row, DepthField field) const {
    GridCell cell{.colors = {m_colors.text, row.changed ? m_colors.change : m_colors.back}, .align = CellAlign::Left};
    bool shaded = row.staleness != Staleness::None;
    switch (field) {
    case DepthField::Time: cell.text = row.timeText; break;
    case DepthField::Size:
        cell.text = row.sizeText;
        cell.align = CellAlign::Right;
        break;
    case DepthField::Maker:
        cell.text = row.maker;
        if (const CMMTracker* tracker = m_settings.FindTracker(row.maker)) cell.colors = {tracker->text, tracker->back};
        break;
    case DepthField::Indicator:
        if (row.numbers.indicator)
            cell.text = row.numbers.indicator;
        else if (shaded && Prefs().m_bSortStaledMMs)
            cell.text = 'L';
        cell.align = CellAlign::Center;
        break;
    case DepthField::Price:
        cell.text = row.priceText;
        if (m_settings.forceDecimals || !IsFractionalPriceType(row.numbers.priceType))
            cell.align = CellAlign::Right;
        else
            cell.text += SignOf(row.numbers.priceTick);
        if (row.level < DepthColors::kLevels) {
            cell.colors.back = m_colors.OfLevel(row.level);
            shaded = false;
        }
        break;
    }
    if (shaded) cell.colors.back = Tinted(cell.colors, Tint::Marked);
    if (IsEmphasized(side, row)) cell.colors.back = Tinted(cell.colors, Tint::Marked);
    if (!m_ready) cell.colors = NotReady(cell.colors);
    return cell;
}

// Grid lines lie along the right and the bottom edge of the cells.
void DepthPainter::DrawRow(BookSide side, const LevelIIFooer& row, const CRect& rect) {
    const DepthColumns& columns = m_settings.columns[m_layout.ColumnSide(side)];
    for (int i = 0; i < kColumns; ++i) {
        CRect inner{m_layout.Left(side, i), rect.top, m_layout.Right(side, i) - 1, rect.bottom - 1};
        if (inner.IsRectEmpty()) continue;
        const DepthField field = columns[size_t(i)].field;
        const GridCell cell = Cell(side, row, field);
        // Numbers leave room for a sign, so that their digits end at one place.
        const int signRoom = cell.align == CellAlign::Right && inner.Width() > 2 * m_signWidth ? m_signWidth : 0;
        inner.right -= signRoom;
        m_cells.Draw(inner, cell);
        if (!signRoom) continue;
        m_dc.FillSolidRect({inner.right, inner.top, inner.right + signRoom, inner.bottom}, cell.colors.back);
        if (const int tick = field == DepthField::Size ? row.numbers.sizeTick : row.numbers.priceTick)
            m_dc.TextOut(inner.right - 1, inner.top + (inner.Height() - m_cells.TextHeight()) / 2, SignOf(tick));
    }
    m_dc.FillSolidRect({rect.left, rect.bottom - 1, rect.right, rect.bottom}, m_colors.grid);
}

void DepthPainter::DrawRows(BookSide side, const DepthSide& rows, DepthLayout::Range positions) {
    const int saved = m_dc.SaveDC(), end = std::clamp(rows.Count(), positions.first, positions.end);
    const auto rectOf = [&](int position) { return m_layout.RowsRect(side, {position, position + 1}); };
    m_dc.IntersectClipRect(m_layout.SideArea(side));
    const CRect filled = m_layout.RowsRect(side, {positions.first, end});
    for (int i = 0; i < kColumns; ++i)
        m_dc.FillSolidRect({m_layout.Right(side, i) - 1, filled.top, m_layout.Right(side, i), filled.bottom}, m_colors.grid);
    for (int position = positions.first; position < end; ++position) {
        const LevelIIFooer& row = *rows.At(position);
        if (!m_dc.RectVisible(rectOf(position))) continue;
        DrawRow(side, row, rectOf(position));
        if (IsEmphasized(side, row)) m_dc.Draw3dRect(rectOf(position), m_chrome.accent, m_chrome.accent);
    }
    m_dc.FillSolidRect(m_layout.RowsRect(side, {end, positions.end}), m_colors.empty);
    m_dc.RestoreDC(saved);
}
