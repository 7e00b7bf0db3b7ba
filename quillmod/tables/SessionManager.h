// Trading hours that many instruments share, by group name, from Sessions.tab.
#pragma once
#include "quillmod/tables/SpecSession.h"
#include "quillmod/tables/TagFile.h"

#include <string>
#include <unordered_map>
#include <vector>

class SessionManager : public CXHtmlParserT<SessionManager> {
public:
    explicit SessionManager(std::string_view text) : CXHtmlParserT(text) {}
    std::vector<CSpecSession> getSessions(const std::string& group) const; // none for an unknown name

    void OnStartTag(std::string_view name, const TagAttributes& attributes, bool& go);
    void OnEndTag(std::string_view name, bool& go);

private:
    void ReadSession(const TagAttributes& attributes);
    std::unordered_map<std::string, std::vector<CSpecSession>> m_groups; // the first group of a name stays
    std::string m_currentGroupName;
    std::vector<CSpecSession> m_currentSessions;
};
