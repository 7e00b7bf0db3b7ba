// What a new alert begins with: Frame().AskNewAlarm({.symbol = "XYZ"}).
#pragma once
#include "client/include/SnapshotIds.h"

#include <string>

class CWnd;

struct AlarmPreset {
    std::string symbol;
    int16_t field = Snap::Last;
    std::string target;     // as a user would type it
    bool atOrBelow = false; // the dialog's first choice
    bool ask = true;        // false: it is added without the dialog, and the target's side of the present value decides
    CWnd* parent = nullptr;
};
