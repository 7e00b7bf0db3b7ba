// Finds the record of a time and the time of a record, over the calendar of bins that equal intervals and trading hours share.
#pragma once
#include "client/include/TRecordSet.h"

class OpRequest;

class TimeIndex {
public:
    explicit TimeIndex(TimedOperator& owner) : m_owner(owner) {}
    ~TimeIndex();
    TimeIndex(const TimeIndex&) = delete;
    TimeIndex& operator=(const TimeIndex&) = delete;

    bool Init(OpRequest& request, bool ownSet); // request of type 3; ownSet: the owner is the calendar itself
    int32_t GetIndex(ETime time, bool* approximate = nullptr);
    bool GetETime(int32_t record, int16_t which, uint32_t* out); // TRecordSet::TimeKind; any record
    TRecordSet* GetSet() const { return m_set; }

private:
    TimedOperator& m_owner;
    TRecordSet* m_set = nullptr; // owned
    bool m_ownSet = false;
};
