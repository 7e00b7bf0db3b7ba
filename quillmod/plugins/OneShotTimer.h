// One entry of the manager's timers that calls a function. Its owner stops it when it closes.
#pragma once
#include "quillmod/base/ManagerServices.h"

#include <atomic>
#include <functional>

class OneShotTimer final : private ITimerHeapListener {
public:
    OneShotTimer(ManagerServices& manager, std::function<void()> call) : m_manager(manager), m_call(std::move(call)) {}
    OneShotTimer(const OneShotTimer&) = delete;
    OneShotTimer& operator=(const OneShotTimer&) = delete;
    ~OneShotTimer() { Stop(); }

    void Start(int delaySeconds = 0) { // nothing while it runs
        ITimerHeap* const timers = m_manager.GetTimerHeap();
        if (timers && !m_running.exchange(true)) timers->AddTimer(delaySeconds, this, 0);
    }
    void Stop() {
        if (!m_running.exchange(false)) return;
        if (ITimerHeap* const timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
    }

private:
    void OnTimerHeapEvent(intptr_t) override {
        if (m_running.exchange(false)) m_call();
    }

    ManagerServices& m_manager;
    const std::function<void()> m_call;
    std::atomic<bool> m_running = false;
};
