// The painters of lines and marks.
#include "platform/core/include/Text.h"
#include "ravolt/panes/RecordWalk.h"

#include <cmath>
#include <utility>

// Dashes are counted from where a line begins, so a part of the pane gets the same ones only when the walk covers all of it.
static int ReachOfPen(const CDataPane& pane, int style, int width) { return style == PS_SOLID ? width : width + pane.GetRect().Width(); }

void CDataPane::DrawLevelLine(CDC& dc, double value, COLORREF color, int width) {
    CPen pen(PS_SOLID, width, color);
    const CSelect select(dc, pen);
    const int y = m_rect.top + m_pVScale->YFromValue(value);
    dc.MoveTo(m_rect.left, y);
    dc.LineTo(m_rect.right, y);
}

void CDataPane::DrawCurve(CDC& dc, TRecordSet* set, int16_t field, COLORREF color, int width, const LinearTransform& transform) {
    DrawFieldCurve(dc, nullptr, set, field, PS_SOLID, color, color, width, transform);
}

void CDataPane::DrawStyledCurve(CDC& dc, TRecordSet* set, int16_t field, int style, COLORREF color, int width,
                                const LinearTransform& transform) {
    DrawFieldCurve(dc, nullptr, set, field, style, color, color, width, transform);
}

void CDataPane::DrawFieldCurve(CDC& dc, TRecSetCurve* curve, TRecordSet* set, int16_t field, int style, COLORREF up, COLORREF down,
                               int width, const LinearTransform& transform) {
    if (curve) DrawSplits(dc, *curve);
    CPen pens[] = {{style, width, up}, {style, width, down}};
    const CSelect select(dc, pens[0]);
    const RecordWalk walk(*this, set, ReachOfPen(*this, style, width));
    int before = 0;
    bool falls = false;
    walk.Curve(field, [&](const RecordWalk::Point& point) {
        const int y = walk.Y(transform.Apply(point.value));
        if (point.first) {
            dc.MoveTo(point.x, y);
        } else {
            if (up != down && falls != (y > before)) {
                falls = y > before;
                dc.SelectObject(&pens[falls]);
            }
            dc.LineTo(point.x, y);
        }
        before = y;
    });
}

void CDataPane::DrawStepCurve(CDC& dc, TRecordSet* set, int16_t field, COLORREF color, int width, const LinearTransform& transform) {
    CPen pen(PS_SOLID, width, color);
    const CSelect select(dc, pen);
    const RecordWalk walk(*this, set, width);
    int before = 0;
    bool running = false;
    walk.Curve(field, [&](const RecordWalk::Point& point) {
        const int y = walk.Y(transform.Apply(point.value));
        if (running && point.has) dc.LineTo(point.x, before);
        if (!running || y != before) dc.MoveTo(point.x, y); // no upright part
        running = point.has;
        before = y;
    });
}

// Studies that turn between long (states 2 and 4) and short

void CDataPane::DrawStateStepCurve(CDC& dc, TRecordSet* set, int16_t field, int16_t state, int style, const COLORREF (&colors)[4],
                                   int width, const LinearTransform& transform) {
    if (state < 0) return;
    CPen pens[] = {{style, width, colors[0]}, {style, width, colors[2]}};
    const CSelect select(dc, pens[0]);
    const RecordWalk walk(*this, set, ReachOfPen(*this, style, width));
    int before = 0;
    bool running = false;
    walk.Curve(field, [&](const RecordWalk::Point& point) {
        double side = 0;
        const bool has = point.has && walk.Read(point.record, state, side);
        const int y = walk.Y(transform.Apply(point.value));
        if (running && has) dc.LineTo(point.x, before);
        if (!running || y != before) dc.MoveTo(point.x, y);
        running = has;
        before = y;
        if (side >= 2 && side < 6) dc.SelectObject(&pens[int(side) % 2]);
    });
}

void CDataPane::DrawStateLine(CDC& dc, TRecSetCurve* curve, TRecordSet* set, int16_t field, int16_t state, int style,
                              const COLORREF (&colors)[4], int width, const LinearTransform& transform) {
    if (state < 0) return;
    if (curve) DrawSplits(dc, *curve);
    CPen pens[4];
    for (int i = 0; i < 4; ++i) pens[i] = CPen(style, width, colors[i]);
    const CSelect select(dc, pens[0]);
    const RecordWalk walk(*this, set, ReachOfPen(*this, style, width));
    int y = 0;
    bool begun = false, longSide = false;
    walk.Curve(field, [&](const RecordWalk::Point& point) {
        double value = 0;
        const bool has = point.has && walk.Read(point.record, state, value);
        if (!has && !begun) return;
        bool turned = !begun;
        if (has) {
            const int side = int(value);
            y = walk.Y(transform.Apply(point.value));
            dc.SelectObject(&pens[side == 2 ? 0 : side == 4 ? 1 : side == 3 ? 2 : 3]);
            turned |= longSide != (side == 2 || side == 4);
            longSide = side == 2 || side == 4;
        }
        begun = true;
        if (turned)
            dc.MoveTo(point.x, y);
        else
            dc.LineTo(point.x, y);
    });
}

void CDataPane::DrawStateDots(CDC& dc, TRecordSet* set, int16_t field, int16_t state, const COLORREF (&colors)[4], int width,
                              const LinearTransform& transform) {
    if (field < 0 || state < 0) return;
    const CBrush brushes[] = {CBrush(colors[0]), CBrush(colors[2])};
    const int size = std::max(width, 1);
    const RecordWalk walk(*this, set, size);
    walk.Bars([&](int32_t record, int x) {
        double value, side;
        if (!walk.Read(record, field, value) || !walk.Read(record, state, side)) return;
        const int y = walk.Y(transform.Apply(value)) - size / 2;
        dc.FillRect({x - size / 2, y, x - size / 2 + size, y + size}, &brushes[int(side) != 2 && int(side) != 4]);
    });
}

void CDataPane::DrawMarkerLines(CDC& dc, TRecordSet* set, int16_t field) {
    if (field < 0) return;
    const CBrush brush(0xFF00FF);
    const int width = std::max(GetHScale()->GetBarWidth(), 1);
    const RecordWalk walk(*this, set, width);
    walk.Bars([&](int32_t record, int x) {
        double value;
        if (walk.Read(record, field, value) && value > 0)
            dc.FillRect({x - width / 2, m_rect.top, x - width / 2 + width, m_rect.bottom}, &brush);
    });
}

void CDataPane::DrawAveragedCurves(CDC& dc, const std::vector<AveragedCurve>& curves, COLORREF color, int width) {
    struct Column {
        int count = 0;
        double sum = 0;
    };
    const int margin = GetHScale()->GetBarSpacing() + width, left = m_rectData.left - margin;
    std::vector<Column> columns(size_t(m_rectData.Width() + 2 * margin));
    for (const AveragedCurve& curve : curves) {
        const RecordWalk walk(*this, curve.set, margin);
        walk.Curve(curve.field, [&](const RecordWalk::Point& point) {
            const int64_t column = int64_t(point.x) - left;
            if (!point.has || column < 0 || column >= int64_t(columns.size())) return;
            ++columns[size_t(column)].count;
            columns[size_t(column)].sum += curve.transform.Apply(point.value);
        });
    }
    CPen pen(PS_SOLID, width, color);
    const CSelect select(dc, pen);
    bool begun = false;
    for (size_t i = 0; i < columns.size(); ++i) {
        if (!columns[i].count) continue;
        const CPoint point{left + int(i), m_rect.top + m_pVScale->YFromValue(columns[i].sum / columns[i].count)};
        if (std::exchange(begun, true))
            dc.LineTo(point);
        else
            dc.MoveTo(point);
    }
}

// An arrow and the ratio, "2 for 1", on the bar from which on a split counts.
void CDataPane::DrawSplits(CDC& dc, const TRecSetCurve& curve) {
    const bool ratio = curve.m_ixCorpActsN >= 0 && curve.m_ixCorpActsD >= 0;
    if (curve.m_bTick || (!ratio && curve.m_ixCorpActs < 0)) return;
    constexpr int kReach = 200, kGap = 6; // of the text from its arrow
    const int saved = dc.SaveDC();
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextAlign(TA_LEFT | TA_BOTTOM);
    CPen pen(PS_SOLID, 1, dc.GetTextColor());
    dc.SelectObject(&pen);
    const RecordWalk walk(*this, curve.GetTRecordSet(), kReach);
    walk.Bars([&](int32_t record, int x) {
        double before, after;
        uint32_t packed;
        std::string text;
        if (ratio && walk.Read(record, curve.m_ixCorpActsN, before) && walk.Read(record, curve.m_ixCorpActsD, after))
            text = Format("%g for %g", after, before);
        else if (curve.GetTRecordSet()->GetRecDWord(record, curve.m_ixCorpActs, &packed))
            text = Format("%d for %d", int(packed >> 8), int(packed & 0xFF));
        else
            return;
        const int bottom = m_rect.bottom - 2, top = bottom - 9;
        dc.MoveTo(x, bottom);
        dc.LineTo(x, top);
        for (const int side : {-1, 1}) {
            dc.MoveTo(x, top);
            dc.LineTo(x + 4 * side, top + 4);
        }
        const int width = dc.GetTextExtent(text).cx;
        const bool atEdge = x < m_rect.right && x + kGap + width > m_rect.right;
        dc.TextOut(atEdge ? x - kGap - width : x + kGap, m_rect.bottom - 1, text);
    });
    dc.RestoreDC(saved);
}
