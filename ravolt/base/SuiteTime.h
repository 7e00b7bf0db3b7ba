// The time by which the suite goes: the market's, or that of the zone which the user has chosen.
#pragma once
#include <string>

bool HasOwnTimeZone();  // the user's choice
void ShowTimesInZone(); // that of the preferences

struct SuiteTime {
    int year = 0, month = 0, day = 0;
    std::string clock; // "10:43:56 EST", "16:43:56 (GMT+01:00)"
};
SuiteTime GetSuiteTime();
