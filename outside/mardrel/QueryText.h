// The text form of a query and of its lists, for both sides of the library: name='value' name="value" name=value
#pragma once
#include "platform/core/include/Text.h"

#include <optional>

// Lists are also copied from spreadsheets, whose cells are parted by tabs and line ends. A keyword may have blanks.
constexpr std::string_view kAfterKeyword = ",\t\r\n", kAfterSymbol = ",; \t\r\n";

inline std::vector<std::string> ReadWordList(std::string text, std::string_view separators) {
    for (char& c : text)
        if (separators.find(c) != separators.npos) c = ',';
    std::vector<std::string> words;
    for (const std::string& piece : Split(text, ','))
        if (std::string word = Trim(piece); !word.empty()) words.push_back(std::move(word));
    return words;
}

inline std::string WithCommas(const std::vector<std::string>& words) {
    std::string list;
    for (const std::string& word : words) list += (list.empty() ? "" : ",") + word;
    return list;
}

struct QueryPair {
    std::string name, value;
};

// None for a malformed text. A value without quotes must be followed by white space.
inline std::optional<std::vector<QueryPair>> ReadQueryText(std::string_view text) {
    constexpr std::string_view kSpace = " \t\r\n\v\f", kEndOfName = "= \t\r\n\v\f";
    const auto goesOn = [&] {
        text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
        return !text.empty();
    };
    std::vector<QueryPair> pairs;
    while (goesOn()) {
        const size_t nameLength = text.find_first_of(kEndOfName);
        if (nameLength == text.npos || nameLength == 0) return {};
        const std::string_view name = text.substr(0, nameLength);
        text.remove_prefix(nameLength);
        if (!goesOn() || text.front() != '=') return {};
        text.remove_prefix(1);
        if (!goesOn()) return {};

        const size_t quote = text.front() == '\'' || text.front() == '"' ? 1 : 0;
        const size_t end = quote ? text.find(text.front(), 1) : text.find_first_of(kSpace);
        if (end == text.npos) return {};
        pairs.push_back({std::string(name), Trim(text.substr(quote, end - quote))});
        text.remove_prefix(end + quote);
    }
    return pairs;
}
