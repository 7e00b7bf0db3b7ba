// Which ticks a request wants: kinds, a minimum size, up to 20 exchanges, a price range.
#pragma once
#include "client/include/ETrade.h"
#include "platform/core/include/Bytes.h"

#include <array>

struct BASFilter {
    int32_t FilterByType = 0;
    int32_t FilterBids = 0, FilterAsks = 0, FilterTrades = 0, FilterInfo = 0; // not 0: keep them
    uint32_t MinVolume = 0;
    std::array<std::array<char, 4>, 20> exchanges{}; // names, padded with zeros
    int32_t Filtered = 0;                            // the price range applies
    float MinPrice = 0, MaxPrice = 0;
    int16_t nExchanges = 0;

    void Clear() { *this = {}; }
    void Parse(const char* parameters);
    bool IsFilteredOut(uint16_t flags, uint32_t size, uint32_t exchange, int32_t price, uint8_t priceType) const;
    bool IsFilteredOut(const ETrade& trade) const {
        return IsFilteredOut(trade.wFlags, trade.dwSize, trade.dwCoExg, trade.lPrice, trade.yPriceType);
    }
    bool IsExchangeExcluded(uint32_t exchange) const;

    int GetMsgSize() const { return 19 + 4 * nExchanges; }
    void WriteMsg(ByteWriter& out) const;
    bool ReadMsg(ByteReader& in);

    std::string GetKeyText() const; // equal for filters that let the same ticks through
    std::string GetDescription() const;
};
