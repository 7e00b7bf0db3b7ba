#include "platform/core/loop/Timers.h"

#include <algorithm>

static bool Earlier(const Timers::Timer& a, const Timers::Timer& b) { return a.due < b.due; }

static constexpr std::chrono::milliseconds kSecond(1000);

// Timers of whole seconds drift together, a little with each tick: a program at rest then wakes once for all of them.
static Timers::Time::duration ToFullSecond(Timers::Time time) { return (kSecond - time.time_since_epoch() % kSecond) % kSecond; }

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
    if (next->period % kSecond == kSecond.zero()) next->due += std::min<Time::duration>(ToFullSecond(next->due), next->period / 20);
    return true;
}
