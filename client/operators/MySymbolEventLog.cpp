#include "client/operators/MySymbolEventLog.h"

#include "ECommon/Globals.h"

void MySymbolEventLog::AddEvent(const std::string& key, const std::string& line) {
    if (!Globals().m_bEnableMySymbolEventLog) return;
    CSingleLock lock(m_section);
    m_events[key].push_back(line);
}

std::vector<std::string> MySymbolEventLog::GetEvents(const std::string& key) const {
    CSingleLock lock(m_section);
    const auto found = m_events.find(key);
    return found == m_events.end() ? std::vector<std::string>() : found->second;
}
