// How often each kind of window was opened, and for how long.
#include "platform/core/include/Clock.h"
#include "ravolt/statistics/PerformanceCounter.h"
#include "ravolt/statistics/RavoltStatistics.h"

namespace RavoltStatistics {

// In the order of Window, which is also the one in the counter file.
static struct {
    PerformanceCounter count, duration;
} s_windows[] = {
    {"Window.Chart.count", "Window.Chart.duration"},
    {"Window.TimeAndSales.count", "Window.TimeAndSales.duration"},
    {"Window.Quote.count", "Window.Quote.duration"},
    {"Window.MarketDepth.count", "Window.MarketDepth.duration"},
    {"Window.SingleQuote.count", "Window.SingleQuote.duration"},
    {"Window.OptionMontage.count", "Window.OptionMontage.duration"},
};
static_assert(std::size(s_windows) == size_t(Window::OptionMontage) + 1);

Counter::Counter(Window kind) : m_kind(kind), m_startTick(TickCount64()) { s_windows[size_t(m_kind)].count.Increment(); }

Counter::~Counter() { s_windows[size_t(m_kind)].duration.Increment(int64_t(TickCount64() - m_startTick) / 1000); }

} // namespace RavoltStatistics
