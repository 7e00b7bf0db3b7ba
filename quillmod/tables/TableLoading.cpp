// Where the symbol defaults find their table files, how they read them and when they read them again.
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "quillmod/base/Logging.h"
#include "quillmod/tables/SessionManager.h"
#include "quillmod/tables/SymbolDefaults.h"
#include "quillmod/tables/TableFileWatcher.h"

#include <cstdio>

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
        ExchangeSpec exchange = CopyExchange(name);
        exchange.m_delay = minutes;
        PutExchange(std::move(exchange));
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
    for (const ServiceItem& service : services.GetItems()) {
        ExchangeSpec exchange = CopyExchange(service.code);
        exchange.m_description = service.description;
        PutExchange(std::move(exchange));
    }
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
    if (path.empty()) return path;
    const std::string joined = JoinTagLines(text, TagLines::Trimmed);
    const bool exchanges = ReadMontageExchanges(joined, m_montageExchanges), sources = ReadSourcesInLots(joined, m_sourcesInLots);
    if (!exchanges || !sources) TraceDamage("misc.tab");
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
