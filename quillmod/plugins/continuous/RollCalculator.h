// Which contract of one futures root is current when, by the rules that held when the calculator was made.
#pragma once
#include "quillmod/plugins/continuous/ContinuousSymbol.h"
#include "quillmod/plugins/continuous/RollPreferences.h"
#include "quillmod/quotes/ContractCode.h"

#include <optional>

class Quillmod;

class ZtRollCalculator {
public:
    // The manager knows the holidays; there are none without one.
    ZtRollCalculator(Quillmod* manager, const ContinuousSymbol& symbol, const RootRules& rules, ContractFormat format);

    bool IsBackAdjusted() const { return m_backAdjusted; }
    int32_t GetRollDate(ContractMonth contract) const; // 00:00 UTC, the last second at which it is current; 0 when it has none
    std::optional<ContractMonth> GetFrontContract(int32_t time) const; // none when the rules name no roll
    ContractMonth GetNextContract(ContractMonth contract) const { return Step(contract, 1); }
    ContractMonth GetPreviousContract(ContractMonth contract) const { return Step(contract, -1); }
    std::string GetNthContract(ContractMonth front) const; // the symbol of the contract that holds the position meanwhile

private:
    ContractMonth Step(ContractMonth contract, int months) const;
    std::string FormatContractSymbol(ContractMonth contract) const;
    std::optional<int64_t> ComputeAnchorDate(ContractMonth contract) const; // both: days since 1970
    std::optional<int64_t> ApplyRollOffset(ContractMonth contract, int64_t day) const;

    Quillmod* m_manager;
    std::string m_root, m_exchange;
    int m_position;
    ContractFormat m_format;
    std::vector<int> m_cycle; // months
    RollRule m_rule;
    bool m_backAdjusted;
};
