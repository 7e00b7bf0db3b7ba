// The charting program's share of the usage statistics. A window kind counts itself with one member:
//     RavoltStatistics::Counter m_usage{RavoltStatistics::Window::Quote};
#pragma once
#include <cstdint>

namespace RavoltStatistics {

void Start(); // both on the GUI thread; before Start nothing is counted
void Stop();  // while the data manager still runs

enum class Window { Chart, TimeAndSales, Quote, MarketDepth, SingleQuote, OptionMontage };

// Adds 1 to the count of its kind, and at its end the whole seconds that it has lived to the duration.
class Counter {
public:
    explicit Counter(Window kind);
    ~Counter();
    Counter(const Counter&) = delete;
    Counter& operator=(const Counter&) = delete;

private:
    const Window m_kind;
    const uint64_t m_startTick;
};

} // namespace RavoltStatistics
