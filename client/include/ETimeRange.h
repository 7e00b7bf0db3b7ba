// Which part of a series a request asks for.
#pragma once
#include "ECommon/ETime.h"

#include <string>

struct ETimeRange {
    enum { ETRT_NRECS = 0, ETRT_RANGE = 1 };
    int32_t type = ETRT_NRECS;
    ETime eTime0;      // the anchor: record 0 is the bar of this time
    ETime eTimeA = 10; // begin of a range, else a number of records
    ETime eTimeZ;      // end

    void SetTime0(ETime time) { eTime0 = time; }
    std::string ToString() const;
};
