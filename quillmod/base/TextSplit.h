// Cutting texts at delimiters, and symbols into root, contract and endings.
#pragma once
#include <string>
#include <string_view>
#include <vector>

// Appends the runs between delimiters; several delimiters count as one, and none gives an empty text.
void SplitTokens(std::string_view text, std::vector<std::string>& out, std::string_view delimiters);

struct SymbolText {
    std::string root;
    std::string base;                      // root and dash part
    std::string full;                      // base and equals part
    std::string dash;                      // from "-" on
    std::string equals;                    // from "=" on
    char first = 0, second = 0, third = 0; // behind the blank; the first two only together
    bool hasTwo = false, hasThird = false;
};
SymbolText SplitSymbolText(std::string_view symbol); // empty for texts of 64 characters and more
