// Symbols have a user form (NYSE:IBM), an internal one (exchange code, then the symbol) and an official one ("=" and the internal form).
// With the Zentrik service as primary the session's exchange table rules, else the built-in one.
#pragma once
#include <cstdint>
#include <string>

namespace Symbology {

bool UserSymbolToInternalSymbol(const char* user, std::string& internal, int exchangeLength = 0);
std::string InternalSymbolToUserSymbol(const char* internal); // "" for null, empty and unknown forms
std::string PlainSymbolToUserSymbol(const char* plain);       // an older form without a code

uint16_t ExgCodeFromExgName(const char* name); // 55 when unknown
std::string ExgCodeToName(uint16_t code);      // "NULL" without one
std::string ExgCodeToAbbr(uint16_t code);      // "" without one
uint16_t GetExgCode(const char* internal);
uint16_t GetRegion(uint16_t code);
uint16_t codeToIndex(uint16_t code);
uint16_t EnsureExchangePresence(const char* name, uint16_t number1, uint16_t number2);

// The colon that ends an exchange's prefix, or npos. That of an option ("O:IBM 12A100") or a spread ("ES H2:M2") ends none.
size_t FindPrefixColon(std::string_view text);
void SplitExchangeAndSymbol(const std::string& text, std::string& exchange, std::string& symbol);
// "IBMNYSE:MSFT", where IBM was typed in front of what stood there: neither of them is meant for sure.
bool HasTextBeforeExchange(const std::string& text, const std::string& exchange);
int EndsWithNoCase(const std::string& text, const std::string& suffix); // where the suffix begins, or -1

std::string CharToText(uint8_t character);
std::string InternalSymbolToText(const char* internal);
std::string OfficialSymbolToText(const char* official);

} // namespace Symbology
