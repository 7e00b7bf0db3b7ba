// The patterns of Specs.tab: a small matcher with a dialect of its own ("*", "+", "?", ".", "^", "$", "|", sets and nine groups).
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CRegExp {
public:
    virtual ~CRegExp() = default;
    bool Compile(std::string_view pattern); // a failure is traced, and the old program stays
    int MatchAt(std::string_view text);     // 1 when a match starts at the first character
    int Search(std::string_view text);      // where the leftmost match starts, or -1
    int GetMatchLength() const;
    std::optional<std::string> Substitute(std::string_view text) const; // "&" and "\1" to "\9" stand for the last search's groups

private:
    static constexpr int kGroups = 10;
    std::vector<uint8_t> m_program;
    const char* m_starts[kGroups] = {};
    const char* m_ends[kGroups] = {};
    std::string m_found;
    char m_firstCharacter = 0;
    bool m_anchored = false;
    std::string m_required;
};
