// What a new alert begins with: Frame().AskNewAlarm({.symbol = "XYZ"}).
#pragma once
#include "client/include/SnapshotIds.h"

#include <string>

struct AlarmPreset {
    std::string symbol;
    int16_t field = Snap::Last;
    std::string target;          // as a user would type it
    bool isPresentValue = false; // the target, which then follows the field that he chooses
    bool atOrBelow = false;      // the dialog's first choice
    // False: it is added without the dialog, unless the same one waits already; the target's side of the present value decides.
    bool ask = true;
    int32_t lastDay = 0; // of the contract that is meant, as LastDay keeps it; by now the symbol may name the next one
};
