// Does one thing later, on this thread's message loop, unless it is stopped, started anew or destroyed before.
#pragma once
#include "platform/core/include/MsgWnd.h"

#include <utility>

class Delay {
public:
    Delay() = default;
    ~Delay() { Stop(); }
    Delay(const Delay&) = delete;
    Delay& operator=(const Delay&) = delete;

    void Start(UINT ms, std::function<void()> work) {
        Stop();
        m_work = std::move(work);
        m_timer = SetThreadTimer(ms, [this] {
            const std::function<void()> due = std::move(m_work);
            Stop();
            due();
        });
    }
    void Stop() {
        if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
    }
    bool IsRunning() const { return m_timer != 0; }

private:
    UINT m_timer = 0;
    std::function<void()> m_work;
};
