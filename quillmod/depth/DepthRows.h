// One side of a book: its rows by their keys, and always in the order in which clients read them.
#pragma once
#include "quillmod/depth/DepthRow.h"

#include <unordered_map>
#include <vector>

class DepthRows {
public:
    int Count() const { return int(m_order.size()); }
    const CSuperMontageData* At(int index) const { return index >= 0 && index < Count() ? m_order[size_t(index)] : nullptr; }

    // Both answer whether anything has changed.
    bool Apply(const CSuperMontageData& row);
    bool RemoveFrom(uint32_t sources);

private:
    using Order = std::vector<const CSuperMontageData*>;
    Order::iterator PlaceOf(const CSuperMontageData& row);

    std::unordered_map<std::string, CSuperMontageData> m_rows;
    Order m_order;
};
