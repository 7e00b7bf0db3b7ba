// How many operators of each kind are alive.
#pragma once
#include "platform/core/include/Types.h"

struct OPERATOR_STATISTICS {
    int32_t nTotal = 0, nBar = 0, nDailyBar = 0, nWMQYBar = 0, nSnapshot = 0, nTimeBins = 0, nOther = 0;
};

void GetOperatorStats(OPERATOR_STATISTICS* stats); // all 0 before the first connection
