// Texts and their numbers. Numbers are given in order from 0, texts never move.
#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

class TextTable {
public:
    static constexpr uint32_t kNone = UINT32_MAX;
    uint32_t Find(std::string_view text) const;                // kNone when unknown
    uint32_t Add(std::string_view text);                       // the next number, or the one it has
    bool AddAt(uint32_t number, std::string_view text);        // false when the text or the number is taken
    const char* Get(uint32_t number) const;                    // null without a text
    uint32_t Size() const { return uint32_t(m_texts.size()); } // one above the highest number
    void Clear(bool keepNumbers = false);                      // keepNumbers: they go on counting

private:
    std::deque<std::string> m_texts;
    std::deque<bool> m_used;
    std::unordered_map<std::string_view, uint32_t> m_numbers;
};
