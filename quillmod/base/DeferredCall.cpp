#include "quillmod/base/DeferredCall.h"

#include "quillmod/base/ManagerServices.h"

#include <algorithm>
#include <utility>

DeferredCallQueue::~DeferredCallQueue() { Clear(); }

void DeferredCallQueue::Add(std::unique_ptr<DeferredCall> call) {
    ITimerHeap* const timers = m_manager.GetTimerHeap();
    if (!timers) return;
    CSingleLock lock(m_section);
    if (auto* update = dynamic_cast<QuoteListenerCall*>(call.get())) m_quoteUpdates.emplace(update->GetKey(), update);
    auto& calls = m_flushing ? m_later : m_calls;
    calls.push_back(std::move(call));
    const bool needsTimer = !m_flushing && calls.size() == 1; // one entry runs them all
    lock.Unlock();                                            // the timers may wait for a thread that hands in a call itself
    if (needsTimer) timers->AddTimer(0, this, 0);
}

// They end outside the lock: what a call owns may hand in another one as it ends.
std::unique_ptr<DeferredCallQueue::Calls> DeferredCallQueue::TakeAll() {
    CSingleLock lock(m_section);
    m_quoteUpdates.clear();
    auto calls = std::make_unique<Calls>(std::exchange(m_calls, {}));
    for (auto& later : std::exchange(m_later, {})) calls->push_back(std::move(later));
    return calls;
}

void DeferredCallQueue::RemoveQuoteUpdates(const IQuote* quote, const IQuoteListener* listener) {
    CSingleLock lock(m_section);
    const auto [first, last] = m_quoteUpdates.equal_range(quote);
    for (auto it = first; it != last; ++it)
        if (it->second->GetListener() == listener) it->second->Cancel();
}

void DeferredCallQueue::ForgetQuoteUpdate(DeferredCall* call) {
    const auto* update = dynamic_cast<QuoteListenerCall*>(call);
    if (!update) return;
    const auto [first, last] = m_quoteUpdates.equal_range(update->GetKey());
    m_quoteUpdates.erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == update; }));
}

void DeferredCallQueue::OnTimerHeapEvent(intptr_t) {
    if (!m_flushing) Flush();
}

void DeferredCallQueue::Flush() {
    CSingleLock lock(m_section);
    m_flushing = true;
    while (!m_calls.empty()) {
        std::unique_ptr<DeferredCall> call = std::move(m_calls.front());
        m_calls.pop_front();
        ForgetQuoteUpdate(call.get());
        lock.Unlock();
        call->Run();
        call.reset();
        lock.Lock();
    }
    m_flushing = false;
    m_calls.swap(m_later);
    // Added here, since a dialog inside a call may have pumped their own entry away.
    ITimerHeap* const timers = m_manager.GetTimerHeap();
    if (!m_calls.empty() && timers) timers->AddTimer(0, this, 0);
}
