// Currencies by number, as the client library tells that of a symbol.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

constexpr uint16_t kNoCurrency = 1; // 0: not known yet

uint16_t CurrencyCode(std::string_view letters); // "USD", "CHF"
std::string CurrencyName(uint32_t code);         // "$US", "CHF"; "" for a number that no currency has
