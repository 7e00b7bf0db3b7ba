// Texts and their numbers. Numbers are given in order, texts never move.
#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

class TextTable {
public:
    static constexpr uint32_t kNone = UINT32_MAX;
    explicit TextTable(uint32_t first = 0) : m_first(first) {}

    uint32_t Find(std::string_view text) const;                          // kNone when unknown
    uint32_t Add(std::string_view text);                                 // the next number, or the one it has
    bool AddAt(uint32_t number, std::string_view text);                  // false when the text or the number is taken
    void Skip() { m_texts.push_back(nullptr); }                          // leaves the next number without a text
    const char* Get(uint32_t number) const;                              // null without a text
    uint32_t Size() const { return m_first + uint32_t(m_texts.size()); } // the next number
    void Clear(bool keepNumbers = false);                                // keepNumbers: they go on counting

private:
    // An open hash table beside the texts: a look-up touches one place here and the text itself.
    struct Slot {
        const char* text = nullptr; // null: free
        uint32_t hash = 0, number = 0;
    };
    void Enter(const Slot& slot);

    uint32_t m_first;
    std::vector<const char*> m_texts; // by number
    std::deque<std::string> m_memory;
    std::vector<Slot> m_slots; // a power of two, at most half full
};
