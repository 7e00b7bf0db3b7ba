// What the three plug-ins of continuous contracts of one manager share: the roll preferences, and the formats that probes have found.
#pragma once
#include "platform/core/include/Threads.h"
#include "quillmod/plugins/continuous/RollCalculator.h"

#include <map>

class ContinuousContracts {
public:
    // The symbol is a continuous one. Looks at the preference files, once.
    ZtRollCalculator MakeCalculator(Quillmod& manager, std::string_view symbol, ContractFormat format) {
        const ContinuousSymbol parts = ParseContinuousSymbol(symbol).value_or(ContinuousSymbol{});
        CSingleLock lock(m_section);
        return {&manager, parts, m_preferences.Find(parts.root, parts.exchange), format};
    }

    std::optional<ContractFormat> LookupContractFormat(const std::string& symbol) const {
        CSingleLock lock(m_section);
        const auto found = m_formats.find(symbol);
        return found == m_formats.end() ? std::nullopt : std::optional(found->second);
    }
    void StoreContractFormat(const std::string& symbol, ContractFormat format) {
        CSingleLock lock(m_section);
        m_formats[symbol] = format;
    }

private:
    mutable CCriticalSection m_section;
    RollPreferenceFiles m_preferences;
    std::map<std::string, ContractFormat> m_formats;
};
