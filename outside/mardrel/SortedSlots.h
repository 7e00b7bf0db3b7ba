// The headlines of one query, kept in the order that its list has last asked for. Guarded by the newsroom's lock.
#pragma once
#include "outside/mardrel/HeadlineStore.h"

namespace mardrel {

class SortedSlots {
public:
    explicit SortedSlots(const HeadlineStore& store) : m_store(store) {}

    bool Holds(Slot slot) const { return slot < m_held.size() && m_held[slot]; }
    int32_t Count() const { return int32_t(m_order.size()); }
    const std::vector<Slot>& All() const { return m_order; }

    void SortBy(const std::vector<SortKey>& keys);
    bool IsSortedBy(HeadlineField field) const;

    std::vector<Slot> Add(std::span<const Slot> slots); // answers those that are new
    void Remove(std::span<const Slot> slots);
    void Clear();

private:
    auto Order() const {
        return [this](Slot a, Slot b) { return m_store.Precedes(a, b, m_keys); };
    }

    const HeadlineStore& m_store;
    std::vector<SortKey> m_keys{{HeadlineField::Arrival, true}};
    std::vector<Slot> m_order;
    std::vector<uint8_t> m_held; // by slot
};

} // namespace mardrel
