// The messages of the news feed: where the library writes each value and its callers read it. Texts end with a zero.
#pragma once
#include <cstddef>

namespace tolbrin {

// The two blocks of a request. The longer request begins with four texts; its size tells which form of headlines is wanted.
struct NewsRequestLayout {
    static constexpr size_t kSlot = 257;
    size_t requestSize, parametersSize;
};
constexpr NewsRequestLayout kShortNewsRequest{432, 84}, kLongNewsRequest{1392, 92};

// Both forms of a headline hold the same values; the longer one has more room for the text, so its tail begins later.
struct HeadlineLayout {
    static constexpr size_t kRequestKind = 8;          // only in the longer form
    static constexpr size_t kKey = 12, kKeyWidth = 15; // as a text, only in relayed headlines
    static constexpr size_t kText = 27;
    size_t size, textWidth;
    constexpr size_t Tail() const { return kText + textWidth; }
};
constexpr HeadlineLayout kShortHeadline{428, 121}, kLongHeadline{596, 257};

namespace headline_tail {
constexpr size_t kTime = 0, kSymbols = 4, kCategories = 124, kServices = 244;
constexpr size_t kKeyFirst = 264, kKeySecond = 268; // 16 and 32 bits; with them the story is asked for
constexpr size_t kIsLast = 272, kTransaction = 276;
constexpr size_t kExtra = 280; // only in the longer form
constexpr size_t kListWidth = 120, kServicesWidth = 20, kExtraWidth = 32;
} // namespace headline_tail

// Names the file that holds a story's address.
namespace story_notice {
constexpr size_t kPath = 12, kRequester = 152, kPathWidth = kRequester - kPath, kSize = kRequester + 4;
constexpr char kFilePrefix[] = "story"; // in the temporary folder
} // namespace story_notice

} // namespace tolbrin
