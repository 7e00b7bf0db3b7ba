#include "client/indicators/Timeline.h"

#include "client/include/TRecordSet.h"

#include <algorithm>

std::optional<ETime> Timeline::At(Index i) const {
    const int64_t record = m_firstRecord + i;
    uint32_t time;
    if (record != int32_t(record) || !m_set.GetETime(int32_t(record), TRecordSet::OpenTime, &time)) return std::nullopt;
    return time;
}

Index Timeline::FirstAt(ETime time) const {
    // The set answers with a neighbour, and several ticks may share a time.
    Index i = Index(m_set.GetIndex(time.GetValue(), nullptr)) - m_firstRecord;
    if (At(i).value_or(time) < time) {
        do ++i;
        while (At(i).value_or(time) < time);
    } else {
        while (At(i - 1) >= time) --i;
    }
    return i;
}

Index Timeline::EndBefore(ETime time, Index begin, Index end) const {
    return begin + 1 >= end ? end : std::clamp(FirstAt(time), begin + 1, end);
}

ETime Timeline::StartOfWeek(ETime time) const {
    const ETime date = DayOf(time).date;
    return date - ETime(uint32_t(date.GetDayOfWeek()) * ETime::kDay);
}

Index Timeline::StartOfPeriod(Index i, int periods, ETime (Timeline::*periodStart)(ETime) const) const {
    constexpr Index kStepIntoTheUnknown = 400;
    std::optional<ETime> time = At(i);
    if (!time && !At(0)) return i; // a number has no times, and as many records as anybody asks for
    for (; time && periods >= 0; --periods) {
        i = std::min(i, FirstAt((this->*periodStart)(*time)));
        time = At(i - 1);
    }
    return time ? i : std::min<Index>(i, 0) - kStepIntoTheUnknown;
}
