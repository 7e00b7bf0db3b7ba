// The forms of stock-option names that the plug-ins tell apart, beside those of the symbol parser.
#pragma once
#include <optional>
#include <string>
#include <string_view>

bool IsOptionCode(std::string_view text);   // "IBM AT": the letters of month and strike
bool IsDatedOption(std::string_view text);  // "O:IBM 08A100"
bool IsParsedOption(std::string_view text); // one of the two other forms, as far as the parser reads them

std::string MakeOptionName(std::string_view root, int month, std::string_view strike, char side); // "IBM JAN87.5C"
std::string MakeWholeStrikeName(std::string_view name); // "IBM JAN87C" of the above; any other text stays as it is

// For the whole process: the symbols from which the names for daily bars were made.
void RememberOriginalName(const std::string& converted, const std::string& original);
std::optional<std::string> LookupOriginalName(const std::string& converted);
