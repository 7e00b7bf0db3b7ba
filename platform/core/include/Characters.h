// The classes of ASCII characters. Unlike <cctype> they heed no locale and take any char, key code or wide character.
#pragma once
#include <string_view>

constexpr bool IsDigit(int c) { return c >= '0' && c <= '9'; }
constexpr bool IsUpper(int c) { return c >= 'A' && c <= 'Z'; }
constexpr bool IsLower(int c) { return c >= 'a' && c <= 'z'; }
constexpr bool IsLetter(int c) { return IsUpper(c) || IsLower(c); }
constexpr bool IsSpace(int c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

constexpr bool StartsWithDigit(std::string_view text) { return !text.empty() && IsDigit(text.front()); }
constexpr bool AllDigits(std::string_view text) { return !text.empty() && text.find_first_not_of("0123456789") == text.npos; }
