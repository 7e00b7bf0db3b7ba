// Lines, grounds and texts that stay in the background are mixed from the colours around them.
#pragma once
#include "platform/core/include/Types.h"

constexpr COLORREF MixColors(COLORREF a, COLORREF b, int percentOfB) {
    const auto mix = [&](int from, int to) { return from + (to - from) * percentOfB / 100; };
    return RGB(mix(GetRValue(a), GetRValue(b)), mix(GetGValue(a), GetGValue(b)), mix(GetBValue(a), GetBValue(b)));
}
