// What an operator asks of its input beside the expression, and hears of it beside the data.
#pragma once
#include <cstdint>

constexpr char kEndsAtClose[] = "&EndsAtClose"; // else the last bar of a day may run on behind the close, for its full length
constexpr uint32_t kOtherSeries = 1; // as the time of a correction: nothing of what was sent holds, another contract has the name now
