#include "quillmod/quotes/QuoteDeferredCalls.h"

#include "quillmod/base/ManagerServices.h"
#include "quillmod/quotes/QuoteMgr.h"

QuoteUpdateDeferredCall::QuoteUpdateDeferredCall(CInternalQuote* quote, IQuoteListener* listener, int error)
    : QuoteListenerCall(quote, listener), QuoteDeleteListenerBase(quote), m_quote(quote), m_error(error) {}

void QuoteUpdateDeferredCall::Run() {
    if (!m_quote) return;
    if (m_error)
        m_quote->NotifyError(m_error, GetListener());
    else
        m_quote->NotifyListeners(GetListener());
}

DeleteQuoteDeferredCall::DeleteQuoteDeferredCall(ManagerServices* manager, CInternalQuote* quote)
    : QuoteDeleteListenerBase(quote), m_manager(manager), m_quote(quote) {}

void DeleteQuoteDeferredCall::Run() {
    CQuoteMgr* const quotes = m_manager ? m_manager->GetQuoteMgr() : nullptr;
    if (quotes && m_quote) quotes->DestroyQuote(m_quote);
}
