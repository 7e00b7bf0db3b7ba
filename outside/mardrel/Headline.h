// One headline as the market has sent it, and what a user can mark on it.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace mardrel {

enum Mark : uint8_t { kRead = 1, kFlagged = 2, kDeleted = 4 };

struct Headline {
    int32_t id = 0; // follows from the market's key, so it is the same in every run
    int64_t time = 0;
    std::string symbols, categories, source; // lists are parted by blanks
    std::string text, lowerText;

    static std::optional<Headline> FromRow(std::string_view row); // none for a row without a usable key
    static int DayOf(int32_t id);                                 // counted from 1970
    std::string Key() const;
};

} // namespace mardrel
