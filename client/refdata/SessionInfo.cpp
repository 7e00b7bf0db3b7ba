#include "client/refdata/SessionInfo.h"

#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Calendar.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <utility>

namespace {

constexpr uint32_t kWeek = 7 * ETime::kDay;

// The hours that came with a symbol's information, for requests that were made before it had a number.
std::string FindOwnText(const char* asked) {
    std::string exchange, symbol;
    Symbology::SplitExchangeAndSymbol(Upper(asked), exchange, symbol);
    const char* official = TheRefData().officialSymbols.GetString(symbol.c_str());
    if (!official || !E_ASSERT(*official == '=')) return "";
    const std::string text = TheRefData().sessionTexts.Get(official + 1);
    E_ASSERT(!text.empty());
    return text;
}

// "9:30" or, for the day before, "-17:00"
int ReadMinutes(std::string_view text, bool& dayBefore) {
    text = text.substr(std::min(text.find_first_not_of(' '), text.size()));
    dayBefore = text.starts_with('-');
    const size_t colon = text.find(':');
    const int hours = std::abs(std::clamp(ParseInt(text), -48, 48));
    return hours * 60 + (colon == text.npos ? 0 : std::clamp(ParseInt(text.substr(colon + 1)), 0, 59));
}

Session ReadSession(std::string_view text) { // "9:30,16:00,1"
    const std::vector<std::string> parts = Split(text, ',');
    bool openedBefore = false, closedBefore = false;
    const int open = ReadMinutes(parts[0], openedBefore);
    const int close = parts.size() > 1 ? ReadMinutes(parts[1], closedBefore) : open;
    Session session;
    session.start = openedBefore ? open - kMinutesPerDay : open;
    session.length = close - open;
    if (openedBefore ? !closedBefore : session.length < 0) session.length += kMinutesPerDay;
    session.length = std::max(session.length, 0);
    session.kind = parts.size() > 2 ? uint8_t(ParseInt(parts[2])) : uint8_t(0);
    return session;
}

} // namespace

bool SessionInfo::Init(const HoursQuery& query) {
    Clear();
    std::string text = TheRefData().sessions.GetSessionText(query.sessionId);
    if (text.empty() && Globals().m_LogonSettings.UseZentrik) {
        E_ASSERT(!"a request without trading hours");
        text = FindOwnText(query.symbol);
    }
    createSessions(text.empty() ? kDefaultSessions : text, query.kindMask);
    if (m_defs.empty()) return false;
    if (query.start.GetValue()) Seek(query.start, false);
    return true;
}

// Lines: "20051225H" is a holiday, "18010101{62[9:30,16:00,1]}" a definition from its date on, "20051125P{2[9:30,13:00,1]}" one for its
// date only, "20051126P" repeats the last of these for another date.
void SessionInfo::createSessions(const std::string& text, uint8_t kindMask) {
    m_kindMask = kindMask;
    for (const std::string& line : Split(text, '\n', false)) {
        const size_t digits = std::min(line.find_first_not_of("0123456789"), line.size());
        const std::string_view rest = std::string_view(line).substr(digits);
        SessionDef def;
        def.date.SetYMDFromNumber(ParseInt(line));
        if (rest.starts_with('H')) {
            m_holidays.insert(def.date);
            if (!rest.starts_with(kOwnSessionsHoliday)) m_closedEvenings.insert(def.date);
            continue;
        }
        if (Trim(line).empty()) continue;
        if (rest.starts_with('P')) def.kind = rest.starts_with("P{") ? 2 : 1;
        ReadDefinition(def, rest, text);
        m_defs.push_back(std::move(def));
    }
}

void SessionInfo::ReadDefinition(SessionDef& def, std::string_view line, const std::string& text) {
    const auto damaged = [&](const char* what) {
        ReportCheck(__FILE__, __LINE__, "SessionInfo::createSessions", what);
        E_LOG("Sessions-line == \"%s\"", text);
    };
    SessionDOW group;
    bool open = false;
    for (size_t i = 0; i < line.size(); ++i) {
        const std::string_view after = line.substr(i + 1);
        if (line[i] == '{') {
            if (open) damaged("Double '{' in SessionStrings");
            group = {ParseInt(after), {}};
            open = true;
        } else if (line[i] == '[') {
            const std::string_view session = after.substr(0, after.find(']'));
            if (open) group.sessions.push_back(ReadSession(session));
            i += session.size();
        } else if (line[i] == '}') {
            if (open)
                def.groups.push_back(std::exchange(group, {}));
            else
                damaged("Bad sessions string in sym-file, may be wrong uploading");
            open = false;
        }
    }
}

const SessionDef* SessionInfo::FindSessionDef(ETime day) const {
    for (size_t i = m_defs.size(); i-- > 1;) {
        const SessionDef& def = m_defs[i];
        if (def.kind == 0 ? day >= def.date : def.kind == 2 && day == def.date) return &def;
        if (def.kind != 1 || day != def.date) continue;
        while (i-- > 0)
            if (m_defs[i].kind == 2) return &m_defs[i];
        return nullptr;
    }
    return m_defs.empty() ? nullptr : m_defs.data();
}

void SessionInfo::BuildWeeklyCache(ETime time) {
    const uint32_t toSunday = uint32_t(time.GetDayOfWeek()) * ETime::kDay;
    const ETime week = time.GetDate().GetValue() - std::min(time.GetDate().GetValue(), toSunday);
    if (week == m_week && !m_cache.empty()) return;
    m_week = week;
    m_cache.clear();
    for (int i = 0; i < 7; ++i) {
        const ETime day = week + ETime(uint32_t(i) * ETime::kDay);
        const SessionDef* def = m_holidays.contains(day) ? nullptr : FindSessionDef(day);
        if (!def) continue;
        const auto group = std::ranges::find_if(def->groups, [&](const SessionDOW& g) { return (g.days & (64 >> i)) != 0; });
        if (group == def->groups.end()) continue;
        for (const Session& session : group->sessions) {
            if (!(session.kind & m_kindMask)) continue;
            if (session.start < 0 && m_closedEvenings.contains(day - ETime(ETime::kDay))) continue;
            const ETime open = day.GetValue() + uint32_t(session.start) * ETime::kMinute;
            m_cache.push_back({open, open + ETime(uint32_t(session.length) * ETime::kMinute), session.kind, day});
        }
    }
    std::ranges::stable_sort(m_cache, {}, &Cached::open);
    if (m_cache.empty()) m_cache.push_back({week, week, 0, week}); // so that stepping never stands still
}

int SessionInfo::getIndexInWeeklyCache(ETime time, bool forward) {
    if (time.GetValue() <= 10 * ETime::kDay) {
        E_LOG("giwc et == %d!\n", time.GetValue());
        return 0;
    }
    for (;;) {
        int i = 0;
        for (; i < int(m_cache.size()); ++i) {
            const Cached& session = m_cache[size_t(i)];
            if (session.open <= time && time < session.close) return i;
            if (session.close < time) continue;
            if (forward) return i;
            break;
        }
        if (!forward && i > 0) return i - 1;
        BuildWeeklyCache(forward ? m_week + ETime(kWeek + 1) : m_week - ETime(1));
    }
}

int SessionInfo::Seek(ETime time, bool forward) {
    BuildWeeklyCache(time);
    return m_current = getIndexInWeeklyCache(time, forward);
}

bool SessionInfo::IsOpen(ETime time) {
    Seek(time, false);
    return GetOpen() <= time && time < GetClose();
}

void SessionInfo::StepBack() {
    if (m_current > 0)
        --m_current;
    else if (!m_cache.empty())
        Seek(std::min(m_week, m_cache.front().open) - ETime(1), false);
}

void SessionInfo::StepForward() {
    if (m_current + 1 < int(m_cache.size()))
        ++m_current;
    else if (!m_cache.empty())
        Seek(std::max(m_week + ETime(kWeek), m_cache.back().close + ETime(1)), true);
}

const SessionInfo::Cached* SessionInfo::Current(const char* function) const {
    if (m_current >= 0 && m_current < int(m_cache.size())) return &m_cache[size_t(m_current)];
    ReportCheck(__FILE__, __LINE__, function, ("Index error in " + std::string(function)).c_str());
    return nullptr;
}

ETime SessionInfo::GetOpen() const {
    const Cached* session = Current("SessionInfo::GetOpen");
    return session ? session->open : ETime();
}

ETime SessionInfo::GetClose() const {
    const Cached* session = Current("SessionInfo::GetClose");
    return session ? session->close : ETime();
}

uint16_t SessionInfo::GetInfo() const {
    const Cached* session = Current("SessionInfo::GetInfo");
    return session ? session->kind : uint16_t(0);
}

ETime SessionInfo::GetTradingDay() const {
    const Cached* session = Current("SessionInfo::GetTradingDay");
    return session ? session->day : ETime();
}

ETime SessionInfo::GetNextOpen() const { return m_current + 1 < int(m_cache.size()) ? m_cache[size_t(m_current + 1)].open : ETime(); }

template <class Test> bool SessionInfo::AllSessions(Test test) const {
    for (const SessionDef& def : m_defs)
        for (const SessionDOW& group : def.groups)
            for (const Session& session : group.sessions)
                if (session.kind & m_kindMask && !test(session)) return false;
    return true;
}

bool SessionInfo::AllLengthsDivisibleBy(int minutes) const {
    return minutes > 0 && AllSessions([&](const Session& session) { return session.length % minutes == 0; });
}

bool SessionInfo::AllOpensOnGrid(int origin, int minutes) const {
    return minutes > 0 && AllSessions([&](const Session& session) { return (session.start - origin) % minutes == 0; });
}

Session SessionInfo::GetRegularSession() const {
    Session regular{0, 0, 255};
    for (const SessionDef& def : m_defs) {
        if (def.kind != 0) continue;
        for (const SessionDOW& group : def.groups) {
            const auto found = std::ranges::find(group.sessions, 1, &Session::kind);
            if (found != group.sessions.end()) regular = *found;
        }
    }
    return regular;
}

void SessionInfo::Clear() {
    m_defs.clear();
    m_holidays.clear();
    m_closedEvenings.clear();
    m_cache.clear();
    m_week = 0;
    m_current = 0;
}
