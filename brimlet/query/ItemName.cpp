#include "brimlet/query/ItemName.h"

#include "brimlet/query/QueryFields.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"

namespace {

// The pieces between the "!"s, without empty ones. One inside a quoted value belongs to the value.
std::vector<std::string> PiecesOf(std::string_view name) {
    std::vector<std::string> pieces(1);
    char quote = 0;
    bool valueMayBegin = false;
    for (const char c : name) {
        if (quote) {
            if (c == quote) quote = 0;
        } else if (valueMayBegin && (c == '\'' || c == '"')) {
            quote = c;
        }
        valueMayBegin = !quote && (c == '=' || (valueMayBegin && IsSpace(c)));
        if (c == '!' && !quote)
            pieces.emplace_back();
        else
            pieces.back() += c;
    }
    std::erase(pieces, "");
    return pieces;
}

std::optional<ItemName::Story> StoryIn(std::string_view piece) {
    const auto numbers = Split(piece, ':');
    if (numbers.size() != 2) return {};
    const auto query = CVariant(numbers[0]).ToInt(), headline = CVariant(numbers[1]).ToInt();
    if (!query || !headline) return {};
    return ItemName::Story{*query, *headline};
}

} // namespace

std::optional<ItemName> ItemName::Parse(std::string_view name) {
    const std::vector<std::string> pieces = PiecesOf(name);
    if (pieces.empty() || pieces.size() > 2 || !QueryFields().FromText(pieces[0])) return {};
    if (pieces.size() == 1) return ItemName{pieces[0]};
    const auto story = StoryIn(pieces[1]);
    if (!story) return {};
    return ItemName{pieces[0], story};
}

std::string ItemName::ToText() const {
    return story ? Format("!%s!%d:%d", queryText, story->queryNumber, story->headline) : '!' + queryText;
}
