#include "quillmod/plugins/ticks/TickBasedBar.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

int TickBasedBar::GetMultiplier() const { return ToCoord(intervalValue); }
uint32_t TickBasedBar::GetVolume() const { return uint32_t(std::clamp<int64_t>(volume, 0, UINT32_MAX)); }

bool TickBasedBar::IsSame(const TickBasedBar& other) const {
    const auto same = [](double a, double b) { return std::abs(a - b) < 1e-6; };
    return volume == other.volume && startTime == other.startTime && endTime == other.endTime && same(open, other.open)
           && same(high, other.high) && same(low, other.low) && same(last, other.last);
}
