#include "client/operators/MySymbolEventLog.h"

#include "ECommon/Globals.h"

void MySymbolEventLog::AddEvent(const std::string& key, const std::string& line) {
    if (!Globals().m_bEnableMySymbolEventLog) return;
    CSingleLock lock(m_section);
    m_events[key].push_back(line);
}

std::vector<std::string> MySymbolEventLog::GetEvents(const std::string& key) {
    CSingleLock lock(m_section);
    return m_events[key];
}
