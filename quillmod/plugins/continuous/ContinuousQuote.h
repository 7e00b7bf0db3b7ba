// The quote of "ES 1!": that of the contract which the roll rules name, and of the next one after its roll.
#pragma once
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/plugins/PluginsOf.h"
#include "quillmod/plugins/continuous/ContinuousContracts.h"
#include "quillmod/plugins/continuous/ContractProbe.h"
#include "quillmod/plugins/continuous/FollowedContract.h"

class CCCQuote final : public FollowedContract<ForwardingQuote>, private ContractProbe::Owner {
public:
    static bool Serves(std::string_view symbol) { return IsContinuousSymbol(symbol); }
    CCCQuote(ManagerServices& manager, const char* symbol, ContinuousContracts& contracts);

    bool Start();
    void Close() override;

private:
    void OnContractProbe(const std::string& contract) override;
    void OnProbeError(int code) override { TellError(code); }
    void OnInnerUpdate() override;
    void OnRollTime();
    bool FollowCurrentContract(); // false when it stays with the one it has

    ContinuousContracts& m_contracts;
    ContractProbe m_probe{m_manager, *this};
    ContractFormat m_format = ContractFormat::MonthFirst;
    int32_t m_rollDate = 0;                                        // of the front contract, whatever the position
    OneShotTimer m_rollTimer{m_manager, [this] { OnRollTime(); }}; // most markets are closed then, and send nothing
};

using CCCQuotePlugin = QuotePluginOf<CCCQuote, ContinuousContracts>;
