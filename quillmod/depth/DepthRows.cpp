#include "quillmod/depth/DepthRows.h"

#include <algorithm>

static constexpr size_t kMostRows = 100000; // the largest books have some thousand

DepthRows::Order::iterator DepthRows::PlaceOf(const CSuperMontageData& row) {
    return std::ranges::partition_point(m_order, [&](const CSuperMontageData* other) { return other->IsBefore(row); });
}

bool DepthRows::Apply(const CSuperMontageData& row) {
    auto found = m_rows.find(row.key);
    const bool known = found != m_rows.end();
    if (known) m_order.erase(PlaceOf(found->second));
    if (row.action == CSuperMontageData::kDelete) {
        if (known) m_rows.erase(found);
        return known;
    }
    if (!known && m_rows.size() >= kMostRows) return false;
    if (known)
        found->second.Replace(row);
    else
        found = m_rows.emplace(row.key, row).first;
    m_order.insert(PlaceOf(row), &found->second);
    return true;
}

bool DepthRows::RemoveFrom(uint32_t sources) {
    std::erase_if(m_order, [&](const CSuperMontageData* row) { return row->sources & sources; });
    return std::erase_if(m_rows, [&](const auto& entry) { return entry.second.sources & sources; }) > 0;
}
