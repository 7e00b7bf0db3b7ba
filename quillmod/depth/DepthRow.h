// A line of one side of a book: a market maker's quote, an order or a price level, as an exchange delivers it.
#pragma once
#include "quillmod/include/IMarketDepth.h"

#include <string>

class CSuperMontageData final : public IMarketDepthData {
public:
    enum Side { kBid = 0, kAsk = 1 };
    enum Action { kDelete = 0, kAdd = 1, kUpdate = 2, kAddUnmarked = 3 };

    Side side = kBid;
    Action action = kAdd;
    uint32_t sources = 0; // those of its message
    std::string key, display;
    int level = -1; // of books that number their rows; those are sorted by it
    double price = 0;
    int32_t size = 0, time = 0;
    char condition = ' ';
    bool flagA = false, flagB = false;
    char markA = ' ', markB = ' ';
    bool liquidity = false;
    bool inLots = true;   // sizes are counted in hundreds
    int8_t quoteKind = 0; // of a wanted bid or offer

    const char* GetKey() const override { return key.c_str(); }
    const char* GetMarketMaker() const override { return display.c_str(); }
    double GetPrice() const override { return price; }
    int32_t GetSize() const override { return size; }
    int32_t GetTime() const override { return time; }
    char GetCondition() const override { return condition; }
    int8_t GetPriceTick() const override { return m_priceTick; }
    int8_t GetSizeTick() const override { return m_sizeTick; }
    int32_t GetFlagA() const override { return flagA; }
    int32_t GetFlagB() const override { return flagB; }
    bool IsMarkAYes() const override { return markA == 'Y'; }
    bool IsMarkBYes() const override { return markB == 'Y'; }
    bool IsExcluded() const override { return flagA || flagB; }
    bool IsLiquidityRow() const override { return liquidity; }

    void Replace(const CSuperMontageData& newer);        // and notes whether price and size went up or down
    bool IsBefore(const CSuperMontageData& other) const; // the farthest price comes first, the best one last

private:
    int8_t m_priceTick = 0, m_sizeTick = 0;
};
