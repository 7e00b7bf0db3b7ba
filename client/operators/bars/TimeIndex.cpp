#include "client/operators/bars/TimeIndex.h"

#include "client/operators/SessionServices.h"
#include "client/operators/TimedOperator.h"

bool TimeIndex::Init(const OpRequest& request, SessionServices& session) {
    OpRequest calendar = request;
    calendar.SetType(OP_TIMEBINS);
    m_set.reset(session.CreateTRecordSetFromExpr(calendar, TRecordSet::WholeIndex));
    return m_set && m_set->Init(0, 0) != 0;
}

int32_t TimeIndex::GetIndex(ETime time, bool* approximate) const {
    if (approximate) *approximate = false;
    TimedOperator* calendar = Calendar();
    return calendar ? calendar->GetIndex(time, approximate) : 0;
}

bool TimeIndex::GetETime(int32_t record, int16_t which, uint32_t* out) const {
    const TimedOperator* calendar = Calendar();
    return calendar && calendar->GetRecDWord(record, which, out);
}
