// In what a quote counts the values of its fields, where their price types don't tell it.
#pragma once
#include "client/include/SnapshotIds.h"

namespace Snap {

// The money of a whole day.
constexpr bool IsInThousands(int16_t id) {
    return id == ValueAtAsk || id == ValueAtBid || id == DayValue || id == MoneyFlow || id == UpValue || id == DownValue;
}

} // namespace Snap
