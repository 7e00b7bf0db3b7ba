// Draws the header, the meter and the rows of a depth window. A painter lives for one paint.
#pragma once
#include "ravolt/depth/DepthLayout.h"
#include "ravolt/depth/DepthSide.h"
#include "ravolt/grid/CellPainter.h"

// The maker whose menu or dialog is open.
struct DepthEmphasis {
    std::string maker; // empty: nobody
    PerSide<bool> sides;
};

struct DepthTitle {
    const char* text;
    const char* meaning = ""; // a sentence for hints and help, where the title doesn't say it all
};
DepthTitle TitleOf(DepthField field, BookSide side, bool traditional);

class DepthPainter {
public:
    DepthPainter(CDC& dc, CFont& font, const DepthSettings& settings, const DepthLayout& layout, const DepthEmphasis& emphasis);

    void DrawHeader(); // and the divider
    void DrawMeter(const PerSide<DepthSide::LevelSizes>& sizes);
    void DrawRows(BookSide side, const DepthSide& rows, DepthLayout::Range positions); // also those that the book doesn't have

    GridCell Cell(BookSide side, const LevelIIFooer& row, DepthField field) const;

private:
    bool IsEmphasized(BookSide side, const LevelIIFooer& row) const;
    void DrawRow(BookSide side, const LevelIIFooer& row, const CRect& rect);
    void DrawMeterScale(const CRect& band, int center, PerSide<int64_t> sums);

    CDC& m_dc;
    CellPainter m_cells;
    const DepthSettings& m_settings;
    const DepthLayout& m_layout;
    const DepthEmphasis& m_emphasis;
    const DepthColors m_colors;
    const GridChrome m_chrome;
    const bool m_ready;
    const int m_signWidth;
};
