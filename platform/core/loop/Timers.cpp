#include "platform/core/loop/Timers.h"

#include <algorithm>

static bool Earlier(const Timers::Timer& a, const Timers::Timer& b) { return a.due < b.due; }

void Timers::Set(HWND window, UINT id, UINT ms, std::function<void()> tick) {
    Kill(window, id);
    const std::chrono::milliseconds period(std::max(ms, 1u));
    m_timers.push_back({window, id, period, std::chrono::steady_clock::now() + period, std::move(tick)});
}

bool Timers::Kill(HWND window, UINT id) {
    return std::erase_if(m_timers, [&](const Timer& t) { return t.window == window && t.id == id; }) > 0;
}

void Timers::KillAll(HWND window) {
    std::erase_if(m_timers, [&](const Timer& t) { return t.window == window; });
}

Timers::Time Timers::NextDue() const {
    auto next = std::min_element(m_timers.begin(), m_timers.end(), Earlier);
    return next == m_timers.end() ? Time::max() : next->due;
}

bool Timers::Take(Time now, Timer& out) {
    auto next = std::min_element(m_timers.begin(), m_timers.end(), Earlier);
    if (next == m_timers.end() || next->due > now) return false;
    out = *next;
    next->due += next->period;
    if (next->due <= now) next->due = now + next->period;
    return true;
}
