// The exchanges by their texts. Part of the reference tables.
#pragma once
#include <map>
#include <string>
#include <vector>

struct ExchangeEntry;

class CDkSpecs {
public:
    void BuildExchangeIndex();

    // The ALL_ name of the one exchange with that name or letter; empty when there is none, or several.
    std::string_view LookupByName(std::string_view name) const { return Lookup(m_byName, name); }
    std::string_view LookupByLetter(char letter) const { return Lookup(m_byLetter, {&letter, 1}); }

private:
    using Index = std::map<std::string, std::vector<const ExchangeEntry*>, std::less<>>;
    static std::string_view Lookup(const Index& index, std::string_view text);

    Index m_byName, m_byLetter;
};
