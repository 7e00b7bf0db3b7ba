// Ticks in order of time and how they read as records. Older ticks come in front, so numbers may be negative; at first 0 is the newest.
#pragma once
#include "client/include/ETrade.h"

#include <deque>
#include <string>
#include <vector>

enum TickField : int16_t { // hosts count on this order
    kTickTime,
    kTickSeconds,
    kTickFlags,
    kTickCodes, // 0 trade, 1 bid, 2 best bid, 3 ask, 4 best ask
    kTickIndicator,
    kTickPriceType,
    kTickExchange,
    kTickPrice,
    kTickSize,
    kTickTrade, // the whole tick
    kTickFieldCount
};

class TickRecords {
public:
    bool IsEmpty() const { return m_ticks.empty(); }
    int32_t GetFirst() const { return m_first; }
    int32_t GetLast() const { return m_first + int32_t(m_ticks.size()) - 1; }
    const ETrade* Find(int32_t record) const; // null outside

    void Append(const ETrade& tick) { m_ticks.push_back(tick); }
    void Prepend(const std::vector<ETrade>& older) { // in order of time
        m_ticks.insert(m_ticks.begin(), older.begin(), older.end());
        m_first -= int32_t(older.size());
    }
    // Puts these in place of all behind the first `kept`. The newest that was there keeps its number.
    void Replace(size_t kept, const std::vector<ETrade>& ticks);
    int32_t GetIndex(ETime time, bool* approximate) const; // the last tick at or before a time

    static const char* GetFieldName(int16_t field); // "" for none
    static int16_t FindField(const char* name);     // -1 unknown
    bool GetDWord(int32_t record, int16_t field, uint32_t* out) const;
    bool GetDouble(int32_t record, int16_t field, double* out) const;
    std::optional<std::string> GetText(int32_t record, int16_t field) const;

private:
    std::deque<ETrade> m_ticks;
    int32_t m_first = 0;
};
