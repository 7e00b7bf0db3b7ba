// Notes that the quote feed was away, so that whoever counts on every trade can fetch what was missed.
#pragma once
#include "quillmod/base/ManagerServices.h"

#include <utility>

class QuoteOutage {
public:
    explicit QuoteOutage(const ManagerServices& manager) : m_manager(manager) {}
    bool Take() { // not before it is over: until then quotes hold old values
        const int outages = m_manager.GetQuoteOutages();
        return !m_manager.AreQuotesAway() && std::exchange(m_known, outages) != outages;
    }

private:
    const ManagerServices& m_manager;
    int m_known = m_manager.GetQuoteOutages();
};
