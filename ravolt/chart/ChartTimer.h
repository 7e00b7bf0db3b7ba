// A timer of a chart's window. Starting it while it runs changes nothing, and it runs until it is stopped.
#pragma once
#include "platform/core/include/MsgWnd.h"

#include <utility>

class ChartTimer {
public:
    ChartTimer(CMsgWnd& window, UINT id, std::function<void()> tick) : m_window(window), m_id(id), m_tick(std::move(tick)) {}
    void Start(int ms) {
        if (!std::exchange(m_running, true)) m_window.SetTimer(m_id, UINT(ms), [this] { m_tick(); });
    }
    void Stop() {
        if (std::exchange(m_running, false)) m_window.KillTimer(m_id);
    }
    bool IsRunning() const { return m_running; }

private:
    CMsgWnd& m_window;
    const UINT m_id;
    const std::function<void()> m_tick;
    bool m_running = false;
};
