#include "client/refdata/TextTable.h"

uint32_t TextTable::Find(std::string_view text) const {
    const auto found = m_numbers.find(text);
    return found == m_numbers.end() ? kNone : found->second;
}

uint32_t TextTable::Add(std::string_view text) {
    if (const uint32_t known = Find(text); known != kNone) return known;
    const uint32_t number = Size();
    m_texts.push_back({std::string(text), true});
    m_numbers.emplace(m_texts.back().text, number);
    return number;
}

bool TextTable::AddAt(uint32_t number, std::string_view text) {
    if (number < m_first || Find(text) != kNone) return false;
    while (number >= Size()) Skip();
    Text& place = m_texts[number - m_first];
    if (place.used) return false;
    place = {std::string(text), true};
    m_numbers.emplace(place.text, number);
    return true;
}

const char* TextTable::Get(uint32_t number) const {
    if (number < m_first || number >= Size()) return nullptr;
    const Text& place = m_texts[number - m_first];
    return place.used ? place.text.c_str() : nullptr;
}

void TextTable::Clear(bool keepNumbers) {
    if (keepNumbers) m_first = Size();
    m_numbers.clear();
    m_texts.clear();
}
