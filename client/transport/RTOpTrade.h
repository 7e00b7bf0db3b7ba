// Trades in columns. RTOpTradeC keeps every field, RTOpTraceC the thinned trace that bars are made of.
#pragma once
#include "client/include/ETrade.h"
#include "client/transport/ZipArray.h"

#include <memory>

struct BASFilter;

struct ReceivedBuffer { // a stored block as it came, with the times that its message told
    std::span<const uint8_t> data;
    ETime first, last;
};

// What a store doesn't keep reads as 0.
class RTOpTrade {
public:
    enum Kind { Trades = 0, Traces = 2 };
    static std::unique_ptr<RTOpTrade> Make(int kind);
    virtual ~RTOpTrade() = default;
    virtual Kind GetKind() const = 0;

    int32_t GetNItems() const { return int32_t(m_minutes.GetNItems()); }
    virtual ETime GetFirstETime() const = 0; // 0 when empty
    virtual ETime GetLastETime() const = 0;
    uint32_t GetMinutes(int32_t i) const { return uint32_t(m_minutes.GetAt(uint32_t(i))); }
    ETime GetETime(int32_t i) const { return GetMinutes(i) * ETime::kMinute + GetSeconds(i) / 2u; }
    virtual uint8_t GetSeconds(int32_t) const { return 0; }
    uint16_t GetFlags(int32_t i) const { return uint16_t(m_flags.GetAt(uint32_t(i))); }
    virtual uint8_t GetIndc(int32_t) const { return 0; }
    virtual uint32_t GetCoExg(int32_t) const { return 0; }
    int32_t GetPrice(int32_t i) const { return m_price.GetAt(uint32_t(i)); }
    uint8_t GetPriceType(int32_t i) const { return uint8_t(m_priceType.GetAt(uint32_t(i))); }
    uint32_t GetSize(int32_t i) const { return uint32_t(m_size.GetAt(uint32_t(i))); }
    // The first record at or after that second; -1 for a time before them all, the count for one behind them.
    int32_t SearchTime(uint32_t minutes, uint8_t seconds) const;
    ETrade GetRecord(int32_t i) const;
    bool GetTrace(ETrade& out, int32_t i) const; // false: no record that a price trace shows

    void SetFlags(int32_t i, uint16_t flags) { m_flags.SetAt(uint32_t(i), flags); }
    void SetPrice(int32_t i, int32_t price) { m_price.SetAt(uint32_t(i), price); }
    void SetPriceType(int32_t i, uint8_t type) { m_priceType.SetAt(uint32_t(i), type); }
    virtual void SetRecord(const ETrade& trade, int32_t i);
    int32_t AddRecord(const ETrade& trade);
    // Appends records of a store of the same kind; last -1: to its end. Traces take no filter.
    virtual void AddRange(const RTOpTrade& source, int32_t first = 0, int32_t last = -1, const BASFilter* filter = nullptr) = 0;

    virtual void Save(ByteWriter& out) const = 0;
    virtual bool Load(ByteReader& in) = 0; // false for a damaged block; the store is empty then
    virtual bool LoadFromBuffer(const ReceivedBuffer& buffer);
    virtual void RemoveAll();
    virtual void Compact();

protected:
    bool AreColumnsEqual() const; // in length
    void Truncate(uint32_t count);

    ZipArrayDeltaArray m_minutes;
    ZipArrayDictArray m_flags, m_priceType, m_price, m_size;
};

class RTOpTradeC final : public RTOpTrade {
public:
    Kind GetKind() const override { return Trades; }
    ETime GetFirstETime() const override { return GetNItems() ? GetETime(0) : ETime(); }
    ETime GetLastETime() const override { return GetNItems() ? GetETime(GetNItems() - 1) : ETime(); }
    uint8_t GetSeconds(int32_t i) const override { return uint8_t(m_seconds.Get(uint32_t(i))); }
    uint8_t GetIndc(int32_t i) const override { return uint8_t(m_indicators.GetAt(uint32_t(i))); }
    uint32_t GetCoExg(int32_t i) const override { return uint32_t(m_exchange.GetAt(uint32_t(i))); }
    void SetRecord(const ETrade& trade, int32_t i) override;
    void AddRange(const RTOpTrade& source, int32_t first = 0, int32_t last = -1, const BASFilter* filter = nullptr) override;
    void Save(ByteWriter& out) const override;
    bool Load(ByteReader& in) override;
    void RemoveAll() override;
    void Compact() override;

private:
    ZipArray2 m_seconds;
    ZipArrayDictArray m_indicators, m_exchange;
};

// For each minute the first, highest, lowest and last trade; one of them carries the volume.
class RTOpTraceC final : public RTOpTrade {
public:
    Kind GetKind() const override { return Traces; }
    ETime GetFirstETime() const override { return m_first; }
    ETime GetLastETime() const override { return m_last; }
    void SetRecord(const ETrade& trade, int32_t i) override;
    void AddRange(const RTOpTrade& source, int32_t first = 0, int32_t last = -1, const BASFilter* filter = nullptr) override;
    void Save(ByteWriter& out) const override;
    bool Load(ByteReader& in) override;
    bool LoadFromBuffer(const ReceivedBuffer& buffer) override;
    void RemoveAll() override;

    // Thins trades, by the minute, into records from `at` on; answers the place after them.
    int32_t BuildTrace(std::span<const ETrade> trades, int32_t at);

private:
    ETime m_first, m_last;
};
