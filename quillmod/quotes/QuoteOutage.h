// Notes that the quote feed was away, so that whoever counts on every trade can fetch what was missed.
#pragma once
#include "quillmod/manager/InternalManager.h"

#include <utility>

class QuoteOutage {
public:
    explicit QuoteOutage(const CInternalManager& manager) : m_manager(manager) {}
    bool Take() { // not before it is over: until then quotes hold old values
        const int outages = m_manager.GetQuoteOutages();
        return !m_manager.AreQuotesAway() && std::exchange(m_known, outages) != outages;
    }

private:
    const CInternalManager& m_manager;
    int m_known = m_manager.GetQuoteOutages();
};
