#include "platform/core/loop/PlainLoop.h"

#include <algorithm>

using namespace std::chrono_literals;

void PlainLoop::Wake() { m_line.Signal(); }

void PlainLoop::Turn(Timers::Time until) {
    m_line.LoopCame();
    m_line.TookMessage();
    m_line.DeliverPosted();
    m_line.TickTimers();
    if (m_line.quitting || !m_line.IsEmpty()) return;
    m_line.WaitsForMessages();
    m_line.WaitForWork(std::min(until, m_line.NextTimer()));
}

int PlainLoop::Run() {
    ++m_depth;
    while (!m_line.quitting) Turn(Timers::Time::max());
    if (!--m_depth) m_line.quitting = false;
    return m_line.quitCode;
}

bool PlainLoop::PumpFor(DWORD ms, const std::function<bool()>& stop) {
    const auto end = EndOf(ms);
    ++m_depth;
    bool stopped = false;
    do Turn(stop ? std::min(end, std::chrono::steady_clock::now() + 10ms) : end);
    while (!(stopped = stop && stop()) && !m_line.quitting && std::chrono::steady_clock::now() < end);
    --m_depth;
    return stopped;
}
