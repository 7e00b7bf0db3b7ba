// Data-manager times are seconds in UTC; those of the library are U.S. Eastern.
#pragma once
#include "ECommon/ETime.h"

ETime UtcToMarket(int64_t utc, bool* oddSecond = nullptr);
int64_t MarketToUtc(ETime time);
ETime MarketNow();
ETime UtcDateToMarket(int64_t utc); // of daily and longer bars: that date at noon, which lies in or after its session
int64_t MarketDateToUtc(ETime time);
