// Work that must not run inside the call that causes it. The manager's queue runs it, oldest first, at the next pump of its timers.
#pragma once
#include "quillmod/base/TimerHeap.h"

#include <deque>
#include <memory>
#include <unordered_map>

class IQuote;
class IQuoteListener;
class ManagerServices;

class DeferredCall {
public:
    virtual ~DeferredCall() = default;
    virtual void Run() = 0;
};

// Deletes an object that cannot go inside its own callback; also when the queue ends before the call ran.
template <class T> class DeleteDeferredCall : public DeferredCall {
public:
    explicit DeleteDeferredCall(std::unique_ptr<T> object) : m_object(std::move(object)) {}
    void Run() override { m_object.reset(); }

private:
    std::unique_ptr<T> m_object;
};

// For one listener of a quote; nothing is left of it when that listener leaves.
class QuoteListenerCall : public DeferredCall {
public:
    QuoteListenerCall(const IQuote* quote, IQuoteListener* listener) : m_key(quote), m_listener(listener) {}
    const IQuote* GetKey() const { return m_key; } // stays when the quote goes
    IQuoteListener* GetListener() const { return m_listener; }
    virtual void Cancel() = 0;

private:
    const IQuote* const m_key;
    IQuoteListener* const m_listener;
};

class DeferredCallQueue : public ITimerHeapListener {
public:
    explicit DeferredCallQueue(ManagerServices& manager) : m_manager(manager) {}
    ~DeferredCallQueue();
    void Add(std::unique_ptr<DeferredCall> call); // a stopped manager has no pump: the call ends at once, unrun
    using Calls = std::deque<std::unique_ptr<DeferredCall>>;
    std::unique_ptr<Calls> TakeAll(); // unrun
    void Clear() { TakeAll(); }
    void RemoveQuoteUpdates(const IQuote* quote, const IQuoteListener* listener);
    void OnTimerHeapEvent(intptr_t param) override;

private:
    void Flush();
    void ForgetQuoteUpdate(DeferredCall* call);
    ManagerServices& m_manager;
    CCriticalSection m_section; // for the lists only; a call runs outside it
    std::deque<std::unique_ptr<DeferredCall>> m_calls;
    std::deque<std::unique_ptr<DeferredCall>> m_later;                         // came while a flush runs
    std::unordered_multimap<const IQuote*, QuoteListenerCall*> m_quoteUpdates; // of both lists
    bool m_flushing = false;
};
