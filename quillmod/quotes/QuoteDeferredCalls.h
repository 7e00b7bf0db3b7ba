// What quotes put off until the next pump: telling one listener, and ending a quote whose last listener has left.
#pragma once
#include "quillmod/base/DeferredCall.h"
#include "quillmod/quotes/QuoteDeleteListener.h"

// Tells the listener the values that the quote holds, or an error.
class QuoteUpdateDeferredCall : public QuoteListenerCall, public QuoteDeleteListenerBase {
public:
    QuoteUpdateDeferredCall(CInternalQuote* quote, IQuoteListener* listener, int error = 0);
    void Run() override;
    void OnQuoteDeleted(CInternalQuote*) override { Cancel(); }
    void Cancel() override { m_quote = nullptr; }

private:
    CInternalQuote* m_quote;
    int m_error;
};

class DeleteQuoteDeferredCall : public DeferredCall, public QuoteDeleteListenerBase {
public:
    DeleteQuoteDeferredCall(ManagerServices* manager, CInternalQuote* quote);
    void Run() override;
    void OnQuoteDeleted(CInternalQuote*) override { m_quote = nullptr; }

private:
    ManagerServices* m_manager;
    CInternalQuote* m_quote;
};
