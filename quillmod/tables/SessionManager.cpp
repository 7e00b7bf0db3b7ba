#include "quillmod/tables/SessionManager.h"

#include "platform/core/include/Services.h"

#define REPORT(text) ReportCheck("SessionManager", __LINE__, __func__, text)

void SessionManager::OnStartTag(std::string_view name, const TagAttributes& attributes, bool& go) {
    if (Is(name, "SessionGroup")) {
        if (!m_currentGroupName.empty()) REPORT("Maybe we didn't get a </SessionGroup> tag, check the file");
        const std::string_view* const group = FindAttribute(attributes, "name");
        if (!group) {
            REPORT("Did not receive a 'name' attribute in the <SessionGroup> tag");
            go = false;
            return;
        }
        m_currentGroupName = *group;
        m_currentSessions.clear();
    } else if (Is(name, "Session")) {
        if (m_currentGroupName.empty()) REPORT("<Session> found without <SessionGroup name='...'>");
        ReadSession(attributes);
    }
}

void SessionManager::ReadSession(const TagAttributes& attributes) {
    const std::string_view* const start = FindAttribute(attributes, "start");
    const std::string_view* const length = FindAttribute(attributes, "length");
    const std::string_view* const end = FindAttribute(attributes, "end");
    const std::string_view* const days = FindAttribute(attributes, "days");
    if (!start) return REPORT("Did not receive a 'start' attribute in the <Session> tag");
    if (!length && !end) return REPORT("Did not receive a 'length' or 'end' attribute in the <Session> tag. One of these is required.");

    CSpecSession session;
    const DaySet daySet = days ? CSpecSession::parse(*days) : kDefaultDays;
    const int32_t from = CSpecSession::minutesFromHhmm(*start);
    if (length) {
        const int32_t minutes = ParseInt(*length);
        if (minutes <= 0) return REPORT("length > 0");
        session.setByLength(from, minutes, daySet, CSpecSession::kTableSide);
    } else {
        session.setByEnd(from, CSpecSession::minutesFromHhmm(*end));
        session.setDays(daySet);
    }
    m_currentSessions.push_back(session);
}

void SessionManager::OnEndTag(std::string_view name, bool&) {
    if (!Is(name, "SessionGroup")) return;
    if (m_currentGroupName.empty()) return REPORT("!m_currentGroupName.IsEmpty()");
    m_groups.emplace(m_currentGroupName, m_currentSessions);
    m_currentGroupName.clear();
}

std::vector<CSpecSession> SessionManager::getSessions(const std::string& group) const {
    const auto found = m_groups.find(group);
    return found == m_groups.end() ? std::vector<CSpecSession>() : found->second;
}
