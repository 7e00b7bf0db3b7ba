#include "daskel/subscriptions/ChainFilters.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Texts.h"
#include "daskel/records/ChainFilter.h"
#include "platform/core/include/Text.h"

bool IsFilteredChain(std::string_view request) {
    return Contains(request, '(') && Contains(request, '*') && !Contains(request, "LIST_") && !Contains(request, "VESKCOMMAND_");
}

std::string ChainWildcard(std::string_view request) { return TrimRight(Before(request, '(')); }

ChainFilters::ChainFilters() = default;
ChainFilters::~ChainFilters() = default;

void ChainFilters::Add(std::string_view request) {
    if (!IsFilteredChain(request) || Options().noFilter) return;
    const auto filter = m_filters.try_emplace(ChainWildcard(request)).first;
    if (!filter->second) filter->second = std::make_unique<CContMonths>();
    filter->second->AddFilter(request);
    if (filter->second->GetCount() == 0) m_filters.erase(filter);
}

void ChainFilters::Remove(std::string_view request) {
    const auto filter = IsFilteredChain(request) ? m_filters.find(ChainWildcard(request)) : m_filters.end();
    if (filter == m_filters.end()) return;
    filter->second->RemoveFilter(request);
    if (filter->second->GetCount() == 0) m_filters.erase(filter);
}

const CContMonths* ChainFilters::Find(std::string_view wildcard) const {
    const auto filter = m_filters.find(wildcard);
    return filter == m_filters.end() ? nullptr : filter->second.get();
}

bool ChainFilters::Takes(std::string_view wildcard, const ChainValues& values) const {
    const CContMonths* filter = Find(wildcard);
    return filter && filter->MatchRecord(values) == CContMonths::kTaken;
}
