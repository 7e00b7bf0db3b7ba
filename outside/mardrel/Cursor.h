// Rows of the store, frozen with their marks.
#pragma once
#include "outside/mardrel/HeadlineStore.h"
#include "outside/mardrel/mardrel.h"

namespace mardrel {

class Newsroom;

class Cursor final : public NewsCursor {
public:
    Cursor(std::shared_ptr<Newsroom> room, std::vector<Slot> slots, int32_t service); // under the room's lock

    void MoveNext() override { MoveTo(m_row + 1); }
    void MovePrevious() override { MoveTo(m_row - 1); }
    void MoveFirst() override { MoveTo(0); }
    void MoveLast() override { MoveTo(RowCount() - 1); }
    void MoveTo(int row) override { m_row = std::clamp(row, -1, RowCount()); }
    bool IsAfterLast() const override { return m_row >= RowCount() || m_slots.empty(); }
    bool IsBeforeFirst() const override { return m_row < 0 || m_slots.empty(); }
    int RowCount() const override { return int(m_slots.size()); }
    bool ReadFields(HeadlineRecord& record, std::span<const HeadlineField> fields) const override;
    bool ReadHeadline(HeadlineRecord& record, bool& storyAvailable) const override;
    int FindRow(int32_t headlineId) const override;

private:
    void Fill(HeadlineRecord& record, HeadlineField field) const;

    const std::shared_ptr<Newsroom> m_room;
    const std::vector<Slot> m_slots;
    std::vector<uint8_t> m_marks;
    const int32_t m_service;
    int m_row = 0;
    mutable std::vector<int32_t> m_rowOfSlot; // made for the first search
};

} // namespace mardrel
