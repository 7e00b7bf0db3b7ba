// The ticks of "ES 1!": those of the contract which the roll rules name when the host subscribes, also after its roll.
#pragma once
#include "quillmod/include/ICCTicSetPlugin.h"
#include "quillmod/plugins/ForwardingTicSet.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/continuous/ContinuousContracts.h"
#include "quillmod/plugins/continuous/ContractProbe.h"

class ContinuousTickSetProxy final : public ForwardingTicSet, private ContractProbe::Owner {
public:
    static bool Serves(std::string_view symbol) { return IsContinuousSymbol(symbol); }
    ContinuousTickSetProxy(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options,
                           ContinuousContracts& contracts);

    bool Start() { return m_probe.Start(m_symbol); }
    void Close() override;

private:
    void OnContractProbe(const std::string& contract) override;
    void OnProbeError(int code) override { Fail(code); }

    ContinuousContracts& m_contracts;
    ContractProbe m_probe{m_manager, *this};
};

class CCTicSetPlugin final : public TicSetPluginOf<ContinuousTickSetProxy, ContinuousContracts>, public ICCTicSetPlugin {
public:
    using TicSetPluginOf::TicSetPluginOf;
    void GetCurrentContract(const char* symbol, char* buffer, int size) override;
};
