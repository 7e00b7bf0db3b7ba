// The current quote of one symbol: up to 256 numbers by their index, of which only those that are there take memory.
#pragma once
#include "client/include/ETrade.h"
#include "platform/core/include/Bytes.h"

#include <array>
#include <bitset>
#include <memory>

using SummaryChanges = std::bitset<256>; // by summary index

class ESummary {
public:
    ESummary() = default;
    ESummary(const ESummary& other) { *this = other; }
    ESummary& operator=(const ESummary& other); // deep
    ESummary(ESummary&&) = default;
    ESummary& operator=(ESummary&&) = default;

    // True when the value is new or another one; then it is marked.
    bool SetField(uint8_t index, int32_t value, SummaryChanges& changed);
    void AddField(uint8_t index, int64_t delta, SummaryChanges& changed); // stays at the largest value
    void SetValue(uint8_t index, int32_t value);                          // marks nothing
    bool GetField(uint8_t index, int32_t* out) const {                    // dozens of times for each quote
        if (!HasField(index)) return false;
        *out = m_chunks[index / 32]->values[index % 32];
        return true;
    }
    bool HasField(uint8_t index) const { return m_chunks[index / 32] && m_chunks[index / 32]->mask >> (index % 32) & 1; }
    void ClearField(uint8_t index, SummaryChanges& changed);
    uint8_t GetChunkMap() const; // a bit for each group of 32 that holds something
    SummaryChanges GetPresent() const;

    void Update(const ETrade& trade, SummaryChanges& changed);
    // Such a trade moves Trade2 to 5.
    static bool IsLastSale(const ETrade& trade) { return trade.wFlags & kTradeLast && !(trade.wFlags & kTradeNoTrace); }
    void StartNewDay(uint32_t date, SummaryChanges& changed); // marks all that was there before, or is now
    void Merge(const ESummary& newer, SummaryChanges& changed);
    bool ConvertPriceType(uint8_t from, uint8_t to); // with every price; false when the summary has another type than `from`
    bool Load(ByteReader& in);                       // false for a damaged one, which is of no use then
    void Save(ByteWriter& out, uint8_t chunks) const;

    uint32_t GetDate() const { return m_date; } // day number
    uint8_t GetPriceType() const { return m_priceType; }
    void SetPriceType(uint8_t type) { m_priceType = type; } // the prices stay as they are
    bool HasWholeUnits() const { return m_flags & 2; }      // of turnover values, else hundredths

private:
    struct Chunk {
        uint32_t mask = 0;
        int32_t values[32] = {};
    };
    Chunk& MakeChunk(size_t i);
    void UpdateQuote(const ETrade& quote, SummaryChanges& changed);
    void UpdateTrade(const ETrade& trade, SummaryChanges& changed);

    std::array<std::unique_ptr<Chunk>, 8> m_chunks;
    uint32_t m_date = 0;
    uint8_t m_flags = 0;
    uint8_t m_priceType = 255;
};
