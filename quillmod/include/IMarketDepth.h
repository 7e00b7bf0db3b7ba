// The order book of one symbol: a bid and an ask side of rows, the best price last. Read it under its lock.
#pragma once
#include "quillmod/include/ILock.h"

#include <cstdint>

class IMarketDepthData {
public:
    virtual const char* GetKey() const = 0; // no other row of its side has it
    virtual const char* GetMarketMaker() const = 0;
    virtual double GetPrice() const = 0;
    virtual int32_t GetSize() const = 0;
    virtual int32_t GetTime() const = 0; // seconds since 1970 UTC
    virtual char GetCondition() const = 0;
    virtual int8_t GetPriceTick() const = 0; // this and the next: 1 up, -1 down
    virtual int8_t GetSizeTick() const = 0;
    virtual int32_t GetFlagA() const = 0;
    virtual int32_t GetFlagB() const = 0;
    virtual bool IsMarkAYes() const = 0;
    virtual bool IsMarkBYes() const = 0;
    virtual bool IsExcluded() const = 0; // a row that isn't to be shown
    virtual bool IsLiquidityRow() const = 0;

protected:
    ~IMarketDepthData() = default;
};

class IMarketDepth : public ILock {
public:
    using ILock::ILock;
    virtual int GetBidCount() const = 0;
    virtual int GetAskCount() const = 0;
    virtual const IMarketDepthData* GetBid(int index) const = 0; // both: null outside the list
    virtual const IMarketDepthData* GetAsk(int index) const = 0;
    virtual const char* GetSymbol() const = 0;
};

class IMarketDepthListener {
public:
    virtual void OnMarketDepthUpdate(IMarketDepth* book) = 0;

protected:
    ~IMarketDepthListener() = default;
};
