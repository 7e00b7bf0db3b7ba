#include "quillmod/plugins/continuous/ContinuousQuote.h"

#include "quillmod/base/Logging.h"

CCCQuote::CCCQuote(ManagerServices& manager, const char* symbol, ContinuousContracts& contracts)
    : FollowedContract(manager, symbol), m_contracts(contracts) {}

bool CCCQuote::Start() {
    const auto format = m_contracts.LookupContractFormat(m_symbol);
    if (!format) return m_probe.Start(m_symbol);
    m_format = *format;
    FollowCurrentContract();
    return true;
}

void CCCQuote::Close() {
    m_probe.Stop();
    m_rollTimer.Stop();
    ForwardingQuote::Close();
}

void CCCQuote::OnContractProbe(const std::string& contract) {
    IAutoLock lock(this);
    if (contract.find(' ') != contract.npos) {
        m_format = ContractFormatOf(contract);
        m_contracts.StoreContractFormat(m_symbol, m_format);
    }
    TraceMessage("Starting subscription");
    FollowCurrentContract();
}

void CCCQuote::OnRollTime() {
    IAutoLock lock(this);
    FollowCurrentContract();
}

bool CCCQuote::FollowCurrentContract() {
    const ZtRollCalculator calculator = m_contracts.MakeCalculator(m_manager, m_symbol, m_format);
    const auto front = calculator.GetFrontContract(m_manager.GetServerTime());
    if (front) {
        m_rollDate = calculator.GetRollDate(*front);
        if (!m_snapshot) m_rollTimer.Start(m_rollDate - m_manager.GetServerTime() + 1);
        const std::string contract = calculator.GetNthContract(*front);
        if (contract == GetContract()) return false; // the feed's clock is a little ahead of ours
        if (Follow(contract)) return true;
    }
    ReleaseInner();
    TellErrorSoon(kErrorNoData);
    return true;
}

void CCCQuote::OnInnerUpdate() {
    int32_t time = 0;
    GetLong(FIELD_RECORD_TIME, time); // a contract that has never traded has none
    if (time > m_rollDate) {
        TraceMessage("Stop and start subscription");
        if (FollowCurrentContract()) return;
    }
    TellUpdate();
}
