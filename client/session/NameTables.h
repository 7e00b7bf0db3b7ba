// Codes and their names: categories, industries, industry groups, market makers.
#pragma once
#include "platform/core/include/Threads.h"

#include <string>
#include <unordered_map>
#include <vector>

class NameTables {
public:
    void Load(const std::string& folder, const std::string& industryGroups);
    static const char* GetCategoryName(uint16_t code);
    const char* GetIndustryName(int code) const;
    std::string GetIndustryGroupName(int number) const;
    std::string GetMarketMakerName(uint16_t id) const; // from any thread, like the next ones
    uint16_t GetMarketMakerId(const std::string& name);
    void SetMarketMakerName(uint16_t id, const std::string& name);
    void ClearMarketMakers();

private:
    std::unordered_map<int, std::string> m_industries;
    std::vector<std::string> m_industryGroups;
    mutable CCriticalSection m_lock;
    std::vector<std::string> m_marketMakers; // by id, from 1
    std::unordered_map<std::string, uint16_t> m_marketMakerIds;
};
