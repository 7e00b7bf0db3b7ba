// The patterns of Specs.tab: a small matcher with a dialect of its own ("*", "+", "?", ".", "^", "$", "|", sets and nine groups).
#pragma once
#include <bitset>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CRegExp {
public:
    bool Compile(std::string_view pattern); // a failure is traced, and the old program stays
    int MatchAt(std::string_view text);     // 1 when a match starts at the first character
    int Search(std::string_view text);      // where the leftmost match starts, or -1
    int GetMatchLength() const { return m_groups[0].end > 0 ? m_groups[0].end : 0; }
    std::optional<std::string> Substitute(std::string_view text) const; // "&" and "\1" to "\9" stand for the last search's groups

private:
    friend class RegExpCompiler;
    friend class RegExpMatcher;
    using Characters = std::bitset<256>;
    // A step of the program, and the index of the one behind it.
    struct Node {
        enum Kind { kEnd, kTextStart, kTextEnd, kLiteral, kRepeat, kBranch, kOpen, kClose } kind;
        int next = 0;
        int other = -1; // Branch: tried when `next` fails
        int number = 0; // Open, Close: the group; Repeat: how often at least
        int most = 0;   // Repeat
        std::string literal;
        Characters characters; // Repeat: any of them
    };
    struct Group {
        int start = -1, end = -1; // in the matched text
    };
    static constexpr int kGroups = 10; // the first is the whole match

    std::vector<Node> m_program;
    int m_first = 0;
    Group m_groups[kGroups];
    std::optional<std::string> m_found; // by the last search
};
