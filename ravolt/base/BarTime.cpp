#include "ravolt/base/BarTime.h"

#include "ECommon/EPrice.h"

ETime ShownTimeOf(const TRecordSet& set, int32_t record) {
    const uint32_t interval = set.GetIntervalDWord();
    const bool day = interval == ETime::kDaily; // Monday's session may open on Sunday evening
    uint32_t time = 0;
    if (!set.GetETime(record, day ? TRecordSet::CloseTime : TRecordSet::OpenTime, &time)) return {};
    if (interval < ETime::kDaily) return ToDisplayTime(time);
    return ETime(day ? time - 1 : time).GetDate();
}
