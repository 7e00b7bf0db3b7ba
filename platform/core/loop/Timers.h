// The timers of one thread. A timer that is late ticks once and goes on from there.
#pragma once
#include "platform/core/include/Types.h"

#include <chrono>
#include <functional>
#include <vector>

class Timers {
public:
    using Time = std::chrono::steady_clock::time_point;
    struct Timer {
        HWND window; // 0: belongs to the thread
        UINT id;
        std::chrono::milliseconds period;
        Time due;
        std::function<void()> tick; // empty: the window is told
    };

    void Set(HWND window, UINT id, UINT ms, std::function<void()> tick);
    bool Kill(HWND window, UINT id);
    void KillAll(HWND window);
    void Clear() { m_timers.clear(); }

    Time NextDue() const;            // Time::max() when none runs
    bool Take(Time now, Timer& out); // the one that has waited longest by `now`; it is armed again
    bool IsDue(Time now) const { return NextDue() <= now; }

private:
    std::vector<Timer> m_timers;
};

inline Timers::Time EndOf(DWORD ms) { // of a wait that begins now
    return ms == INFINITE ? Timers::Time::max() : std::chrono::steady_clock::now() + std::chrono::milliseconds(ms);
}
