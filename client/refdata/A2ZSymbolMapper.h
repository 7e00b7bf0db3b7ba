// Turns symbols as users and the Arkwell service write them into those of the Zentrik service, by a table and by rules.
#pragma once
#include "platform/core/include/Threads.h"

#include <string>
#include <unordered_map>
#include <vector>

class A2ZSymbolMapper {
public:
    void Load(const std::string& folder); // A2ZMap.txt; a missing file leaves the table empty
    // `tag` tells the form of the answer: "z_" or "r_" (RV exchange). Outputs may be null.
    std::string Map(const char* symbol, std::string* tag = nullptr, std::string* exchange = nullptr, std::string* fullUserSymbol = nullptr);
    void Dump(std::vector<std::string>& lines) const;

private:
    struct Item {
        std::string mapped, tag;
    };
    mutable CCriticalSection m_section;
    std::unordered_map<std::string, Item> m_items;
};

// Remembers under which rewritten symbol the trading hours of a Zentrik symbol were found.
class Z2ASymbolMapper {
public:
    void Set(const std::string& key, const std::string& value);
    void Dump(std::vector<std::string>& lines) const;

private:
    mutable CCriticalSection m_section;
    std::unordered_map<std::string, std::string> m_items;
};

std::string JoinExchangeAndSymbol(const std::string& exchange, const std::string& symbol);
