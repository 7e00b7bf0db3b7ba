#include "client/include/RecordSpan.h"

#include "client/include/TRecordSet.h"
#include "client/operators/TimedOperator.h"

std::optional<RecordSpan> LoadedRecords(const TRecordSet& set) {
    const TimedOperator* source = set.GetOperator();
    if (!source || !source->GetDataCount()) return {};
    return RecordSpan{source->GetDataFirst() - set.GetOffset(), source->GetDataLast() - set.GetOffset()};
}

int32_t LeadOf(const TRecordSet& set) { return set.GetOperator() ? set.GetOperator()->GetLead() : 0; }
