// What a stock's splits since an earlier day do to what the user has entered under a name.
#pragma once
#include "ECommon/ETime.h"

#include <string>

struct SplitSince {
    SplitSince(const std::string& symbol, ETime before, ETime day);
    static bool IsOption(const std::string& symbol);

    double shares = 1;    // for one of that day's; 1 without a split
    std::string optionOf; // The stock, when the name means another option since. The strikes are others after a split.
};
