// How the painters go through a record set: only the records whose columns a paint can reach, under the set's read lock. A part of a chart
// that is painted alone looks as it does in a whole paint. One walk at a time: a reader must not take the lock twice.
#pragma once
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <cmath>
#include <vector>

class RecordWalk {
public:
    // `margin`: how far a record's figure reaches beyond its column
    RecordWalk(const CDataPane& pane, const TRecordSet* set, int margin) : m_set(set), m_lock(set), m_scale(*pane.GetVScale()) {
        const CHScalePane* columns = pane.GetHScale();
        if (!set || !columns || !set->GetRecRange(&m_first, &m_last)) return;
        const CRect& paint = pane.GetDataRect();
        m_spacing = columns->GetBarSpacing();
        m_origin = columns->XFromIndex(0) + pane.GetRect().left;
        m_top = pane.GetRect().top;
        m_begin = std::max(m_first - 1, columns->XToBarIndex(paint.left - margin - pane.GetRect().left) - 1);
        m_end = std::min(m_last, columns->XToBarIndex(paint.right + margin - pane.GetRect().left) + 1);
    }

    int X(int32_t record) const { return m_origin + record * m_spacing; }
    int Y(double value) const { return m_top + m_scale.YFromValue(value); }
    bool Read(int32_t record, int16_t field, double& value) const { return m_set->GetRecDouble(record, field, &value); }

    // The newest first, so that an older figure lies over the one to its right. The one before the range also has its column in view.
    template <class F> void Bars(F bar) const {
        for (int32_t record = m_end; record >= m_begin; --record) bar(record, X(record));
    }

    struct Point {
        int32_t record;
        int x;
        double value; // that of the record before when it has none
        bool has, first;
    };
    // The points of a line, from the last value left of the paint on, and to the last value that there is.
    template <class F> void Curve(int16_t field, F point) const {
        if (field < 0 || m_end < m_begin) return;
        double value = 0, next;
        int32_t last = m_last, record = m_begin;
        while (last > m_first && !Read(last, field, next)) --last;
        last = std::min(last, m_end);
        while (record >= m_first - 1 && !Read(record, field, value)) --record;
        if (record < m_first - 1)
            for (record = m_begin; record <= last && !Read(record, field, value);) ++record;
        if (record > last) return;
        point(Point{record, X(record), value, true, true});
        std::vector<double> values(size_t(last - record));
        m_set->ReadColumn(record + 1, field, values);
        for (const double read : values) {
            const bool has = !std::isnan(read);
            if (has) value = read;
            ++record;
            point(Point{record, X(record), value, has, false});
        }
    }

private:
    const TRecordSet* m_set;
    CTRecordSetLocker m_lock;
    const CVScalePane& m_scale;
    int32_t m_first = 0, m_last = -1, m_begin = 0, m_end = -1;
    int m_spacing = 1, m_origin = 0, m_top = 0;
};
