#include "client/session/NameTables.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

#include <algorithm>

void NameTables::Load(const std::string& folder, const std::string& industryGroups) {
    std::string text;
    m_industries.clear();
    if (ReadWholeFile(PathJoin(folder, "IndustryCodes.inf"), text))
        for (const std::string& line : Split(text, '\n')) { // "code,name"
            const size_t comma = line.find(',');
            if (comma != std::string::npos) m_industries[atoi(line.c_str())] = Trim(std::string_view(line).substr(comma + 1));
        }
    m_industryGroups.clear();
    if (industryGroups.empty()) return;
    for (const FoundFile& file : FindFiles(PathJoin(industryGroups, "*.txt")))
        if (!file.folder) m_industryGroups.push_back(file.name.substr(0, file.name.rfind('.')));
    std::sort(m_industryGroups.begin(), m_industryGroups.end());
}

const char* NameTables::GetCategoryName(uint16_t code) {
    constexpr uint16_t kRegional = 94;
    switch (code) {
    case 'A': return "Index";
    case 'B': return "Stock";
    case 'G':
    case 'I':
    case 'J': return "Option";
    case 'H': return "Future";
    case 'Y': return "Spread";
    case kRegional: return "Regional";
    default: return "";
    }
}

const char* NameTables::GetIndustryName(int code) const {
    const auto found = m_industries.find(code);
    return found == m_industries.end() ? "" : found->second.c_str();
}

std::string NameTables::GetIndustryGroupName(int number) const {
    return number >= 0 && size_t(number) < m_industryGroups.size() ? m_industryGroups[size_t(number)] : "";
}

std::string NameTables::GetMarketMakerName(uint16_t id) const {
    CSingleLock lock(m_lock);
    return id < m_marketMakers.size() ? m_marketMakers[id] : "";
}

uint16_t NameTables::GetMarketMakerId(const std::string& name) {
    CSingleLock lock(m_lock);
    const auto found = m_marketMakerIds.find(name);
    if (found != m_marketMakerIds.end()) return found->second;
    if (m_marketMakers.empty()) m_marketMakers.emplace_back(); // ids begin with 1
    if (m_marketMakers.size() > UINT16_MAX) return 0;
    m_marketMakers.push_back(name);
    return m_marketMakerIds[name] = uint16_t(m_marketMakers.size() - 1);
}

void NameTables::SetMarketMakerName(uint16_t id, const std::string& name) {
    CSingleLock lock(m_lock);
    if (id >= m_marketMakers.size()) m_marketMakers.resize(size_t(id) + 1);
    m_marketMakers[id] = name;
    m_marketMakerIds[name] = id;
}

void NameTables::ClearMarketMakers() {
    CSingleLock lock(m_lock);
    m_marketMakers.clear();
    m_marketMakerIds.clear();
}
