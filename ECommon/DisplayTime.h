// Times can be shown by the clocks of a place, instead of a fixed offset (EPrice.h). Data times are those of New York's clocks.
#pragma once
#include "ECommon/ETime.h"

#include <ctime>
#include <string>

bool SetDisplayTimeZone(const std::string& place); // "Australia/Sydney"; false, and no change, when the system doesn't know it
int GetTimeZoneShift(ETime time);                  // minutes to add to this data time for display
ETime FromDisplayTime(ETime shown);
int64_t DateForPicker(ETime shown);             // its day in seconds since 1970, which date fields show by the computer's own clock
bool DisplayTime(int64_t utc, std::tm& fields); // false below 0
