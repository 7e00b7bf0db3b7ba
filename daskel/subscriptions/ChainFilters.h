// The filters of chain requests such as "IBM *(STRIKE>:100)", gathered by their wildcard. The subscription manager keeps one for the
// program, each connection one for its client.
#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class CContMonths;
struct ChainValues;

bool IsFilteredChain(std::string_view request);
std::string ChainWildcard(std::string_view request); // the text before the bracket

class ChainFilters {
public:
    ChainFilters();
    ~ChainFilters();

    // Both pass over every request that is no filtered chain.
    void Add(std::string_view request);
    void Remove(std::string_view request);

    const CContMonths* Find(std::string_view wildcard) const;
    bool Takes(std::string_view wildcard, const ChainValues& values) const;

private:
    std::map<std::string, std::unique_ptr<CContMonths>, std::less<>> m_filters;
};
