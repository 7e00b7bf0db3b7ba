// A price in units as a feed sent it. A code that nobody knows counts whole units and is traced.
#pragma once
#include "formats/records/BaseCode.h"
#include "quillmod/base/Logging.h"

inline double FeedPrice(int32_t value, char code) {
    if (!IsKnownBaseCode(code)) TraceMessage("unknown base byte code (%d) %c\n", code, code);
    return BaseCodeToPrice(value, code);
}
