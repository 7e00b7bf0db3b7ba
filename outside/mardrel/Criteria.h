// What a query asks for. History and live headlines pass the same test.
#pragma once
#include "outside/mardrel/Headline.h"
#include "outside/mardrel/Services.h"

namespace mardrel {

struct Criteria {
    const Service* service = &kServices[0]; // null for one that doesn't exist
    std::vector<std::string> symbols, keywords;
    std::string source, category;
    bool caseSensitive = false, wholeWord = false, anyKeyword = false;
    bool all = false;  // without the conditions above
    int64_t reach = 0; // seconds of history
    int32_t most = 0;  // headlines of history; below 0: all

    static std::optional<Criteria> Parse(std::string_view queryText);
    bool Passes(const Headline& headline) const;
};

} // namespace mardrel
