#include "outside/mardrel/SortedSlots.h"

namespace mardrel {

void SortedSlots::SortBy(const std::vector<SortKey>& keys) {
    if (keys == m_keys) return;
    m_keys = keys;
    std::ranges::sort(m_order, Order());
}

bool SortedSlots::IsSortedBy(HeadlineField field) const {
    return std::ranges::any_of(m_keys, [field](const SortKey& key) { return key.field == field; });
}

std::vector<Slot> SortedSlots::Add(std::span<const Slot> slots) {
    m_held.resize(m_store.Size());
    std::vector<Slot> added;
    for (const Slot slot : slots)
        if (!std::exchange(m_held[slot], true)) added.push_back(slot);
    std::ranges::sort(added, Order());

    // From the back, so that each old slot moves once; their places are searched, since comparing costs far more than moving.
    const ptrdiff_t before = std::ssize(m_order);
    m_order.resize(m_order.size() + added.size());
    auto endOfOld = m_order.begin() + before, filledFrom = m_order.end();
    for (auto slot = added.rbegin(); slot != added.rend(); ++slot) {
        const auto place = std::upper_bound(m_order.begin(), endOfOld, *slot, Order());
        filledFrom = std::move_backward(place, endOfOld, filledFrom);
        *--filledFrom = *slot;
        endOfOld = place;
    }
    return added;
}

void SortedSlots::Remove(std::span<const Slot> slots) {
    for (const Slot slot : slots)
        if (Holds(slot)) m_held[slot] = false;
    std::erase_if(m_order, [this](Slot slot) { return !m_held[slot]; });
}

void SortedSlots::Clear() {
    m_order.clear();
    m_held.clear();
}

} // namespace mardrel
