// Finds the record of a time and the time of a record, over the calendar of bins that equal intervals and trading hours share.
#pragma once
#include "client/include/TRecordSet.h"

#include <memory>

class OpRequest;
class SessionServices;

class TimeIndex {
public:
    // Of the request count its interval, its trading hours and, for a new calendar, its start time.
    bool Init(const OpRequest& request, SessionServices& session);
    int32_t GetIndex(ETime time, bool* approximate = nullptr) const;   // approximate: no bin holds the time, this one ended before it
    bool GetETime(int32_t record, int16_t which, uint32_t* out) const; // TRecordSet::TimeKind; any record

private:
    TimedOperator* Calendar() const { return m_set ? m_set->GetOperator() : nullptr; }
    std::unique_ptr<TRecordSet> m_set; // keeps the calendar alive
};
