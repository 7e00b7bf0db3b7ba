// The sets that one operator serves. They lose their operator when it goes.
#pragma once
#include "client/operators/Operator.h"

#include <algorithm>
#include <vector>

template <class Set> class AttachedSets {
public:
    AttachedSets() = default;
    AttachedSets(const AttachedSets&) = delete;
    AttachedSets& operator=(const AttachedSets&) = delete;
    ~AttachedSets() {
        for (Set* set : m_sets) set->OperatorGone();
    }

    int Count() const { return int(m_sets.size()); }
    bool Contains(const Set* set) const { return std::find(m_sets.begin(), m_sets.end(), set) != m_sets.end(); }
    const std::vector<Set*>& All() const { return m_sets; }
    int Add(Set* set) { // answers its position
        m_sets.push_back(set);
        return Count() - 1;
    }
    int Remove(Set* set) { // answers how many are left
        if (const auto it = std::find(m_sets.begin(), m_sets.end(), set); it != m_sets.end()) {
            m_sets.erase(it);
            ++m_removed;
        }
        return Count();
    }

    // Tells every set something. Inside, sets may come and go and the operator may lose its last one.
    template <class F> void ForEach(Operator& owner, F work) {
        const DispatchGuard guard(owner);
        const std::vector<Set*> sets = m_sets;
        const uint32_t removed = m_removed;
        for (Set* set : sets)
            if (m_removed == removed || Contains(set)) work(*set);
    }

private:
    std::vector<Set*> m_sets;
    uint32_t m_removed = 0; // as long as none has left, nobody has to be looked for
};
