// What a stock's splits make of one share that was held on the earlier day, until the later one. 1 without a split.
#pragma once
#include "ECommon/ETime.h"

#include <string>

double SharesForOne(const std::string& symbol, ETime held, ETime day);
