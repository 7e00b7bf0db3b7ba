#include "ravolt/panes/LabelRect.h"

#include "ravolt/panes/Pane.h"

#include <algorithm>
#include <utility>

CRect CLabelRectArray::Beside(CRect rect) const {
    for (auto placed = m_labels.begin(); placed != m_labels.end();) {
        CRect common;
        if (!common.IntersectRect(rect, placed->rect)) {
            ++placed;
            continue;
        }
        rect.OffsetRect(placed->rect.right - rect.left, 0);
        placed = m_labels.begin();
    }
    return rect;
}

void CLabelRectArray::AddLabel(CLabelRect label) {
    constexpr size_t kLongest = 63;
    const CRect& pane = m_pane->GetRect();
    label.from.x = std::max(label.from.x, pane.left);
    label.to.x = std::min(label.to.x, pane.right);
    const CRect room(pane.left, pane.top, std::min(label.roomEnd, pane.right), pane.bottom);
    const CRect above = std::exchange(label.rect, {});
    const int below = 2 * label.from.y - above.bottom + 1;
    for (const CRect& wanted : {above, CRect(above.left, below, above.right, below + above.Height())}) {
        const CRect place = Beside(wanted);
        if (CRect inside; !inside.IntersectRect(place, room) || !(inside == place)) continue;
        label.rect = place;
        break;
    }
    if (label.rect.IsRectEmpty() && (label.from.x == label.to.x || label.from.y == label.to.y)) return;
    if (label.text.size() > kLongest) label.text.resize(kLongest);
    m_labels.push_back(std::move(label));
}

void CLabelRectArray::Draw(CDC& dc) const {
    if (m_labels.empty()) return;
    const int saved = dc.SaveDC();
    for (const CLabelRect& label : m_labels) {
        CPen pen(label.penStyle, label.penWidth, label.textColor);
        dc.SelectObject(&pen);
        dc.MoveTo(label.from);
        dc.LineTo(label.to);
    }
    dc.SetTextAlign(TA_LEFT | TA_BOTTOM);
    dc.SetBkMode(TRANSPARENT);
    for (const CLabelRect& label : m_labels) {
        dc.SetTextColor(label.textColor);
        dc.SetBkColor(label.backColor);
        dc.ExtTextOut(label.rect.left, label.rect.bottom, ETO_CLIPPED, &label.rect, label.text);
    }
    dc.RestoreDC(saved);
}

const CLabelRect* CLabelRectArray::GetLabel(int index) const {
    return index >= 0 && index < GetCount() ? &m_labels[size_t(index)] : nullptr;
}
