// Work that must not run inside the call that causes it. The manager's queue runs it, oldest first, at the next pump of its timers.
#pragma once
#include "quillmod/base/TimerHeap.h"
#include "quillmod/quotes/QuoteDeleteListener.h"

#include <deque>
#include <memory>
#include <unordered_map>

class CInternalManager;
class IQuoteListener;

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

// Tells one listener the values that the quote holds, or an error.
class QuoteUpdateDeferredCall : public DeferredCall, public QuoteDeleteListenerBase {
public:
    QuoteUpdateDeferredCall(CInternalQuote* quote, IQuoteListener* listener, int error = 0);
    void Run() override;
    void OnQuoteDeleted(CInternalQuote*) override { Cancel(); }
    void Cancel() { m_quote = nullptr; }
    const CInternalQuote* GetKey() const { return m_key; }
    const IQuoteListener* GetListener() const { return m_listener; }

private:
    CInternalQuote* m_quote;
    const CInternalQuote* const m_key; // stays when the quote goes
    IQuoteListener* m_listener;
    int m_error;
};

class DeleteQuoteDeferredCall : public DeferredCall, public QuoteDeleteListenerBase {
public:
    DeleteQuoteDeferredCall(CInternalManager* manager, CInternalQuote* quote);
    void Run() override;
    void OnQuoteDeleted(CInternalQuote*) override { m_quote = nullptr; }

private:
    CInternalManager* m_manager;
    CInternalQuote* m_quote;
};

class DeferredCallQueue : public ITimerHeapListener {
public:
    explicit DeferredCallQueue(CInternalManager& manager) : m_manager(manager) {}
    ~DeferredCallQueue();
    void Add(std::unique_ptr<DeferredCall> call); // a stopped manager has no pump: the call ends at once, unrun
    using Calls = std::deque<std::unique_ptr<DeferredCall>>;
    std::unique_ptr<Calls> TakeAll(); // unrun
    void Clear() { TakeAll(); }
    void RemoveQuoteUpdates(const CInternalQuote* quote, const IQuoteListener* listener);
    void OnTimerHeapEvent(intptr_t param) override;

private:
    void Flush();
    void ForgetQuoteUpdate(DeferredCall* call);
    CInternalManager& m_manager;
    CCriticalSection m_section; // for the lists only; a call runs outside it
    std::deque<std::unique_ptr<DeferredCall>> m_calls;
    std::deque<std::unique_ptr<DeferredCall>> m_later;                                       // came while a flush runs
    std::unordered_multimap<const CInternalQuote*, QuoteUpdateDeferredCall*> m_quoteUpdates; // of both lists
    bool m_flushing = false;
};
