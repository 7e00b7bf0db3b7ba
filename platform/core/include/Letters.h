// Letters that code page 1252 lacks. Program text spells each in four bytes, and one beyond UTF-16's first plane in eight, the first of
// which the code page leaves free. Conversions bring them back as they were, and every other 8-bit text, too.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

constexpr char kSpelling[] = {'\x90', '\x9D'};
constexpr bool IsSpelling(char c) { return c == kSpelling[0] || c == kSpelling[1]; }

size_t SpelledLength(std::string_view text);
inline size_t LetterLength(std::string_view text) { return IsSpelling(text[0]) ? SpelledLength(text) : 1; } // of its first one, in bytes
std::string_view WholeLetters(std::string_view text, size_t most); // what fits into so many bytes: a spelled letter is no use in part

std::string LetterOf(uint32_t character);     // of WM_CHAR: a byte of program text, or the UTF-16 unit of a letter that has none
bool HasForeignLetter(std::string_view text); // one that no symbol has, such as "\xF6"
// Of a symbol or a number: Turkish keyboards put a dot on the capital I and take it from the small one, and Japanese ones write letters
// and digits as wide as theirs.
std::string WithPlainLetters(std::string text);

std::string DecodeText(std::string_view bytes); // of a file from anywhere: UTF-8 when all of it is, else 8-bit text
