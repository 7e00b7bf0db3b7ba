// The listeners of one object, in the order in which they came. They may come and leave while they are being told.
#pragma once
#include <algorithm>
#include <mutex>
#include <vector>

template <class Listener, class Event> class ZtListenerManager {
public:
    virtual ~ZtListenerManager() = default;

    void Add(Listener* listener) { // twice means told twice
        std::lock_guard lock(m_lock);
        m_listeners.push_back(listener);
    }
    void Remove(Listener* listener) {
        std::lock_guard lock(m_lock);
        const auto first = std::ranges::find(m_listeners, listener);
        if (first != m_listeners.end()) m_listeners.erase(first);
    }
    void Tell(void (Listener::*notice)(Event), Event event) {
        std::unique_lock lock(m_lock);
        for (Listener* listener : std::vector(m_listeners)) {
            if (std::ranges::find(m_listeners, listener) == m_listeners.end()) continue; // left meanwhile
            lock.unlock();
            (listener->*notice)(event);
            lock.lock();
        }
    }

private:
    std::mutex m_lock;
    std::vector<Listener*> m_listeners;
};
