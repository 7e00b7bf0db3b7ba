#include "daskel/tables/DkSpecs.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"

void CDkSpecs::BuildExchangeIndex() {
    m_byName.clear();
    m_byLetter.clear();
    for (const ExchangeEntry& entry : ExchangeEntries()) {
        m_byName[std::string(entry.name)].push_back(&entry);
        m_byLetter[std::string(1, entry.letter)].push_back(&entry);
    }
}

std::string_view CDkSpecs::Lookup(const Index& index, std::string_view text) {
    const auto found = index.find(text);
    if (found == index.end()) return {};
    if (found->second.size() == 1) return found->second.front()->allName;
    WriteLog("CDkSpecs:: Not just 1 in array");
    return {};
}
