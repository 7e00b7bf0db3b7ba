// Which price type the data manager's prices of a symbol have.
#pragma once
#include <cstdint>

class IQuote;

uint8_t PriceTypeOfBaseCode(char code);
bool GetQuotePriceType(const IQuote& quote, uint8_t& type); // false as long as the quote doesn't know it
