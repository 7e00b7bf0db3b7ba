// What a cell shows, and how it is drawn. A painter lives for one paint.
#pragma once
#include "platform/ui/include/DC.h"
#include "ravolt/grid/GridColors.h"

#include <string>

// Fraction: whole numbers end, and fractions begin, at one place in all cells of a column.
enum class CellAlign : uint8_t { Left, Center, Right, Fraction };

struct GridCell {
    std::string text;
    CellColors colors;
    CellAlign align = CellAlign::Right;
    COLORREF strips = kNoColor; // along the top and the bottom edge
    COLORREF strike = kNoColor; // a line through the whole cell
    bool spansLine = false;     // said by the first visible cell of a line, which is then the only one
    bool operator==(const GridCell&) const = default;
};

class CellPainter {
public:
    CellPainter(CDC& dc, CFont& font); // the context gets its old state back at the end
    ~CellPainter();
    CellPainter(const CellPainter&) = delete;
    CellPainter& operator=(const CellPainter&) = delete;

    // Fills the rectangle and touches nothing outside it, as long as it is as high as the font.
    void Draw(const CRect& rect, const GridCell& cell);

    // The text itself when it has room. Else its beginning with an ellipsis, or "###" where a number would lose whole digits.
    std::string Fitted(const std::string& text, int room, bool number) const;
    int Width(std::string_view text) const { return m_dc.GetTextExtent(text).cx; }
    int TextHeight() const { return m_metrics.tmHeight; }
    CDC& DC() const { return m_dc; }

    static constexpr int kPadding = 3; // between a text and the edge that it is aligned to

private:
    void DrawText(const CRect& rect, int top, const GridCell& cell);
    int FractionReserve(std::string_view text) const;

    CDC& m_dc;
    const int m_saved;
    TEXTMETRIC m_metrics;
    int m_fractionWidth = 0;
};
