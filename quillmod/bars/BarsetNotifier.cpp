#include "quillmod/bars/BarsetNotifier.h"

#include <utility>

void BarsetNotifier::AddListener(IBarListener* listener) {
    if (!m_listeners.Add(listener)) return;
    const IBarSet* const set = m_lastSet;
    if (m_timerHeap && set && set->IsComplete()) m_timerHeap->AddTimer(0, this, reinterpret_cast<intptr_t>(listener));
}

void BarsetNotifier::RemoveListener(IBarListener* listener) {
    if (m_listeners.Remove(listener) && m_timerHeap) m_timerHeap->RemoveTimer(this, reinterpret_cast<intptr_t>(listener));
}

void BarsetNotifier::CloseNotifier() {
    m_silent = true;
    if (ITimerHeap* timers = std::exchange(m_timerHeap, nullptr)) timers->RemoveTimers(this);
}

void BarsetNotifier::OnTimerHeapEvent(intptr_t param) {
    auto* const listener = reinterpret_cast<IBarListener*>(param);
    IBarSet* const set = m_lastSet;
    if (!set || !m_listeners.Has(listener) || !set->IsComplete()) return;
    if (const int code = set->GetErrorCode())
        listener->OnBarError(set, code);
    else
        listener->OnBackFillComplete(set);
}
