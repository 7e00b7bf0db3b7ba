#include "outside/mardrel/HeadlineStore.h"

namespace mardrel {
namespace {

constexpr int32_t kUsualPriority = 1;

template <class T> int Sign(T a, T b) { return int(b < a) - int(a < b); }

} // namespace

Slot HeadlineStore::Add(Headline headline) {
    const auto [entry, isNew] = m_slotOfId.emplace(headline.id, Size());
    if (!isNew) return entry->second;
    const auto stored = m_storedMarks.find(headline.id);
    m_marks.push_back(stored == m_storedMarks.end() ? 0 : stored->second);
    m_newestTime = std::max(m_newestTime, headline.time);
    m_headlines.push_back(std::move(headline));
    return entry->second;
}

std::optional<Slot> HeadlineStore::SlotOf(int32_t id) const {
    const auto entry = m_slotOfId.find(id);
    if (entry == m_slotOfId.end()) return {};
    return entry->second;
}

bool HeadlineStore::SetMark(Slot slot, Mark mark, bool on) {
    if (bool(m_marks[slot] & mark) == on) return false;
    m_marks[slot] ^= mark;
    m_unsaved.push_back({At(slot).id, mark, on});
    return true;
}

int32_t HeadlineStore::Number(Slot slot, HeadlineField field, uint8_t marks) const {
    switch (field) {
    case HeadlineField::Priority: return kUsualPriority;
    case HeadlineField::Read: return (marks & kRead) != 0;
    case HeadlineField::Flagged: return (marks & kFlagged) != 0;
    case HeadlineField::Time: return int32_t(At(slot).time);
    case HeadlineField::Id: return At(slot).id;
    default: return 0;
    }
}

int HeadlineStore::Compare(Slot a, Slot b, HeadlineField field) const {
    const Headline &first = At(a), &second = At(b);
    switch (field) {
    case HeadlineField::Headline: return first.lowerText.compare(second.lowerText);
    case HeadlineField::Source: return first.source.compare(second.source);
    case HeadlineField::Symbols: return first.symbols.compare(second.symbols);
    // At the market, not here: history that is fetched late must not stand above today's news.
    case HeadlineField::Arrival: return Sign(std::pair(first.time, first.id), std::pair(second.time, second.id));
    default: return Sign(Number(a, field, Marks(a)), Number(b, field, Marks(b)));
    }
}

bool HeadlineStore::Precedes(Slot a, Slot b, std::span<const SortKey> keys) const {
    for (const SortKey& key : keys)
        if (const int order = Compare(a, b, key.field)) return key.descending ? order > 0 : order < 0;
    return Compare(a, b, HeadlineField::Arrival) > 0;
}

} // namespace mardrel
