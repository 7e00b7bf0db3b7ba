// All headlines that any query has fetched, with their marks. A headline keeps its slot for good. Guarded by the newsroom's lock.
#pragma once
#include "outside/mardrel/MarksFile.h"
#include "outside/mardrel/Selection.h"

namespace mardrel {

using Slot = uint32_t;

class HeadlineStore {
public:
    void UseStoredMarks(MarksById marks) { m_storedMarks = std::move(marks); }
    Slot Add(Headline headline); // or finds it

    Slot Size() const { return Slot(m_headlines.size()); }
    const Headline& At(Slot slot) const { return m_headlines[slot]; }
    std::optional<Slot> SlotOf(int32_t id) const;
    int64_t NewestTime() const { return m_newestTime; }

    uint8_t Marks(Slot slot) const { return m_marks[slot]; }
    bool SetMark(Slot slot, Mark mark, bool on); // false when it was so already
    std::vector<MarkChange>& UnsavedMarks() { return m_unsaved; }

    // Of the fields that are the same for every query.
    int32_t Number(Slot slot, HeadlineField field, uint8_t marks) const;
    bool Precedes(Slot a, Slot b, std::span<const SortKey> keys) const; // never equal for two slots

private:
    int Compare(Slot a, Slot b, HeadlineField field) const;

    std::vector<Headline> m_headlines;
    std::vector<uint8_t> m_marks; // apart from the headlines, since every cursor reads them all
    std::unordered_map<int32_t, Slot> m_slotOfId;
    MarksById m_storedMarks;
    std::vector<MarkChange> m_unsaved;
    int64_t m_newestTime = 0;
};

} // namespace mardrel
