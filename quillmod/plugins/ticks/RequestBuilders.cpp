#include "quillmod/plugins/ticks/RequestBuilders.h"

#include <algorithm>

static constexpr int kMostTicks = 2000;
static constexpr int32_t kLongestSpan = 4 * kSecondsPerHour;

std::optional<TickRequest> DateRangeRequestBuilder::NextRequest(int32_t anchor) const {
    TimeSpan span = m_window.LastSessionBefore(anchor);
    span.from = std::max(span.from, m_from);
    return span.from < span.to ? std::optional(TickRequest{span}) : std::nullopt;
}

std::optional<TickRequest> TickBackRequestBuilder::NextRequest(int32_t anchor) const {
    const int32_t to = m_window.LastSessionBefore(anchor).to;
    if (IsDone() || to <= 1) return {};
    return TickRequest{{0, to}, std::min(m_remaining, kMostTicks)};
}

std::optional<TickRequest> TickBackToDateRangeRequestBuilder::NextRequest(int32_t anchor) const {
    const TimeSpan session = m_window.LastSessionBefore(anchor);
    if (IsDone() || session.to <= 1) return {};
    const int32_t earliest = m_window.IsWholeDay() ? 1 : std::max(session.from, 1);
    return TickRequest{{std::max(session.to - kLongestSpan, earliest), session.to}};
}
