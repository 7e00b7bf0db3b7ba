#include "quillmod/bars/BarGrid.h"

#include "platform/core/include/Calendar.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/tables/SymbolDefaults.h"

// Midnight stands for no session at all, and parts of an hour begin at the same minutes whatever the hour.
BarGrid::BarGrid(std::string symbol, int interval, int openHour, int openMinute, int32_t now)
    : m_symbol(std::move(symbol)), m_interval(interval), m_openMinute(openHour * 60 + openMinute),
      m_moves(m_openMinute != 0 && interval > 0 && 60 % interval != 0), m_offset(m_moves ? OffsetAt(now) : 0) {}

int BarGrid::OffsetAt(int32_t time) const { return SymbolDefaults().GetSymbolExchangeOffsetAt(time, m_symbol); }

int BarGrid::OpenMinuteAt(int32_t time) const {
    return m_moves ? (m_openMinute + m_offset - OffsetAt(time) + kMinutesPerDay) % kMinutesPerDay : m_openMinute;
}

int32_t BarGrid::BarStart(int32_t time) const { return AlignToIntervalStart(time, m_interval, 0, OpenMinuteAt(time)); }

int32_t BarGrid::SameSince(int32_t time) const {
    constexpr int32_t kStep = 28 * kSecondsPerDay, kSteps = 14; // no summer or winter is shorter than a step, none longer than all
    if (!m_moves) return 0;
    const int offset = OffsetAt(time);
    int32_t same = time, other = time - kStep;
    for (int step = 0; other > 0 && OffsetAt(other) == offset; same = other, other -= kStep)
        if (++step == kSteps) return 0;
    if (other <= 0) return 0;
    while (same - other > 1) {
        const int32_t middle = other + (same - other) / 2;
        (OffsetAt(middle) == offset ? same : other) = middle;
    }
    return same;
}
