// Searching for whole words in program text.
#pragma once
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

// True when `word` occurs with neither a letter nor a digit before or behind it. Case counts.
inline bool ContainsWord(std::string_view text, std::string_view word) {
    const auto joins = [text](size_t place) {
        return place < text.size() && (IsDigit(text[place]) || ToUpper(text[place]) != ToLower(text[place]));
    };
    for (size_t start = text.find(word); start != text.npos; start = text.find(word, start + 1))
        if (!(start > 0 && joins(start - 1)) && !joins(start + word.size())) return true;
    return false;
}
