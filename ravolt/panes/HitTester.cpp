#include "ravolt/panes/HitTester.h"

#include "ECommon/ETime.h"
#include "ravolt/panes/RecSetCurve.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

// The records are kept sorted, since every painted row asks and a range may hold thousands.
bool CSelectionSet::Contains(int32_t record) const { return std::ranges::binary_search(m_records, record); }

bool CSelectionSet::Toggle(int32_t record, bool addOnly, bool* added) {
    const bool isNew = !Contains(record);
    if (added) *added = isNew;
    if (isNew)
        m_records.insert(std::ranges::lower_bound(m_records, record), record);
    else if (!addOnly)
        std::erase(m_records, record);
    return isNew || !addOnly;
}

bool CSelectionSet::Apply(int32_t record, COLORREF& color) const {
    if (!Contains(record)) return false;
    color ^= 0x777777;
    return true;
}

bool CSelectionSet::Clear() {
    const bool had = !m_records.empty();
    m_records.clear();
    return had;
}

void CHighlightRange::SetRange(int32_t first, int32_t last) {
    *this = {};
    m_active = true;
    m_first = first;
    m_last = last;
}

bool CHighlightRange::Apply(int32_t record, COLORREF& color) const {
    if (!m_active || record < m_first || record > m_last) return false;
    color ^= 0x444444;
    return true;
}

bool CHighlightRange::Update(const TRecordSet* set) {
    if (!set || !m_begin || !m_end) return false;
    const CTRecordSetLocker lock(set);
    int32_t first = set->GetIndex(m_begin, nullptr);
    const int32_t last = set->GetIndex(m_end, nullptr);
    uint32_t time;
    while (set->GetETime(first, TRecordSet::OpenTime, &time) && time / ETime::kMinute == m_begin / ETime::kMinute) --first;
    const bool changed = first != m_first || last != m_last;
    SetRange(first, last);
    return changed;
}

// Between the ellipse made larger and the one made smaller.
bool CHitTesterEllipse::HitTest(const CRect& box, CPoint point, int tolerance) const {
    CRect outline = box;
    outline.NormalizeRect();
    const double x = point.x - (outline.left + outline.right) / 2.0, y = point.y - (outline.top + outline.bottom) / 2.0;
    const auto within = [&](int margin) {
        const double a = outline.Width() / 2.0 + margin, b = outline.Height() / 2.0 + margin;
        return a > 0 && b > 0 && x * x / (a * a) + y * y / (b * b) <= 1;
    };
    return within(tolerance + 4) && !within(-tolerance - 4);
}

bool CHitTesterEllipse::PtOnLineSeg(CPoint a, CPoint b, CPoint point, int tolerance) {
    if (a.x == b.x) return false;
    const int64_t margin = tolerance + 4;
    CRect box(a.x, a.y, b.x, b.y);
    box.NormalizeRect();
    box.InflateRect(int32_t(margin), int32_t(margin));
    if (!box.PtInRect(point)) return false;
    const int64_t dx = int64_t(b.x) - a.x, dy = int64_t(b.y) - a.y;
    if (std::abs(dy) < std::abs(dx)) return std::abs(point.y - (a.y + (int64_t(point.x) - a.x) * dy / dx)) <= margin;
    return std::abs(point.x - (a.x + (int64_t(point.y) - a.y) * dx / dy)) <= margin;
}
