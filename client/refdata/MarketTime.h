// Data-manager times are seconds in UTC; those of the library are U.S. Eastern.
#pragma once
#include "ECommon/ETime.h"

ETime UtcToMarket(int64_t utc, bool* oddSecond = nullptr);
int32_t MarketToUtc(ETime time); // as the data manager takes it: its times begin with 1970 and end with 2038
ETime MarketNow();
ETime UtcDateToMarket(int64_t utc); // of daily and longer bars: that date at noon, which lies in or after its session
int32_t MarketDateToUtc(ETime time);
