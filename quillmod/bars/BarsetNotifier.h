// The listeners of one bar set. Who joins when the history is complete already is told soon after.
#pragma once
#include "quillmod/base/ListenerList.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/include/IBarSet.h"

#include <atomic>

class BarsetNotifier : public ITimerHeapListener {
public:
    explicit BarsetNotifier(ITimerHeap* timerHeap) : m_timerHeap(timerHeap) {}

    void AddListener(IBarListener* listener);
    void RemoveListener(IBarListener* listener);
    int GetListenerCount() const { return int(m_listeners.Size()); }
    bool HasListener(IBarListener* listener) const { return m_listeners.Has(listener); }
    void OnTimerHeapEvent(intptr_t listener) override;

    void BNFireOnBarBackFill(IBarSet* set) { Fire(set, &IBarListener::OnBackFill); }
    void BNFireOnBarBackFillComplete(IBarSet* set) { Fire(set, &IBarListener::OnBackFillComplete); }
    void BNFireOnBarCIDApplied(IBarSet* set) { Fire(set, &IBarListener::OnCIDApplied); }
    void BNFireOnCIDPending(IBarSet* set) { Fire(set, &IBarListener::OnCIDPending); }
    void BNFireOnBarUpdate(IBarSet* set, IBar* bar) { Fire(set, &IBarListener::OnBarUpdate, bar); }
    void BNFireOnBarError(IBarSet* set, int code) { Fire(set, &IBarListener::OnBarError, code); }
    void BNFireOnReserved(IBarSet* set) { Fire(set, &IBarListener::OnReserved); }
    void BNFireOnBeforeShrink(IBarSet* set) { Fire(set, &IBarListener::OnBeforeShrink); }
    void BNFireOnAfterShrink(IBarSet* set) { Fire(set, &IBarListener::OnAfterShrink); }

protected:
    ~BarsetNotifier() = default;
    void CloseNotifier(); // nobody hears anything more, and no timer is left

private:
    template <class... P, class... A> void Fire(IBarSet* set, void (IBarListener::*event)(IBarSet*, P...), A... args) {
        m_lastSet = set; // first: a listener may end the set
        m_listeners.ForEach([&](IBarListener* listener) {
            if (!m_silent) (listener->*event)(set, args...);
        });
    }

    ListenerList<IBarListener> m_listeners;
    ITimerHeap* m_timerHeap;
    bool m_silent = false;
    std::atomic<IBarSet*> m_lastSet = nullptr; // named in the latest event
};
