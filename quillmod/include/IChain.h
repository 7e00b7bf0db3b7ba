// Option chains: the contracts behind one request, each told to every listener once, however late it joins.
#pragma once
#include "quillmod/include/ILock.h"

class IChain;
class IQuote;
class IQuoteListener;

// What RequestOptionChain asks for.
enum ChainKind {
    kChainOptionList = 0,  // of a stock, by OnChainItem
    kChainOptionRoots = 1, // the same, asked for by the roots of their names
    kChainFutures = 2,     // of a root such as "ES"; these and the next ones by OnChainItemQuote alone
    kChainFutureOptions = 3,
    kChainSpreads = 4,
    kChainRolled = 5, // "#RS", "#RSW" and "#RSCW"
    kChainRolledWeekly = 6,
    kChainRolledContinuous = 7,
    kChainRegional = 8 // a stock's exchanges, by both
};

class IChainItem : public ILock {
public:
    using ILock::ILock;
    virtual const char* GetUnderlying() const = 0;
    virtual const char* GetSymbol() const = 0;
    virtual const char* GetOptionCode() const = 0; // this one and the next two: null when not known
    virtual const char* GetExpiration() const = 0;
    virtual const char* GetExtraText() const = 0;
    virtual const char* GetUnderlyingText() const = 0;
    virtual int IsPut() const = 0;
    virtual int IsCall() const = 0;
    virtual double GetStrike() const = 0;
    virtual double GetItemPrice() const = 0;
    virtual const char* GetClassCode() const { return nullptr; }
};

class IChain : public ILock {
public:
    using ILock::ILock;
    virtual const char* GetText() const = 0;
    virtual int GetItemCount() const = 0;
    virtual IChainItem* GetItem(int index) const = 0; // null outside the list
    virtual int GetKind() const = 0;
};

class IChainListener {
public:
    // Answers who wants to follow the item's own quote, or null.
    virtual IQuoteListener* OnChainItemQuote(IChain* chain, IChainItem* item, IQuote* quote) = 0;
    virtual void OnChainItem(IChain* chain, IChainItem* item) = 0;
    virtual void OnChainComplete(IChain* chain) = 0;
    virtual void OnChainError(IChain*, const char* /*text*/) {}

protected:
    ~IChainListener() = default;
};
