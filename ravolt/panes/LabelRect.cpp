#include "ravolt/panes/LabelRect.h"

#include "ravolt/panes/Pane.h"

#include <algorithm>

void CLabelRectArray::AddLabel(CLabelRect label) {
    constexpr size_t kLongest = 63;
    const CRect& pane = m_pane->GetRect();
    label.from.x = std::max(label.from.x, pane.left);
    label.to.x = std::min(label.to.x, pane.right);
    label.rect.IntersectRect(CRect(label.rect), pane);
    for (const CLabelRect& placed : m_labels) {
        CRect common;
        if (!common.IntersectRect(label.rect, placed.rect)) continue;
        label.rect.OffsetRect(placed.rect.right - label.rect.left, 0);
        label.rect.IntersectRect(CRect(label.rect), pane);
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
