// The symbols of a text that was copied in another program: a list with one on each line, one that is parted by commas, semicolons or tabs,
// or a table with a column of them.
#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct PastedSymbols {
    std::vector<std::string> lines; // one for each row of the sheet: a symbol, "#divider", or nothing
    std::vector<std::string> leftOut;
    bool hasFormulas = false; // among those left out; they have no quote
};

bool IsAmount(std::string_view text);          // a position or a price, also as "1,500" or "$40.11"
bool LooksLikeSymbol(const std::string& text); // by its form alone
bool IsOrder(const std::string& text);         // "buy more"
bool IsSentence(const std::string& text);
bool IsHeadline(const std::string& line);                                   // as the news program copies it
bool IsSymbolHeading(const std::string& text);                              // of a table's column
std::optional<size_t> FindHeadedColumn(std::span<const std::string> heads); // the one with the symbols
bool GoesOnBehindSemicolon(std::string_view symbol);                        // as the current contract of a future, which is written %ES;5e
std::string FirstNames(std::span<const std::string> names);                 // " A, B.", and of many only some
PastedSymbols ReadPastedSymbols(std::span<const std::string> lines);
