#include "client/refdata/TextTable.h"

#include <functional>
#include <utility>

static uint32_t Hash(std::string_view text) { return uint32_t(std::hash<std::string_view>()(text)); }

uint32_t TextTable::Find(std::string_view text) const {
    if (m_slots.empty()) return kNone;
    const uint32_t hash = Hash(text);
    for (size_t i = hash;; ++i) {
        const Slot& slot = m_slots[i & (m_slots.size() - 1)];
        if (!slot.text) return kNone;
        if (slot.hash == hash && slot.text == text) return slot.number;
    }
}

void TextTable::Enter(const Slot& slot) {
    size_t i = slot.hash;
    while (m_slots[i & (m_slots.size() - 1)].text) ++i;
    m_slots[i & (m_slots.size() - 1)] = slot;
}

uint32_t TextTable::Add(std::string_view text) {
    const uint32_t known = Find(text), number = Size();
    if (known != kNone) return known;
    AddAt(number, text);
    return number;
}

bool TextTable::AddAt(uint32_t number, std::string_view text) {
    if (number < m_first || Get(number) || Find(text) != kNone) return false;
    while (number >= Size()) Skip();
    if (m_slots.size() < 2 * (m_memory.size() + 1)) {
        const std::vector<Slot> old = std::exchange(m_slots, std::vector<Slot>(m_slots.empty() ? 16 : 2 * m_slots.size()));
        for (const Slot& slot : old)
            if (slot.text) Enter(slot);
    }
    const char* stored = m_memory.emplace_back(text).c_str();
    m_texts[number - m_first] = stored;
    Enter({stored, Hash(text), number});
    return true;
}

const char* TextTable::Get(uint32_t number) const { return number >= m_first && number < Size() ? m_texts[number - m_first] : nullptr; }

void TextTable::Clear(bool keepNumbers) {
    if (keepNumbers) m_first = Size();
    m_texts.clear();
    m_slots.clear();
    m_memory.clear();
}
