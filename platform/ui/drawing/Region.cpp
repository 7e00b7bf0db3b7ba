#include "platform/ui/drawing/Shapes.h"
#include "platform/ui/include/GdiObjects.h"

#include <algorithm>

// Bands from top to bottom; in each band the rectangles have one height and lie apart. Two regions meet band by band.
namespace {

using Row = std::vector<std::pair<int32_t, int32_t>>; // left, right

Row RowAt(const std::vector<CRect>& rects, int32_t y) {
    Row row;
    for (const CRect& r : rects)
        if (y >= r.top && y < r.bottom) row.emplace_back(r.left, r.right);
    return row;
}

Row Combine(const Row& a, const Row& b, int mode) {
    std::vector<int32_t> edges;
    for (const Row* row : {&a, &b})
        for (auto [left, right] : *row) edges.push_back(left), edges.push_back(right);
    std::sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    const auto in = [](const Row& row, int32_t x) {
        return std::any_of(row.begin(), row.end(), [x](auto s) { return x >= s.first && x < s.second; });
    };
    Row out;
    for (size_t i = 0; i + 1 < edges.size(); ++i) {
        const bool one = in(a, edges[i]), two = in(b, edges[i]);
        const bool inside = mode == CRgn::And ? one && two : mode == CRgn::Or ? one || two : mode == CRgn::Xor ? one != two : one && !two;
        if (!inside) continue;
        if (!out.empty() && out.back().second == edges[i])
            out.back().second = edges[i + 1];
        else
            out.emplace_back(edges[i], edges[i + 1]);
    }
    return out;
}

std::vector<CRect> Combine(const std::vector<CRect>& a, const std::vector<CRect>& b, int mode) {
    std::vector<int32_t> edges;
    for (const auto* rects : {&a, &b})
        for (const CRect& r : *rects) edges.push_back(r.top), edges.push_back(r.bottom);
    std::sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    std::vector<CRect> out;
    size_t band = 0; // where the last one begins in `out`
    Row last;
    for (size_t i = 0; i + 1 < edges.size(); ++i) {
        const Row row = Combine(RowAt(a, edges[i]), RowAt(b, edges[i]), mode);
        if (!row.empty() && row == last && out.back().bottom == edges[i]) {
            for (size_t k = band; k < out.size(); ++k) out[k].bottom = edges[i + 1];
            continue;
        }
        band = out.size();
        for (auto [left, right] : row) out.emplace_back(left, edges[i], right, edges[i + 1]);
        last = row;
    }
    return out;
}

} // namespace

void CRgn::SetRectRgn(const CRect& rect) {
    m_rects.clear();
    if (!rect.IsRectEmpty()) m_rects.push_back(rect);
}

int CRgn::CombineRgn(const CRgn& a, const CRgn& b, int mode) {
    if (mode == Copy)
        m_rects = a.m_rects;
    else if (mode == And && a.m_rects.size() == 1 && b.m_rects.size() == 1) {
        CRect both;
        both.IntersectRect(a.m_rects[0], b.m_rects[0]);
        SetRectRgn(both);
    } else
        m_rects = Combine(a.m_rects, b.m_rects, mode);
    return m_rects.empty() ? 1 : m_rects.size() == 1 ? 2 : 3;
}
