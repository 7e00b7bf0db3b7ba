// Listeners that are called on the library's thread and come and go on any. Removing one waits for a call that is under way.
#pragma once
#include <algorithm>
#include <mutex>
#include <vector>

namespace mardrel {

template <class Sink> class Sinks {
public:
    void Add(Sink& sink) {
        const std::lock_guard guard(m_lock);
        if (!Has(&sink)) m_sinks.push_back(&sink);
    }
    void Remove(Sink& sink) {
        const std::lock_guard guard(m_lock);
        std::erase(m_sinks, &sink);
    }
    template <class F> void TellAll(const F& tell) {
        const std::lock_guard guard(m_lock);
        for (Sink* sink : std::vector(m_sinks))
            if (Has(sink)) tell(*sink);
    }

private:
    bool Has(Sink* sink) const { return std::ranges::find(m_sinks, sink) != m_sinks.end(); }

    std::recursive_mutex m_lock;
    std::vector<Sink*> m_sinks;
};

} // namespace mardrel
