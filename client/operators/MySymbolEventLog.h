// What happened to each symbol, for the report on one symbol.
#pragma once
#include "platform/core/include/Threads.h"

#include <string>
#include <unordered_map>
#include <vector>

class MySymbolEventLog {
public:
    void AddEvent(const std::string& key, const std::string& line);
    std::vector<std::string> GetEvents(const std::string& key) const;

private:
    mutable CCriticalSection m_section;
    std::unordered_map<std::string, std::vector<std::string>> m_events;
};
