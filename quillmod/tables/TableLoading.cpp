// Where the symbol defaults find their table files, how they read them and when they read them again.
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"
#include "quillmod/manager/Logging.h"
#include "quillmod/manager/TextSplit.h"
#include "quillmod/tables/SessionManager.h"
#include "quillmod/tables/SymbolDefaults.h"
#include "quillmod/tables/TableFileWatcher.h"

#include <cstdio>
#include <utility>

using Collection = CSOLSymbolDefaultCollection;

struct Collection::Table {
    const char* file;
    std::string (Collection::*read)();
    bool needed = false;       // nothing works without it
    const char* again[3] = {}; // files that build on this one
};

// In the order of loading: Specs.tab needs the time zones and session groups, and the tables behind it add to what it says of exchanges.
const Collection::Table Collection::kTables[12] = {
    {"KvrDaylightRules.tab", &Collection::LoadSummerTimeRules},
    {"KvrExgMap.tab", &Collection::LoadExchangeMap},
    {"Sessions.tab", &Collection::LoadSessions, false, {"Specs.tab", "DelayPeriod.tab", "dksvcice.tab"}},
    {"Specs.tab", &Collection::LoadSpecs, true, {"DelayPeriod.tab", "dksvcice.tab"}},
    {"calendars.tab", &Collection::LoadCalendars, true},
    {"DelayPeriod.tab", &Collection::LoadDelayPeriods},
    {"dksvcice.tab", &Collection::LoadServices},
    {"indices.tab", &Collection::LoadIndices},
    {"corpacts.tab", &Collection::LoadSplitAdjustments},
    {"misc.tab", &Collection::LoadMiscTables},
    {"tsxbrokernames.tab", &Collection::LoadTsxBrokerNames},
    {"rtdelcode.tab", &Collection::LoadRtDelCodes},
};

static std::string FolderSetting(const char* section, const char* key, const char* file) {
    std::string folder = GetPrivateProfileString(section, key, "", 260, file);
    if (!folder.empty() && folder.back() != '\\' && folder.back() != '/') folder += '\\';
    return folder;
}

bool Collection::Load(bool watchTables, int watcherDelaySeconds, bool skipSessions) {
    if (m_loaded) return true;
    m_skipSessions = skipSessions;
    m_loaded = LoadAllTables(watchTables, watcherDelaySeconds);
    return m_loaded;
}

bool Collection::LoadAllTables(bool watchTables, int watcherDelaySeconds) {
    m_filePath = FolderSetting("DASKEL", "FilePath", "Daskel.ini");
    m_dataPath = FolderSetting("Data", "Path", "morlith.ini");
    std::vector<std::string> paths;
    for (const Table& table : kTables) {
        paths.push_back((this->*table.read)());
        if (table.needed && paths.back().empty()) return false;
    }
    for (size_t i = 0; watchTables && i < paths.size(); ++i) {
        if (paths[i].empty() && !m_filePath.empty()) paths[i] = m_filePath + "PelText\\" + kTables[i].file; // should it come
        m_watchers.push_back(std::make_unique<TableFileWatcher>(paths[i], watcherDelaySeconds,
                                                                [this, i](const std::string& path) { Reload(kTables[i], path); }));
    }
    return true;
}

void Collection::Reload(const Table& table, const std::string& path) {
    std::printf("\nReloading %s ", path.c_str());
    (this->*table.read)();
    std::printf(" Finished\n");
    for (const char* file : table.again) {
        if (!file) break;
        std::printf("Reloading %s ", file);
        for (const Table& other : kTables)
            if (std::string_view(other.file) == file) (this->*other.read)();
        std::printf(" Finished\n");
    }
    std::fflush(stdout);
}

std::string Collection::FindTableFile(const char* fileName, std::string& text) const {
    for (const std::string& path : {m_filePath + "PelText\\" + fileName, m_filePath + fileName, m_dataPath + fileName})
        if (ReadWholeFile(path, text)) return path;
    TraceMessage("%s was not found\n", fileName);
    return "";
}

static void TraceDamage(const char* fileName) { TraceMessage("%s is missing or damaged\n", fileName); }

std::string Collection::LoadSummerTimeRules() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("KvrDaylightRules.tab", text);
    if (!path.empty() && !ReadSummerTimeRules(JoinTagLines(text, TagLines::Plain), m_summerTimeRules)) TraceDamage("KvrDaylightRules.tab");
    return path;
}

std::string Collection::LoadExchangeMap() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("KvrExgMap.tab", text);
    if (!path.empty() && !ReadExchangeMap(JoinTagLines(text, TagLines::Plain), m_zonesByExchange, m_zonesByTimeZone))
        TraceDamage("KvrExgMap.tab");
    return path;
}

// ---- Specs.tab and calendars.tab, whose lines are read here: they know escapes and take a last field without an end

template <size_t count> static void SplitFields(std::string_view line, char delimiter, std::array<std::string_view, count>& fields) {
    fields = {};
    size_t position = 0;
    for (size_t i = 0; i < count && position != line.npos; ++i) {
        const size_t next = i + 1 < count ? line.find(delimiter, position + 1) : line.npos;
        fields[i] = line.substr(position + 1, next == line.npos ? next : next - position - 1);
        position = next;
    }
}

template <class Call> static void ForEachLine(std::string_view text, Call call) {
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        const std::string_view line = text.substr(at, end - at);
        call(line.ends_with('\r') ? line.substr(0, line.size() - 1) : line);
        at = end + 1;
    }
}

static void ReplaceAll(std::string& text, std::string_view from, std::string_view to) {
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
}

std::string Collection::LoadSpecs() {
    static constexpr struct {
        std::string_view keyword;
        size_t required; // a field that is never empty
        void (Collection::*add)(const std::string& line, const SpecFields& fields);
    } kRecords[] = {
        {"SpecClass", 3, &Collection::AddClass},
        {"SpecInstrument", 1, &Collection::AddInstrument},
        {"SpecTimezone", 1, &Collection::AddTimeZone},
        {"SpecExchange", 1, &Collection::AddExchange},
    };
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("Specs.tab", text);
    if (path.empty()) return path;
    m_replaced.push_back(std::exchange(m_specs, std::make_shared<Specs>()));
    char delimiter = '|';
    ForEachLine(text, [&](std::string_view written) {
        if (!written.starts_with(delimiter)) return;
        std::string line(written);
        ReplaceAll(line, "\\(", "(");
        ReplaceAll(line, "\\|", "|");
        SpecFields fields;
        SplitFields(line, delimiter, fields);
        if (fields[0] == "ChangeDelimiter" && !fields[1].empty()) delimiter = fields[1][0];
        for (const auto& record : kRecords)
            if (fields[0] == record.keyword && !fields[record.required].empty()) (this->*record.add)(line, fields);
    });
    return path;
}

static void FillSpec(SymbolSpec& spec, const std::string& line, std::string_view name, std::string_view description,
                     std::string_view format, std::string_view otherFormat, std::string_view exchange) {
    spec.m_sourceLine = line;
    spec.m_name = name;
    spec.m_description = description;
    spec.m_priceFormatText = format;
    spec.m_exchange = exchange;
    SetPriceFormat(spec.m_priceFormat, format.empty() ? otherFormat : format);
}

void Collection::AddClass(const std::string& line, const SpecFields& fields) {
    SymbolSpecClass spec;
    FillSpec(spec, line, fields[1], fields[2], fields[4], fields[8], fields[5]);
    spec.m_minimumTick = ParseDouble(fields[8]);
    spec.ParseSessionText(fields[10], GetExchangeOffset(fields[5]));
    if (const std::string group = Trim(fields[12]); !group.empty()) ApplySessionGroup(group, spec);
    spec.m_pattern = fields[3];
    static constexpr std::string_view kReplacements[][2] = {{"\\(", "("}, {"\\)", ")"}, {"*+", "+"}, {"+*", "+"}};
    for (const auto& [from, to] : kReplacements) ReplaceAll(spec.m_pattern, from, to);
    spec.m_pattern += '$';
    if (spec.m_expression.Compile(spec.m_pattern)) m_specs->classes.push_back(std::move(spec));
}

void Collection::AddInstrument(const std::string& line, const SpecFields& fields) {
    SymbolSpec spec;
    FillSpec(spec, line, fields[1], fields[2], fields[4], fields[8], fields[5]);
    spec.ParseSessionText(fields[10], GetExchangeOffset(fields[5]));
    m_specs->instruments.insert_or_assign(std::string(fields[1]), std::move(spec));
}

void Collection::AddTimeZone(const std::string& line, const SpecFields& fields) {
    static constexpr std::string_view kSummerTimeZones[] = {"Alaska",   "Mountain", "Central",   "Mexico",     "Eastern",
                                                            "Atlantic", "British",  "W. Europe", "Romance",    "Central Europe",
                                                            "GFT",      "Russian",  "Sydney",    "New Zealand"};
    TimeZoneSpec zone{line, std::string(fields[1]), std::string(fields[2]), ParseInt(fields[3])};
    if (std::find(std::begin(kSummerTimeZones), std::end(kSummerTimeZones), fields[1]) != std::end(kSummerTimeZones)) {
        zone.m_summerTimeNamed = 1;
        zone.m_offset += GetZoneSummerTimeShift(int32_t(std::min<int64_t>(Now(), INT32_MAX)), fields[1]);
    }
    m_specs->timeZones.insert_or_assign(std::string(fields[1]), std::move(zone));
}

void Collection::AddExchange(const std::string& line, const SpecFields& fields) {
    ChangeExchange(fields[1], [&](ExchangeSpec& exchange) {
        exchange = {
            line, std::string(fields[1]), std::string(fields[2]), std::string(fields[4]), std::string(fields[5]), std::string(fields[6]),
            true};
    });
}

template <class Change> void Collection::ChangeExchange(std::string_view name, Change change) {
    const auto [number, isNew] = m_specs->exchangeNumbers.try_emplace(std::string(name), m_specs->exchanges.size());
    auto changed = std::make_shared<ExchangeSpec>();
    if (isNew)
        m_specs->exchanges.emplace_back();
    else
        *changed = *m_specs->exchanges[number->second];
    changed->m_name = name;
    change(*changed);
    if (!isNew) m_replaced.push_back(m_specs->exchanges[number->second]);
    m_specs->exchanges[number->second] = std::move(changed);
}

void Collection::ApplySessionGroup(const std::string& group, SymbolSpec& spec) {
    if (!m_sessionManager) return;
    const int32_t offset = GetExchangeOffset(spec.m_exchange);
    spec.m_sessionCount = 0;
    for (const CSpecSession& session : m_sessionManager->getSessions(group)) {
        if (spec.m_sessionCount == std::ssize(spec.m_sessions)) break;
        spec.m_sessions[spec.m_sessionCount] = session;
        spec.m_sessions[spec.m_sessionCount++].shiftSide(offset);
    }
}

std::string Collection::LoadCalendars() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("calendars.tab", text);
    if (path.empty()) return path;
    std::map<std::string, std::shared_ptr<CSOLSpecCalendar>> read;
    std::string name;
    const auto start = [&] {
        auto& calendar = read[name] = std::make_shared<CSOLSpecCalendar>();
        calendar->m_name = name;
    };
    ForEachLine(text, [&](std::string_view line) {
        if (!line.starts_with('|')) return;
        SpecFields fields;
        SplitFields(line, '|', fields);
        if (fields[0] == "STRING" && fields[1] == "SpecCalendar") {
            name = fields[2];
            start();
        } else if (fields[0] == "DATE") {
            std::vector<std::string> date;
            SplitTokens(fields[2], date, "/");
            if (date.size() != 3) return;
            if (!read.contains(name)) start();
            read[name]->m_dates.push_back({std::string(fields[1]), ParseInt(date[2]), ParseInt(date[0]), ParseInt(date[1])});
        }
    });
    for (auto& [key, calendar] : read) {
        auto& place = m_calendars[key];
        if (place) m_replaced.push_back(std::move(place));
        place = std::move(calendar);
    }
    return path;
}

// ---- the other tables

std::string Collection::LoadSessions() {
    if (m_skipSessions) return "";
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("Sessions.tab", text);
    if (path.empty()) return path;
    const std::string joined = JoinTagLines(text, TagLines::All);
    m_sessionManager = std::make_unique<SessionManager>(joined);
    if (!m_sessionManager->Parse()) TraceDamage("Sessions.tab");
    return path;
}

std::string Collection::LoadDelayPeriods() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("DelayPeriod.tab", text);
    if (path.empty()) return path;
    const bool good = ReadDelayPeriods(JoinTagLines(text, TagLines::All), [this](std::string_view name, int32_t minutes) {
        ChangeExchange(name, [&](ExchangeSpec& exchange) { exchange.m_delay = minutes; });
    });
    if (!good) TraceDamage("DelayPeriod.tab");
    return path;
}

std::string Collection::LoadServices() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("dksvcice.tab", text);
    if (path.empty()) return path;
    ServiceTable services;
    if (!services.Load(path, -1)) TraceDamage("dksvcice.tab");
    for (const ServiceItem& service : services.GetItems())
        ChangeExchange(service.code, [&](ExchangeSpec& exchange) { exchange.m_description = service.description; });
    return path;
}

std::string Collection::LoadIndices() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("indices.tab", text);
    if (!path.empty() && !m_indices.LoadTabIndexFile(path)) TraceDamage("indices.tab");
    return path;
}

std::string Collection::LoadSplitAdjustments() {
    CSingleLock lock(m_section);
    if (m_filePath.empty()) return "";
    const std::string path = m_filePath + "corpacts.tab";
    if (!ReadSplitTable(path, m_splits)) TraceDamage("corpacts.tab");
    return path;
}

std::string Collection::LoadMiscTables() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("misc.tab", text);
    const std::string joined = JoinTagLines(text, TagLines::Trimmed);
    if (!path.empty() && (!ReadMontageExchanges(joined, m_montageExchanges) || !ReadSourcesInLots(joined, m_sourcesInLots)))
        TraceDamage("misc.tab");
    return path;
}

std::string Collection::LoadTsxBrokerNames() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("tsxbrokernames.tab", text);
    if (!path.empty() && !ReadTsxBrokerNames(JoinTagLines(text, TagLines::Trimmed), m_tsxBrokers)) TraceDamage("tsxbrokernames.tab");
    return path;
}

std::string Collection::LoadRtDelCodes() {
    CSingleLock lock(m_section);
    if (m_filePath.empty()) return "";
    const std::string path = m_filePath + "rtdelcode.tab";
    if (!ReadRtDelCodes(path, m_rtDelCodes)) TraceDamage("rtdelcode.tab");
    return path;
}
