// Which records the user has selected, and whether a point lies on an ellipse that a drawing tool has drawn.
#pragma once
#include "platform/core/include/Geometry.h"

#include <vector>

class TRecordSet;

class CSelectionSet {
public:
    int GetCount() const { return int(m_records.size()); }
    bool Toggle(int32_t record, bool addOnly, bool* added = nullptr); // did the set change?
    bool Contains(int32_t record) const;
    bool Apply(int32_t record, COLORREF& color) const; // a selected one's colour is changed
    bool Clear();

private:
    std::vector<int32_t> m_records;
};

// Records that another window's cursor covers.
class CHighlightRange {
public:
    void SetTimes(uint32_t begin, uint32_t end) { m_begin = begin, m_end = end; }
    void SetRange(int32_t first, int32_t last);
    void Clear() { *this = {}; }
    bool Apply(int32_t record, COLORREF& color) const;
    bool Update(const TRecordSet* set); // turns the times into records, once; true when they changed

private:
    uint32_t m_begin = 0, m_end = 0;
    bool m_active = false;
    int32_t m_first = 0, m_last = 0;
};

class CHitTesterEllipse {
public:
    bool HitTest(const CRect& box, CPoint point, int tolerance) const;
    static bool PtOnLineSeg(CPoint a, CPoint b, CPoint point, int tolerance);
};
