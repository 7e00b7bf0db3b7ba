#include "ravolt/panes/LabelRect.h"

#include "ravolt/panes/Pane.h"

#include <algorithm>

CRect CLabelRectArray::Beside(CRect rect, bool toLeft) const {
    for (auto placed = m_labels.begin(); placed != m_labels.end();) {
        CRect common;
        if (!common.IntersectRect(rect, placed->rect)) {
            ++placed;
            continue;
        }
        rect.OffsetRect(toLeft ? placed->rect.left - rect.right : placed->rect.right - rect.left, 0);
        placed = m_labels.begin();
    }
    return rect;
}

void CLabelRectArray::AddLabel(CLabelRect label) {
    constexpr size_t kLongest = 63;
    const CRect& pane = m_pane->GetRect();
    label.from.x = std::max(label.from.x, pane.left);
    label.to.x = std::min(label.to.x, pane.right);
    label.rect.IntersectRect(CRect(label.rect), pane);
    const int end = std::min(label.roomEnd, pane.right);
    const CRect wanted = label.rect;
    if (wanted.right <= end) {
        label.rect = Beside(wanted, false);
        if (label.rect.right > end && label.roomEnd == INT_MAX) label.rect = Beside(wanted, true);
    }
    const bool leftItsLine = label.rect.right <= label.from.x; // it would seem to belong to the days there
    if (label.rect.right > end || label.rect.left < pane.left || leftItsLine) label.rect = {};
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
