// Makes records of the data manager's ticks. Trades are compared with the quote before them, so the ticks go in in order of time.
#pragma once
#include "client/include/ETrade.h"
#include "quillmod/include/ITicSet.h"

#include <map>
#include <string>
#include <vector>

class TicReader {
public:
    explicit TicReader(uint8_t priceType) : m_priceType(priceType) {}
    void Read(const ITic& tic, std::vector<ETrade>& out); // appends a trade, or a bid and an ask

private:
    using ExchangeText = void (ITic::*)(char* buffer, int length) const;
    uint32_t GetExchange(const ITic& tic, ExchangeText text);
    ETrade Make(const ITic& tic, int flags, double price, int32_t size, ExchangeText exchange);

    uint8_t m_priceType;
    double m_bid = 0, m_ask = 0;
    std::map<std::string, uint32_t, std::less<>> m_exchanges; // codes by their names
};
