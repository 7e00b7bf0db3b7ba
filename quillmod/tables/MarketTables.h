// The smaller market tables: depth montage, brokers, services, delays, delay codes and index names. Each reader answers false when its
// table does not read, and then the old one stays. Texts come as JoinTagLines makes them.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

bool ReadMontageExchanges(std::string_view text, std::map<std::string, std::string, std::less<>>& actualByVirtual);
bool ReadSourcesInLots(std::string_view text, std::set<std::string, std::less<>>& sources);
bool ReadTsxBrokerNames(std::string_view text, std::map<int32_t, std::string>& names);
bool ReadDelayPeriods(std::string_view text, const std::function<void(std::string_view exchange, int32_t minutes)>& row);

struct ServiceItem {
    int32_t number = 0, mask = 0;
    std::string code, description;
};
class ServiceTable {
public:
    bool Load(const std::string& path, int32_t serviceMask); // a table stored imploded; services that have a bit of the mask
    const std::string& GetTitle() const { return m_title; }
    const std::vector<ServiceItem>& GetItems() const { return m_items; } // by number

private:
    std::string m_title;
    std::vector<ServiceItem> m_items;
};

struct RtDelCodeEntry {
    std::string text;
    int32_t first = 0, second = 0, third = 0;
};
using RtDelCodes = std::map<std::string, RtDelCodeEntry, std::less<>>;
bool ReadRtDelCodes(const std::string& path, RtDelCodes& codes);

// Descriptions of index symbols.
class IndexTable {
public:
    bool LoadTabIndexFile(const std::string& path); // stored imploded; the first description of a key stays
    bool LookupIndexDescription(std::string_view symbol, std::string& out) const;

private:
    std::map<std::string, std::string, std::less<>> m_descriptions;
};
