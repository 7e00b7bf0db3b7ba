// What the trades of the parabolic SAR are assumed to cost. A cent is the usual setting; where prices have smaller units, as those of
// currencies, it stands for one unit.
#pragma once
#include <algorithm>

constexpr double kUsualTradeCosts = 0.01;

constexpr double TradeCosts(double setting, double priceUnit) {
    return setting == kUsualTradeCosts ? std::min(setting, priceUnit) : setting;
}
