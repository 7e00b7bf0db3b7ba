// The manager as its feeds and their quotes see it: whom they tell what has arrived.
#pragma once
#include "quillmod/base/ManagerServices.h"

class FeedPool;
struct PriceFormatOptions;

class FeedOwner : public ManagerServices {
public:
    virtual void RegisterFeedPool(FeedPool* pool) = 0; // both: for the data-access library's callbacks
    virtual void UnregisterFeedPool(FeedPool* pool) = 0;
    virtual void NotifyFeedConnected(IFeed* feed, int code) = 0;
    virtual void NotifyFeedRetry(IFeed* feed, int code) = 0;
    virtual void NotifyFeedDisconnected(IFeed* feed, int code) = 0;
    virtual void NotifyFeedEntitlements(IFeed* feed, int list) = 0;
    virtual void CountNotification() = 0;
    virtual void CountMessage() = 0;
    virtual void CountEmptyDrain() = 0;

    virtual const PriceFormatOptions& GetPriceFormatOptions() const = 0;
    virtual void RemoveQuoteUpdates(const IQuote* quote, const IQuoteListener* listener) = 0; // that wait among the deferred calls
    virtual void NotifyGlobalQuoteListeners(IQuote* quote) = 0;
    virtual bool HasUnrequestedQuoteHandler() const = 0;
    virtual IQuoteListener* OnUnrequestedQuote(IQuote* quote) = 0;
    virtual void DeliverPing(const char* text) = 0;
};
