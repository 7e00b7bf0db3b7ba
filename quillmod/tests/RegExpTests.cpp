#include "quillmod/tables/RegExp.h"

#include <gtest/gtest.h>

namespace {

TEST(RegExp, MatchesFromTheFirstCharacterOn) {
    const struct {
        const char *pattern, *text;
        int length; // -1: no match
    } kCases[] = {
        {"AB", "ABC", 2},      {"AB$", "ABC", -1},    {"^A", "ABC", 1},          {"^B", "ABC", -1},          {"a|ab", "ab", 1},
        {"(a|ab)c", "abc", 3}, {"[]a]", "]", 1},      {"[a-]", "-", 1},          {"[^a-c]+", "xyzb", 3},     {"ab*", "abbab", 3},
        {"(ab)*", "ababa", 4}, {"(ab)+$", "aba", -1}, {"x?y", "y", 1},           {".*-FX$", "EUR A0-FX", 9}, {".*-FX$", "EUR-FXX", -1},
        {"a\\.b", "axb", -1},  {"a\\.b", "a.b", 3},   {"(a|b)(c|d)?$", "bd", 2}, {"(a*b|a*c)$", "aac", 3},   {"", "abc", 0},
    };
    for (const auto& c : kCases) {
        CRegExp expression;
        ASSERT_TRUE(expression.Compile(c.pattern)) << c.pattern;
        EXPECT_EQ(expression.MatchAt(c.text), c.length >= 0) << c.pattern << " " << c.text;
        EXPECT_EQ(expression.GetMatchLength(), std::max(c.length, 0)) << c.pattern << " " << c.text;
    }
}

TEST(RegExp, RefusesWhatIsNoPatternAndKeepsTheOldOne) {
    CRegExp expression;
    ASSERT_TRUE(expression.Compile("(a)(b)(c)(d)(e)(f)(g)(h)(i)"));
    for (const char* pattern : {"*a", "a**", "(*)", "(a*)*", "^*", "[z-a]", "[ab", "(ab", "ab)", "ab\\", "(a)(b)(c)(d)(e)(f)(g)(h)(i)(j)"})
        EXPECT_FALSE(expression.Compile(pattern)) << pattern;
    EXPECT_TRUE(expression.MatchAt("abcdefghi"));
}

TEST(RegExp, SearchesAndFillsTemplates) {
    CRegExp expression;
    EXPECT_EQ(expression.Search("abc"), -1);
    EXPECT_FALSE(expression.Substitute("&"));
    expression.Compile("b+");
    EXPECT_EQ(expression.Search("aabbb"), 2);
    EXPECT_EQ(expression.GetMatchLength(), 3);
    EXPECT_EQ(expression.Substitute("<&>"), "<bbb>");
    EXPECT_EQ(expression.Substitute("\\1"), "");
    expression.Compile("(a|b)+-(.*)");
    EXPECT_EQ(expression.Search("xaab-cd"), 1);
    EXPECT_EQ(expression.Substitute("\\2 \\1 \\& \\\\ \\x"), "cd b & \\ \\x"); // a repeated group tells of its last round
    expression.Compile("x*");
    EXPECT_EQ(expression.Search("abc"), 0);
}

TEST(RegExp, ALongTextDoesNotExhaustTheStack) {
    CRegExp expression;
    expression.Compile("(a|b)*$");
    EXPECT_FALSE(expression.MatchAt(std::string(1000000, 'a')));
}

} // namespace

TEST(RegExp, APatternThatBranchesAtEveryLetterEnds) {
    CRegExp expression;
    ASSERT_TRUE(expression.Compile("(a|.)*x"));
    EXPECT_FALSE(expression.MatchAt(std::string(200, 'a')));
    EXPECT_TRUE(expression.MatchAt(std::string(200, 'a') + "x"));
}
