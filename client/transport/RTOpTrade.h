// A store of trades. RTOpTradeC keeps every field, RTOpTraceC the thinned trace that bars are made of.
#pragma once
#include "client/include/ETrade.h"
#include "platform/core/include/File.h"

#include <memory>
#include <span>

struct BASFilter;

struct ReceivedBuffer { // a stored block as it came, with the times that its message told
    const uint8_t* data;
    uint32_t length;
    ETime first, last;
};

// What a store doesn't keep is reported and reads as 0.
class RTOpTrade {
public:
    enum Kind { Trades = 0, Traces = 2 };
    virtual ~RTOpTrade() = default;
    virtual int GetKind() const = 0;
    virtual std::unique_ptr<RTOpTrade> CreateEmpty() const = 0;
    virtual bool IsCompressed() const { return true; }
    virtual ETime GetFirstETime() const = 0; // 0 when empty
    virtual ETime GetLastETime() const = 0;
    virtual ETime GetETimeMinutes(int32_t i) const;
    virtual uint32_t GetMinutes(int32_t i, uint8_t* seconds = nullptr) const = 0;
    virtual ETime GetETime(int32_t i) const;
    virtual int32_t GetNItems() const = 0;
    virtual uint32_t GetMemSize(bool flag) const = 0;

    virtual bool LoadFromBuffer(const ReceivedBuffer& buffer) = 0;
    virtual void Save(CFile& out) const = 0;
    virtual bool Load(CFile& in) = 0;
    virtual void RemoveAll() = 0;
    virtual void Compact() = 0;

    virtual void GetRecord(ETrade& out, int32_t i) const = 0;
    virtual void SetRecord(const ETrade& trade, int32_t i) = 0;
    virtual int32_t AddRecord(const ETrade& trade) = 0;
    virtual void AddRange(const RTOpTrade& source, int32_t first, int32_t last, const BASFilter* filter) = 0; // last -1: to the end
    virtual bool CompareRecords(const RTOpTrade& other) const = 0;
    virtual bool GetTrace(ETrade& out, int32_t i) const; // false: no record that a price trace shows
    virtual uint16_t GetFlags(int32_t i) const = 0;
    virtual void SetFlags(int32_t i, uint16_t flags);
    virtual uint8_t GetIndc(int32_t i) const;
    virtual uint32_t GetIndc_Container(int32_t i) const;
    virtual uint32_t GetCoExg(int32_t i) const;
    virtual int32_t GetPrice(int32_t i) const;
    virtual uint8_t GetPriceType(int32_t i) const;
    virtual uint32_t GetSize(int32_t i) const;
    virtual uint8_t GetSeconds(int32_t i) const;
    virtual void SetPriceType(int32_t i, uint8_t type);
    virtual void SetPrice(int32_t i, int32_t price);

    // The record of that time, or the first one after it; -1 before the first, the count after the last.
    int32_t SearchTime(uint32_t minutes, uint8_t seconds) const;
};

std::unique_ptr<RTOpTrade> MakeTradeStore(int kind);
