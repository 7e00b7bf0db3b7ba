// Single values of the data manager's quotes, in the terms of this library.
#pragma once
#include "ECommon/ETime.h"
#include "quillmod/include/IQuote.h"

#include <string>
#include <vector>

struct QuoteTime { // with the second that an ETime cannot tell
    ETime time;
    bool odd = false;
    explicit operator bool() const { return time != ETime(); }
    bool operator==(const QuoteTime&) const = default;
};

std::string DataManagerSymbol(const char* user); // as it is subscribed there, without the mark of delayed data
std::vector<std::string> ContractNames(const char* user, const std::string& title); // that, and "O:IBM 27A100" for the title of "IBM AT"
uint8_t PriceTypeOfBaseCode(char code);
bool GetQuotePriceType(const IQuote& quote, uint8_t& type); // false as long as the quote doesn't know it
std::string GetQuoteText(const IQuote& quote, IQuote::EFIELD field);
std::string GetQuoteTitle(const IQuote& quote);                  // an option's is the same whichever of its names was asked for
int32_t GetQuoteLong(const IQuote& quote, IQuote::EFIELD field); // 0 when it has none
QuoteTime GetQuoteTime(const IQuote& quote, IQuote::EFIELD field);
int32_t TimeOfLastPrice(const IQuote& quote); // in UTC
uint8_t GetQuoteDelay(const IQuote& quote);   // minutes
