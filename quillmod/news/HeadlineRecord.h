// A headline as the feed sends it, in either of its two forms. Plain values.
#pragma once
#include "outside/tolbrin/NewsRecords.h"

#include <compare>
#include <cstdint>
#include <span>
#include <string>

struct StoryId {
    uint16_t first = 0;
    uint32_t second = 0;
    bool HasStory() const { return first != UINT16_MAX && second != UINT32_MAX; }
    auto operator<=>(const StoryId&) const = default;
};

struct HeadlineForm {
    tolbrin::HeadlineLayout layout;
    bool isNewer;            // it tells which request brought it, and has an extra text
    const char* wordOpeners; // are no part of a word that they stand before
};
inline constexpr HeadlineForm kOlderHeadlines{tolbrin::kShortHeadline, false, ",.;"}, kNewerHeadlines{tolbrin::kLongHeadline, true, ""};

struct HeadlineRecord {
    HeadlineRecord(const HeadlineForm& form, std::span<const uint8_t> bytes); // as many as the form has

    const HeadlineForm* form;
    std::string text, symbols, categories, services, extra = "0";
    int32_t sortValue = 0;
    StoryId story;
    int32_t transaction = 0; // 0: a live one
    bool isLast = false;     // of its answer
    bool isChosen = false;   // the service has held it against the request already
};
