#include "ravolt/grid/CellPainter.h"
#include "platform/core/include/Letters.h"

#include <algorithm>

constexpr char kEllipsis[] = "\x85";
constexpr int kStripHeight = 2;

CellPainter::CellPainter(CDC& dc, CFont& font) : m_dc(dc), m_saved(dc.SaveDC()) {
    dc.SelectObject(&font);
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextAlign(TA_LEFT | TA_TOP);
    dc.GetTextMetrics(m_metrics);
    m_fractionWidth = Width(" 63/64");
}

CellPainter::~CellPainter() { m_dc.RestoreDC(m_saved); }

void CellPainter::Draw(const CRect& rect, const GridCell& cell) {
    m_dc.FillSolidRect(rect, cell.colors.back);
    if (cell.strips != kNoColor) {
        m_dc.FillSolidRect({rect.left, rect.top, rect.right, rect.top + kStripHeight}, cell.strips);
        m_dc.FillSolidRect({rect.left, rect.bottom - kStripHeight, rect.right, rect.bottom}, cell.strips);
    }
    const int top = rect.top + (rect.Height() - m_metrics.tmHeight) / 2;
    if (!cell.text.empty()) DrawText(rect, top, cell);
    if (cell.strike != kNoColor) {
        const int y = top + m_metrics.tmAscent * 2 / 3;
        m_dc.FillSolidRect({rect.left, y, rect.right, y + 1}, cell.strike);
    }
}

// How far from the right edge a price must end so that its fraction begins where the others do.
int CellPainter::FractionReserve(std::string_view text) const {
    if (text.find('\'') != text.npos) return 0; // 128'28 is written like decimals, and stands as they do
    const size_t split = text.find_first_of(" /");
    if (split == std::string_view::npos) return m_fractionWidth;
    if (text[split] == ' ') return std::max(0, m_fractionWidth - Width(text.substr(split)));
    const bool hasSign = text[0] == '+' || text[0] == '-';
    return std::max(0, m_fractionWidth - Width(" ") - Width(text.substr(hasSign ? 1 : 0)));
}

void CellPainter::DrawText(const CRect& rect, int top, const GridCell& cell) {
    const bool right = cell.align == CellAlign::Right || cell.align == CellAlign::Fraction;
    const int room = rect.Width() - (cell.align == CellAlign::Center ? 2 : kPadding + 1);
    std::string_view text = cell.text;
    int width = Width(text);
    std::string fitted;
    if (width > room) {
        fitted = Fitted(cell.text, room, right);
        text = fitted;
        width = Width(text);
    }
    int x = rect.left + kPadding;
    if (cell.align == CellAlign::Center) x = rect.left + (rect.Width() - width) / 2;
    if (right) x = rect.right - kPadding - width;
    if (cell.align == CellAlign::Fraction && fitted.empty()) x -= std::clamp(room - width, 0, FractionReserve(text));
    m_dc.SetTextColor(cell.colors.text);
    m_dc.TextOut(x, top, text);
}

std::string CellPainter::Fitted(const std::string& text, int room, bool number) const {
    if (Width(text) <= room) return text;
    if (text.find_first_not_of("+-=") == std::string::npos) { // a row of ticks, whose newest is at the end
        std::string_view newest = text;
        while (!newest.empty() && Width(newest) > room) newest.remove_prefix(1);
        return std::string(newest);
    }
    size_t kept = 0;
    for (int left = room - Width(kEllipsis); kept < text.size();) {
        const std::string_view letter = std::string_view(text).substr(kept, LetterLength(std::string_view(text).substr(kept)));
        left -= Width(letter);
        if (left < 0) break;
        kept += letter.size();
    }
    const size_t firstDigit = text.find_first_of("0123456789");
    const bool numeric = number && firstDigit != std::string::npos && text.find_first_not_of("+-.$") == firstDigit;
    if (numeric && (text.find('.') == std::string::npos || kept <= text.find('.') + 1))
        return std::string(size_t(std::clamp(room / std::max(Width("#"), 1), 0, 3)), '#');
    return Width(kEllipsis) <= room ? text.substr(0, kept) + kEllipsis : "";
}
