#include "ravolt/panes/BarSelection.h"

#include <algorithm>
#include <utility>

bool BarSelection::Select(int32_t record) {
    bool added = false;
    const bool changed = Toggle(record, false, &added);
    m_nSelectAnchor = added ? record : kNoRecord;
    return changed;
}

bool BarSelection::SelectTo(int32_t record) {
    const int32_t anchor = std::exchange(m_nSelectAnchor, record), from = anchor == kNoRecord ? record : anchor;
    bool changed = false;
    for (int64_t each = std::min(from, record); each <= std::max(from, record); ++each) changed |= Toggle(int32_t(each), from != record);
    return changed;
}

bool BarSelection::Blink() {
    m_bBlinkPhase = !m_bBlinkPhase;
    return GetCount() || m_bBlinkPhase;
}
