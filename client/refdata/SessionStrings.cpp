#include "client/refdata/SessionStrings.h"

#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr char kZentrikMark[] = ";{Zent};"; // lines that only that service's sessions read

constexpr char kExtendedAsRegular[] = "18010101{62[-17:00,16:00,1][16:00,17:00,1]}\n19961128H\n19961225H\n";
constexpr char kBackstop[] = "18010101{62[-17:00,09:00,2][09:00,16:00,1][16:00,17:00,2]}\n19961128H\n19961225H\n";

enum { kOpra = 4, kIndex = 6, kRv = 30 }; // exchange codes

// The ways in which the market-hours file may write a symbol of the Zentrik service.
std::vector<std::string> Rewritten(const std::string& internal) {
    std::vector<std::string> forms;
    const size_t n = internal.size();
    const auto replace = [&](size_t count, const std::string& ending) { forms.push_back(internal.substr(0, n - count) + ending); };
    const auto endsWith = [&](const char* ending) { return Symbology::EndsWithNoCase(internal, ending) > 0; };
    const auto fromEnd = [&](size_t i) { return internal[n - i]; };

    if (n > 4 && endsWith(" #F")) replace(3, "07H");
    if (n > 3 && endsWith("/P")) replace(2, "-");
    if (n >= 5 && fromEnd(3) == '/' && fromEnd(2) == 'P' && IsLetter(fromEnd(1))) replace(3, std::string("-") + fromEnd(1));
    if (n > 3 && endsWith("/W")) replace(2, "+");
    if (n > 4 && fromEnd(3) == ' ' && IsLetter(fromEnd(2)) && IsDigit(fromEnd(1))) replace(3, std::string("0") + fromEnd(1) + fromEnd(2));
    if (n > 3 && internal[0] == kIndex && (endsWith(".X") || internal[1] == '$')) {
        const size_t begin = internal[1] == '$' ? 2 : 1, end = endsWith(".X") ? n - 2 : n;
        forms.push_back(internal[0] + internal.substr(begin, end - begin));
    }
    if (n > 3 && internal[0] == kOpra && fromEnd(2) == ' ') replace(2, std::string(1, fromEnd(1)));
    if (n > 4 && internal[0] == kRv && endsWith("-RV")) replace(3, "");
    return forms;
}

} // namespace

// A text begins with "=" and ends before the line with ":", on which the patterns that it is for begin.
bool SessionStrings::LoadMarketHours(const std::string& folder, const std::string& name, bool zentrikLines) {
    CFile file;
    std::string path;
    for (const char* ending : {".unf", ".inf"})
        if (path = PathJoin(folder, name + ending); file.Open(path, CFile::modeRead | CFile::typeText)) break;
    if (!file.IsOpen()) {
        E_LOG("Open %s failed.\n", path);
        return false;
    }
    E_LOG("Loading %s\n", path);

    const CSingleLock lock(m_section);
    std::string text;
    bool inText = false;
    uint32_t sessionId = 0;
    for (std::string line; file.ReadLine(line);) {
        if (line.starts_with("//")) continue;
        if (line.starts_with(';')) {
            const size_t mark = std::strlen(kZentrikMark);
            if (!zentrikLines || CompareNoCase(std::string_view(line).substr(0, mark), kZentrikMark) != 0) continue;
            line.erase(0, mark);
        }
        if (line.starts_with('=')) {
            text = line.substr(1) + "\n";
            inText = true;
            continue;
        }
        if (inText && !line.starts_with(':')) {
            text += line + "\n";
            continue;
        }
        if (inText) {
            sessionId = AddSessionText(text);
            inText = false;
            line.erase(0, 1);
        }
        if (!sessionId) continue;
        for (const std::string& pattern : Split(line, ',', false)) AddUserFormatWildcardedSessionString(Trim(pattern), sessionId);
    }
    return true;
}

void SessionStrings::AddUserFormatWildcardedSessionString(const std::string& pattern, uint32_t sessionId) {
    if (pattern.empty()) return;
    const size_t colon = pattern.find(':');
    if (colon == 0 || colon == pattern.npos) {
        E_LOG("Line ignored in MktHours file: %s", pattern);
        return;
    }
    std::string internal;
    if (!Symbology::UserSymbolToInternalSymbol(pattern.c_str(), internal)) return; // an exchange that nobody can ask for
    const CSingleLock lock(m_section);
    const auto [place, isNew] = m_places.emplace(internal, m_entries.size());
    if (isNew)
        m_entries.push_back({internal, sessionId});
    else
        m_entries[place->second].sessionId = sessionId;
}

void SessionStrings::SetBackstop() {
    AddUserFormatWildcardedSessionString("BACKSTOP:*",
                                         AddSessionText(Globals().m_bForceAllSessionsForAks ? kExtendedAsRegular : kBackstop));
}

uint32_t SessionStrings::GetBackstopId() { return FindSessionIdForUserSymbol("BACKSTOP:FOO"); }

uint32_t SessionStrings::AddSessionText(const std::string& text) { return text.empty() ? 0 : m_texts.GetId(text, true); }

uint32_t SessionStrings::FindSessionId(const char* internalSymbol) {
    if (!internalSymbol || !*internalSymbol) return 0;
    const CSingleLock lock(m_section);
    const Entry* best = nullptr;
    for (const Entry& entry : m_entries)
        if (entry.pattern[0] == *internalSymbol && (!best || entry.pattern.size() > best->pattern.size())
            && WildcardMatch(internalSymbol + 1, entry.pattern.c_str() + 1))
            best = &entry;
    return best ? best->sessionId : 0;
}

uint32_t SessionStrings::FindSessionIdForUserSymbol(const char* userSymbol) {
    std::string internal;
    return Symbology::UserSymbolToInternalSymbol(userSymbol, internal) ? FindSessionId(internal.c_str()) : 0;
}

uint32_t SessionStrings::GetSessionId(const char* internalSymbol) {
    if (!internalSymbol || !*internalSymbol) return 0;
    if (!Globals().m_LogonSettings.UseZentrik) {
        const uint32_t id = FindSessionId(internalSymbol);
        if (!id) TheRefData().z2a.Set(internalSymbol, "NO MAP!");
        return id;
    }
    for (const std::string& form : Rewritten(internalSymbol))
        if (const uint32_t id = FindSessionId(form.c_str())) {
            TheRefData().z2a.Set(internalSymbol, form);
            return id;
        }
    const uint32_t id = FindSessionId(internalSymbol);
    return id ? id : GetBackstopId();
}

std::string SessionStrings::GetSessionText(uint32_t sessionId) const { return m_texts.GetString(sessionId); }

void SessionStrings::Clear() {
    const CSingleLock lock(m_section);
    m_entries.clear();
    m_places.clear();
}

void SessionStrings::Dump(std::vector<std::string>& lines) {
    const CSingleLock lock(m_section);
    lines.emplace_back("\n\nSESSION STRINGS SORTED BY esaSessionEntries INDEX\n-------------------------------------------------\n");
    lines.push_back(Format("Entries: %03d\r\n", m_entries.size()));
    for (size_t i = 0; i < m_entries.size(); ++i) {
        const auto& [pattern, sessionId] = m_entries[i];
        std::string text = GetSessionText(sessionId);
        std::ranges::replace(text, '\n', ' ');
        lines.push_back(Format("\r\nAryIndex=0x%08X ", i)
                        + Format("sessionEntry={szPatternInternal='%s';szPatternInterpreted='%s';dwSessionID=%08X;szSession=%s;}\r\n",
                                 pattern, Symbology::InternalSymbolToText(pattern.c_str()), sessionId, text));
    }
}

bool WildcardMatch(const char* text, const char* pattern) {
    for (; *text && *pattern; ++text, ++pattern) {
        if (*pattern == '*') {
            if (!*++pattern) return true;
            text = std::strchr(text, *pattern);
            if (!text) return false;
        }
        if (*pattern == '[') {
            const char* end = std::strchr(pattern, ']');
            if (!end || !std::memchr(pattern + 1, *text, size_t(end - pattern - 1))) return false;
            pattern = end;
        } else if (*pattern == '#' ? !IsDigit(*text) : *pattern != '?' && *pattern != *text) {
            return false;
        }
    }
    return !*text && !*pattern;
}
