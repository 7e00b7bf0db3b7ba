// Alerts.dat: a block with the alerts that the user has not seen fire, and a block with those he has.
#pragma once
#include "ravolt/alerts/Alarm.h"

#include <span>
#include <vector>

struct StoredAlarmSymbol {
    std::string expression, title, contract;
    std::vector<CAlarm> alarms; // without numbers
};

struct StoredAlarms {
    std::vector<StoredAlarmSymbol> symbols; // one may come twice, once for each block
    bool damaged = false;                   // then these are the alerts that could be read
};

StoredAlarms ReadAlarmFile(const std::string& path); // a missing file holds none
[[nodiscard]] bool WriteAlarmFile(const std::string& path, std::span<const CAlarmSymbol* const> symbols);
