// The opening times of an input's records, by their index in the columns. Bars have times beyond both ends of their data, ticks don't.
#pragma once
#include "client/indicators/TradingDays.h"

#include <cstddef>
#include <optional>

class TRecordSet;

using Index = ptrdiff_t;

class Timeline {
public:
    Timeline(const TRecordSet& set, int32_t firstRecord, TradingDays& days) : m_set(set), m_firstRecord(firstRecord), m_days(days) {}

    std::optional<ETime> At(Index i) const;
    Index FirstAt(ETime time) const; // the first record that opens at or after the time
    // The end of the records from `begin` on that open before the time: at least begin + 1, at most `end`.
    Index EndBefore(ETime time, Index begin, Index end) const;

    const TradingDay& DayOf(ETime time) const { return m_days.Find(time); } // until the next call
    ETime StartOfDay(ETime time) const { return DayOf(time).begin; }
    ETime StartOfWeek(ETime time) const; // of the trading day's: Sunday, 0:00
    // The first record of the period that lies `periods` before that of record i; only periods with records count. Where the times
    // end before that, a record some way beyond them.
    Index StartOfPeriod(Index i, int periods, ETime (Timeline::*periodStart)(ETime) const) const;

private:
    const TRecordSet& m_set;
    int32_t m_firstRecord;
    TradingDays& m_days;
};
