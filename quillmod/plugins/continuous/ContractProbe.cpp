#include "quillmod/plugins/continuous/ContractProbe.h"

#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <utility>

bool ContractProbe::Start(const std::string& symbol) {
    Stop();
    if (CQuoteMgr* const feed = m_manager.GetQuoteMgr()) m_quote = feed->SnapQuote((symbol + "[FA]").c_str(), this, 1);
    return m_quote;
}

void ContractProbe::Stop() {
    IQuote* const quote = std::exchange(m_quote, nullptr);
    if (CQuoteMgr* const feed = quote ? m_manager.GetQuoteMgr() : nullptr) feed->UnsubscribeQuote(quote, this);
}

void ContractProbe::OnQuoteUpdate(IQuote* quote) {
    const std::string contract = TextOf(*quote, IQuote::FIELD_SYMBOL);
    if (contract.empty()) return OnQuoteError(quote, kErrorNoData);
    Stop();
    m_owner.OnContractProbe(contract);
}

void ContractProbe::OnQuoteError(IQuote*, int code) {
    Stop();
    m_owner.OnProbeError(code);
}
