// Events, each beside its plain twin: a flag behind a lock, a bare exchange of two conditions.
#include "platform/core/include/Threads.h"

#include <benchmark/benchmark.h>

#include <condition_variable>
#include <thread>

namespace {

class PlainEvent {
public:
    void Set() {
        {
            std::lock_guard guard(m_lock);
            m_set = true;
        }
        m_changed.notify_one();
    }
    void Wait() {
        std::unique_lock guard(m_lock);
        m_changed.wait(guard, [this] { return m_set; });
        m_set = false;
    }

private:
    std::mutex m_lock;
    std::condition_variable m_changed;
    bool m_set = false;
};

template <class E> void WaitFor(E& event) {
    if constexpr (std::is_same_v<E, CEvent>)
        event.Wait(INFINITE);
    else
        event.Wait();
}

template <class E> void SetAndWait(benchmark::State& state) {
    E event;
    for (auto _ : state) {
        event.Set();
        WaitFor(event);
    }
}

template <class E> void ThereAndBack(benchmark::State& state) {
    E there, back;
    std::atomic<bool> stop = false;
    std::thread other([&] {
        for (;;) {
            WaitFor(there);
            if (stop) return;
            back.Set();
        }
    });
    for (auto _ : state) {
        there.Set();
        WaitFor(back);
    }
    stop = true;
    there.Set();
    other.join();
}

} // namespace

BENCHMARK(SetAndWait<PlainEvent>);
BENCHMARK(SetAndWait<CEvent>);
BENCHMARK(ThereAndBack<PlainEvent>)->UseRealTime();
BENCHMARK(ThereAndBack<CEvent>)->UseRealTime();
