// What a new alert begins with: Frame().AskNewAlarm({.symbol = "XYZ"}).
#pragma once
#include "client/include/SnapshotIds.h"

#include <string>

class CWnd;

struct AlarmPreset {
    // Whether the target's side of the present value decides between "at or above" and "at or below", whatever the dialog says.
    enum class Side { kNever, kForLast, kAlways };

    std::string symbol;
    int16_t field = Snap::Last;
    std::string target; // as a user would type it
    bool atOrBelow = false;
    Side sideDecides = Side::kNever;
    bool ask = true; // false: it is added without the dialog
    CWnd* parent = nullptr;
};
