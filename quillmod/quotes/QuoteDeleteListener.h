// Whoever holds a quote beyond its last listener learns here that it goes.
#pragma once

class CInternalQuote;

class QuoteDeleteListenerBase {
public:
    explicit QuoteDeleteListenerBase(CInternalQuote* quote);
    QuoteDeleteListenerBase(const QuoteDeleteListenerBase&) = delete;
    QuoteDeleteListenerBase& operator=(const QuoteDeleteListenerBase&) = delete;
    virtual ~QuoteDeleteListenerBase(); // unregisters while the quote exists
    virtual void OnQuoteDeleted(CInternalQuote* quote) = 0;

private:
    friend class CInternalQuote;
    CInternalQuote* m_registeredQuote;
};
