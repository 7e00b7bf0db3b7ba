#include "outside/mardrel/Cursor.h"

#include "outside/mardrel/Newsroom.h"

namespace mardrel {

// Of a long list the record holds only the beginning. Half a symbol at its end would name another one.
static std::string_view WholeSymbols(std::string_view symbols) {
    constexpr size_t kRoom = HeadlineRecord::PlaceOf(HeadlineField::Symbols)->size;
    return symbols.size() > kRoom ? symbols.substr(0, symbols.rfind(' ', kRoom)) : symbols;
}

Cursor::Cursor(std::shared_ptr<Newsroom> room, std::vector<Slot> slots, int32_t service)
    : m_room(std::move(room)), m_slots(std::move(slots)), m_marks(m_slots.size()), m_service(service) {
    std::ranges::transform(m_slots, m_marks.begin(), [&store = m_room->store](Slot slot) { return store.Marks(slot); });
}

void Cursor::Fill(HeadlineRecord& record, HeadlineField field) const {
    const Slot slot = m_slots[size_t(m_row)];
    const Headline& headline = m_room->store.At(slot);
    switch (field) {
    case HeadlineField::Headline: return record.SetText(field, headline.text);
    case HeadlineField::Source: return record.SetText(field, headline.source);
    case HeadlineField::Symbols: return record.SetText(field, WholeSymbols(headline.symbols));
    case HeadlineField::Location: return record.SetText(field, m_room->StoryAddress(headline));
    case HeadlineField::Service: return record.SetNumber(field, m_service);
    default: return record.SetNumber(field, m_room->store.Number(slot, field, m_marks[size_t(m_row)]));
    }
}

bool Cursor::ReadFields(HeadlineRecord& record, std::span<const HeadlineField> fields) const {
    if (IsBeforeFirst() || IsAfterLast()) return false;
    const std::lock_guard guard(m_room->lock);
    for (const HeadlineField field : fields) Fill(record, field);
    if (fields.empty())
        for (const HeadlineRecord::Place& place : HeadlineRecord::kPlaces) Fill(record, place.field);
    return true;
}

bool Cursor::ReadHeadline(HeadlineRecord& record, bool& storyAvailable) const {
    storyAvailable = true; // the market has one for every headline
    return ReadFields(record, {});
}

int Cursor::FindRow(int32_t headlineId) const {
    const std::lock_guard guard(m_room->lock);
    const auto slot = m_room->store.SlotOf(headlineId);
    if (!slot) return -1;
    if (m_rowOfSlot.empty()) {
        m_rowOfSlot.assign(m_room->store.Size(), -1);
        for (int row = 0; row < RowCount(); ++row) m_rowOfSlot[m_slots[size_t(row)]] = row;
    }
    return *slot < m_rowOfSlot.size() ? m_rowOfSlot[*slot] : -1;
}

} // namespace mardrel
