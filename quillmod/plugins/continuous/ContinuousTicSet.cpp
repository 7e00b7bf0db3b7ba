#include "quillmod/plugins/continuous/ContinuousTicSet.h"

#include "platform/core/include/Text.h"

static std::string CurrentContract(ManagerServices& manager, ContinuousContracts& contracts, std::string_view symbol,
                                   ContractFormat format) {
    const ZtRollCalculator calculator = contracts.MakeCalculator(manager, symbol, format);
    const auto front = calculator.GetFrontContract(manager.GetServerTime());
    return front ? calculator.GetNthContract(*front) : "";
}

ContinuousTickSetProxy::ContinuousTickSetProxy(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options,
                                               ContinuousContracts& contracts)
    : ForwardingTicSet(manager, symbol, options), m_contracts(contracts) {}

void ContinuousTickSetProxy::Close() {
    m_probe.Stop();
    ForwardingTicSet::Close();
}

void ContinuousTickSetProxy::OnContractProbe(const std::string& contract) {
    const std::string current = CurrentContract(m_manager, m_contracts, m_symbol, ContractFormatOf(contract));
    if (current.empty() || !SubscribeInner(current)) Fail(kErrorNoData);
}

void CCTicSetPlugin::GetCurrentContract(const char* symbol, char* buffer, int size) {
    const bool known = symbol && ParseContinuousSymbol(symbol);
    CopyText(known ? CurrentContract(m_manager, std::get<0>(m_shared), symbol, ContractFormat::MonthFirst) : "", buffer, size);
}
