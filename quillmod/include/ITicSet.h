// Single trades and quotes of a symbol, and the series that hold them. Times are seconds since 1970 UTC.
#pragma once
#include "quillmod/include/CID.h"
#include "quillmod/include/ILock.h"

// Prices of a trade and of a quote share their storage: ask IsTrade first. Text getters cut at the buffer's length.
class ITic {
public:
    virtual int IsQuote() const = 0;
    virtual int IsTrade() const = 0;
    virtual int32_t GetTime() const = 0;
    virtual int32_t GetIdTime() const = 0;
    virtual int IsFormT() const = 0;
    virtual int HasTypeBits() const = 0;
    virtual int TestFlag12() const = 0;
    virtual int TestFlag13() const = 0;
    virtual int TestFlag24() const = 0;
    virtual int TestFlag25() const = 0;
    virtual int TestFlag8() const = 0;
    virtual int TestFlag9() const = 0;
    virtual int TestFlag10() const = 0;
    virtual int TestFlag11() const = 0;
    virtual double GetBid() const = 0;
    virtual double GetAsk() const = 0;
    virtual int32_t GetBidSize() const = 0;
    virtual int32_t GetAskSize() const = 0;
    virtual void GetAskExchg(char* buffer, int length) const = 0;
    virtual void GetBidExchg(char* buffer, int length) const = 0;
    virtual void GetAskCode(char* buffer, int length) const = 0;
    virtual void GetBidCode(char* buffer, int length) const = 0;
    virtual double GetPrice() const = 0;
    virtual int32_t GetTradeSize() const = 0;
    virtual int32_t GetTotalVolume() const = 0;
    virtual void GetTradeExchg(char* buffer, int length) const = 0;
    virtual void GetTradeCode(char* buffer, int length) const = 0;
    virtual int IsCIDApplied() const = 0;
    virtual uint8_t GetCIDType() const = 0; // bits of CID::Type
    virtual CID::Id* GetCID(CID::Id* out) const = 0;
    virtual uint32_t GetFlags() const = 0;

protected:
    ~ITic() = default;
};

// Index 0 is the oldest tick. A tick stays valid until the set changes: lock the set meanwhile.
class ITicSet : public ILock {
public:
    explicit ITicSet(int threadModel) : ILock(threadModel) {}
    ITicSet(const ITicSet&) = delete;
    ITicSet& operator=(const ITicSet&) = delete;

    virtual const char* GetSymbol() const = 0;
    virtual int GetCount() const = 0;
    virtual ITic* GetTic(int index) const = 0;                     // null outside the series
    virtual int RequestTicsBefore(int32_t endTime, int count) = 0; // both requests: 0 while another one is pending
    virtual int RequestTicsFrom(int32_t startTime) = 0;
    virtual int IsMoreAvailable() const = 0;
    virtual void ShrinkToTime(int32_t time, bool release) = 0; // keeps what is at or after the time
    virtual void ShrinkToCount(uint32_t count, bool release) = 0;
    virtual int32_t GetLastTime() const = 0; // both times: 0 when empty
    virtual int32_t GetFirstTime() const = 0;
    virtual int IsComplete() const = 0;
    virtual int GetLastError() const = 0;
};

class ITicListener {
public:
    virtual void OnTicBackFill(ITicSet* set) = 0;
    virtual void OnTicBackFillComplete(ITicSet* set) = 0;
    virtual void OnTicUpdate(ITicSet* set, ITic* tic) = 0; // the tick lives for this call only
    virtual void OnTicError(ITicSet* set, int code) = 0;
    virtual void OnTicCID(ITicSet*, int /*index*/, CID::IEvent*) {}
    virtual void OnUnderlyingChanged(ITicSet*) {}

protected:
    ~ITicListener() = default;
};

// Setters answer the object, for chaining. Start time and count exclude each other, trades only and quotes only too. In real time an end
// of 0 is now.
class ITicSubscriptionOptions {
public:
    virtual ~ITicSubscriptionOptions() = default;
    virtual int32_t GetStartTime() const = 0;
    virtual ITicSubscriptionOptions& SetStartTime(int32_t time) = 0;
    virtual int32_t GetEndTime() const = 0;
    virtual ITicSubscriptionOptions& SetEndTime(int32_t time) = 0;
    virtual int GetTicCount() const = 0;
    virtual ITicSubscriptionOptions& SetTicCount(int count) = 0;
    virtual ITicSubscriptionOptions& SetHourMinute(int hour, int minute) = 0;
    virtual int GetHour() const = 0;
    virtual int GetMinute() const = 0;
    virtual int GetRealTime() const = 0;
    virtual ITicSubscriptionOptions& SetRealTime(int on) = 0;
    virtual int GetFilter() const = 0;
    virtual ITicSubscriptionOptions& SetFilter(int on) = 0;
    virtual int GetFormT() const = 0;
    virtual ITicSubscriptionOptions& SetFormT(int on) = 0;
    virtual int GetTradesOnly() const = 0;
    virtual ITicSubscriptionOptions& SetTradesOnly(int on) = 0;
    virtual int GetQuotesOnly() const = 0;
    virtual ITicSubscriptionOptions& SetQuotesOnly(int on) = 0;
    virtual uint8_t GetAdjust() const = 0;
    virtual ITicSubscriptionOptions& SetAdjust(uint8_t on) = 0;
    virtual uint8_t GetCID() const { return 1; } // identities, by which corrections find their tick
    virtual ITicSubscriptionOptions& SetCID(uint8_t) { return *this; }
};

class ITicSetPlugin {
public:
    virtual int CanHandleSymbol(const char* symbol) = 0;
    virtual ITicSet* SubscribeTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) = 0;
    virtual int UnsubscribeTics(ITicSet* set, ITicListener* listener) = 0; // not 0: the set was the plug-in's own

protected:
    ~ITicSetPlugin() = default;
};
