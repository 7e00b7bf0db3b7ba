// The names by which documents are opened without a file: "!<query text>" for a headline list, "!<query text>!<query>:<headline>" for
// one story.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

constexpr int32_t kNoHeadline = -1;

struct ItemName {
    struct Story {
        int32_t queryNumber = 0, headline = kNoHeadline;
        bool operator==(const Story&) const = default;
    };
    std::string queryText;
    std::optional<Story> story;

    static std::optional<ItemName> Parse(std::string_view name); // the first "!" may be missing
    std::string ToText() const;
};

inline std::string ListItemName(std::string queryText) { return ItemName{std::move(queryText)}.ToText(); }
