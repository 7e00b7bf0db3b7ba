// What has changed in a chart, a pane or a scale and is still to be shown. Changes that come before it is shown merge into one.
#pragma once
#include "client/include/TRecordSet.h"

#include <algorithm>

struct ChartChange {
    enum Level : uint8_t { // each includes those before it
        kNone,
        kRecords, // some bars, and what the scale marks of them
        kLabels,  // of a scale
        kScale,   // its range, and so everything that is drawn by it
    };

    Level level = kNone;
    int32_t first = kNoRecord, last = kNoRecord; // the records, when they are known

    static ChartChange Records(int32_t first, int32_t last) { return {kRecords, first, last}; }
    bool HasRecords() const { return first != kNoRecord && last != kNoRecord; }
    void Merge(const ChartChange& other) {
        level = std::max(level, other.level);
        if (!other.HasRecords()) return;
        first = HasRecords() ? std::min(first, other.first) : other.first;
        last = std::max(last, other.last);
    }
};
