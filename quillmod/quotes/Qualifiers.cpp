#include "quillmod/quotes/Qualifiers.h"

#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "quillmod/tables/TagFile.h"

#include <algorithm>

namespace {

class CQualifiersParser : public CXHtmlParserT<CQualifiersParser> {
public:
    using CXHtmlParserT::CXHtmlParserT;
    std::vector<QualifierEntry> qualifiers, securityStatuses;

    void OnStartTag(std::string_view name, const TagAttributes& attributes, bool&) {
        if (Is(name, "qualifiers")) m_inside = true;
        if (!m_inside) return;
        const bool isQualifier = Is(name, "q");
        if (!isQualifier && !Is(name, "securityStatus")) return;
        const auto text = [&](const char* attribute) {
            const std::string_view* const value = FindAttribute(attributes, attribute);
            return std::string(value ? *value : std::string_view());
        };
        if (!FindAttribute(attributes, "id") || !FindAttribute(attributes, "sname")) return;
        QualifierEntry entry{ParseInt(text("id")), text("exch"), text("sname"), text("lname")};
        if (isQualifier) {
            for (size_t at = 0; (at = entry.lname.find("\\n", at)) != std::string::npos;) entry.lname.erase(at, 1)[at] = '\n';
            entry.idoffset1 = ParseInt(text("idoffset1"));
            entry.idoffset2 = ParseInt(text("idoffset2"));
        }
        (isQualifier ? qualifiers : securityStatuses).push_back(std::move(entry));
    }
    void OnEndTag(std::string_view name, bool& go) { go = !m_inside || !Is(name, "qualifiers"); }

private:
    bool m_inside = false;
};

bool IsOfExchange(int code) { return code >= 192 && code <= 248; }

template <class Matches> int Find(const std::vector<QualifierEntry>& entries, int code, QualifierEntry& entry, Matches matches) {
    const auto found =
        std::find_if(entries.begin(), entries.end(), [&](const QualifierEntry& each) { return each.id == code && matches(each.exch); });
    if (found != entries.end()) {
        entry = *found;
        return 1;
    }
    entry.id = code;
    entry.sname = entry.lname = Format("#%d", code);
    return 0;
}

} // namespace

bool CQualifiers::Load() {
    const std::string folder = GetPrivateProfileString("DASKEL", "FilePath", "", 260, "Daskel.ini");
    std::string text;
    if ((folder.empty() || !ReadWholeFile(PathJoin(folder, m_fileName), text)) && !ReadWholeFile(SearchPath("Qualifiers.tab"), text))
        return false;
    CQualifiersParser parser(text);
    if (!parser.Parse()) return false;
    m_qualifiers = std::move(parser.qualifiers);
    m_securityStatuses = std::move(parser.securityStatuses);
    return m_loaded = true;
}

int CQualifiers::FindQualifier(int code, const std::string& exchange, QualifierEntry& entry) {
    const bool ofExchange = IsOfExchange(code) || code == 254, known = (m_loaded || Load()) && !(ofExchange && exchange.empty());
    return Find(m_qualifiers, code, entry,
                [&](const std::string& exchanges) { return known && (!ofExchange || exchanges.find(exchange) != std::string::npos); });
}

int CQualifiers::FindSecurityStatus(int code, const std::string& exchange, QualifierEntry& entry) {
    const bool known = (m_loaded || Load()) && !(IsOfExchange(code) && exchange.empty());
    return Find(m_securityStatuses, code, entry,
                [&](const std::string& exchanges) { return known && (exchange.empty() || CompareNoCase(exchanges, exchange) == 0); });
}
