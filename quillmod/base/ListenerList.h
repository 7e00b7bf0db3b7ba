// Listeners in the order they came, each once. A walk holds the list it began with, copied only when somebody changes it, and skips
// who has left since; a listener may also end the list's owner.
#pragma once
#include "platform/core/include/Threads.h"

#include <algorithm>
#include <memory>
#include <vector>

template <class T> class ListenerList {
public:
    ListenerList() = default;
    ListenerList(const ListenerList&) = delete;
    ListenerList& operator=(const ListenerList&) = delete;
    ~ListenerList() { Clear(); }

    bool Add(T* listener) { // false when it is there already, or null
        CSingleLock lock(m_state->section);
        if (!listener || m_state->Has(listener)) return false;
        m_state->Changeable().push_back(listener);
        return true;
    }
    bool Remove(T* listener) {
        CSingleLock lock(m_state->section);
        if (!m_state->Has(listener)) return false;
        std::erase(m_state->Changeable(), listener);
        return true;
    }
    void Clear() {
        CSingleLock lock(m_state->section);
        m_state->list = nullptr;
    }
    bool Has(T* listener) const {
        CSingleLock lock(m_state->section);
        return m_state->Has(listener);
    }
    size_t Size() const {
        CSingleLock lock(m_state->section);
        return m_state->list ? m_state->list->size() : 0;
    }
    bool IsEmpty() const { return Size() == 0; }

    template <class Call> void ForEach(Call call) const {
        const std::shared_ptr<State> state = m_state;
        const std::shared_ptr<const List> walked = state->Current();
        if (!walked) return;
        for (T* listener : *walked)
            if (state->IsStillThere(walked, listener)) call(listener);
    }

private:
    using List = std::vector<T*>;
    struct State {
        mutable CCriticalSection section;
        std::shared_ptr<List> list;

        List& Changeable() { // a copy while a walk holds the list
            if (list.use_count() != 1) list = list ? std::make_shared<List>(*list) : std::make_shared<List>();
            return *list;
        }
        bool Has(T* listener) const { return list && std::find(list->begin(), list->end(), listener) != list->end(); }
        std::shared_ptr<const List> Current() const {
            CSingleLock lock(section);
            return list;
        }
        bool IsStillThere(const std::shared_ptr<const List>& walked, T* listener) const {
            CSingleLock lock(section);
            return list == walked || Has(listener);
        }
    };
    std::shared_ptr<State> m_state = std::make_shared<State>();
};
