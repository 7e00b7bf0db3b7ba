// Times written as a date and a time of day.
#pragma once
#include "ECommon/ETime.h"

inline ETime At(int yyyymmdd, int hours = 0, int minutes = 0) {
    ETime time;
    time.SetYMDFromNumber(yyyymmdd);
    time.SetHMS(hours, minutes, 0);
    return time;
}
