// The opening times of an input's records, by their index in the columns. Bars have times beyond both ends of their data, ticks don't.
#pragma once
#include "ECommon/ETime.h"

#include <cstddef>
#include <optional>

class TRecordSet;

using Index = ptrdiff_t;

class Timeline {
public:
    Timeline(const TRecordSet& set, int32_t firstRecord) : m_set(set), m_firstRecord(firstRecord) {}

    std::optional<ETime> At(Index i) const;
    Index FirstAt(ETime time) const; // the first record that opens at or after the time
    // The end of the records from `begin` on that open before the time: at least begin + 1, at most `end`.
    Index EndBefore(ETime time, Index begin, Index end) const;
    // The first record of the period that lies `periods` before that of record i; only periods with records count. Where the times
    // end before that, a record some way beyond them.
    Index StartOfPeriod(Index i, int periods, ETime (*periodStart)(ETime)) const;

private:
    const TRecordSet& m_set;
    int32_t m_firstRecord;
};

ETime StartOfDay(ETime time);
ETime StartOfWeek(ETime time); // Sunday, 0:00
