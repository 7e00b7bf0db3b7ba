// Which trading hours apply to a symbol: the market-hours files give texts and the symbol patterns they are for.
#pragma once
#include "client/refdata/StringDictionary.h"
#include "platform/core/include/Threads.h"

#include <unordered_map>
#include <vector>

class SessionStrings {
public:
    bool LoadMarketHours(const std::string& folder, const std::string& name, bool zentrikLines);
    void AddUserFormatWildcardedSessionString(const std::string& pattern, uint32_t sessionId);
    void SetBackstop(); // for symbols that match nothing
    uint32_t GetBackstopId();
    uint32_t AddSessionText(const std::string& text); // the number of a text that belongs to one symbol

    uint32_t FindSessionId(const char* internalSymbol); // 0: none
    uint32_t FindSessionIdForUserSymbol(const char* userSymbol);
    uint32_t GetSessionId(const char* internalSymbol); // also tries the other service's ways of writing it, then the backstop
    std::string GetSessionText(uint32_t sessionId) const;
    void Clear();
    void Dump(std::vector<std::string>& lines);

private:
    struct Entry {
        std::string pattern; // exchange code, then a wildcard pattern
        uint32_t sessionId;
    };
    CCriticalSection m_section;
    std::vector<Entry> m_entries;
    std::unordered_map<std::string, size_t> m_places; // of the patterns
    StringDictionary m_texts;
};

// "?" any character, "#" a digit, "[abc]" one of these, "*" all up to the first character like the one behind it.
bool WildcardMatch(const char* text, const char* pattern);
