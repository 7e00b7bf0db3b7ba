#include "quillmod/base/Logging.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Threads.h"
#include "quillmod/base/LoggingManager.h"

#include <atomic>

static constexpr char kLogName[] = "quillmoddebug.log";
static constexpr size_t kLongestTrace = 2047, kLongestDebugLine = 1023;

namespace {

class CLoggingFilter : public ILoggingFilter {
public:
    CLoggingFilter(const char* name, const char* displayName) : m_name(name), m_displayName(displayName) {}
    int IsEnabled() const override { return m_enabled.load(std::memory_order_relaxed); }
    void SetEnabled(int on) override { m_enabled = on; }
    const char* GetName() const override { return m_name; }
    const char* GetDisplayName() const override { return m_displayName; }

private:
    const char *m_name, *m_displayName;
    std::atomic<int> m_enabled = 0;
};

class CLoggingCategory : public ILoggingCategory {
public:
    int IsEnabled() const override { return m_enabled; }
    void SetEnabled(int on) override { m_enabled = on; }
    const char* GetLogName() const override { return kLogName; }
    const char* GetName() const override { return "Quillmod"; }
    const char* GetDisplayName() const override { return "Quillmod API"; }
    void SetLogName(const char*) override {}

private:
    int m_enabled = 0;
};

struct Switches {
    CLoggingCategory category;
    CLoggingFilter filters[17] = {
        // in the order of LogSwitch
        {"trace", "TRACE"},
        {"histmgr", "HistMgr"},
        {"tickmgr", "TickMgr"},
        {"barproc", "BarProc"},
        {"barproc2", "BarProcTrace"},
        {"barproc3", "BarProcTraceDetail"},
        {"barsetproc", "BarSetProc"},
        {"barsetproc2", "BarSetProcTrace"},
        {"barsetproc3", "BarSetProcTraceDetail"},
        {"barsetcache", "Barset Caching"},
        {"md", "Market Depth"}, // one registry key with the next one
        {"md", "Market Depth - Real Time"},
        {"recordrequests", "Record Requests for Playback"},
        {"netu", "NetworkUtils"},
        {"ac", "AuthcodeCache"},
        {"acdet", "ACacheDetails"},
        {"entprov", "EntProv"},
    };
};

// These live until the process ends, since other threads may log while it does.
Switches& AllSwitches() {
    static Switches& switches = *new Switches;
    return switches;
}

struct DebugLogFile {
    CCriticalSection section;
    CFile file;
};

} // namespace

ELoggingManager& GetLoggingManager() {
    static CInternalLM& manager = *new CInternalLM;
    return manager;
}

void RegisterLogFilters() {
    static const bool once = [] {
        for (CLoggingFilter& filter : AllSwitches().filters) GetLoggingManager().RegisterFilter(&AllSwitches().category, &filter);
        GetLoggingManager().LoadAll();
        return true;
    }();
    (void)once;
}

ILoggingFilter& GetLogFilter(LogSwitch which) { return AllSwitches().filters[size_t(which)]; }

void WriteTrace(std::string text) {
    text.resize(std::min(text.size(), kLongestTrace));
    if (text.ends_with('\n')) text.pop_back();
    GetLoggingManager().Log(GetLogFilter(LogSwitch::Trace), "QUILLMOD_TRACE", 1, 3, text);
}

void WriteDebugLog(const std::string& text) {
    static DebugLogFile& log = *new DebugLogFile;
    CSingleLock lock(log.section);
    if (!log.file.IsOpen() && !log.file.Open(TempFolder() + kLogName, CFile::modeCreate | CFile::modeWrite | CFile::shareDenyNone)) return;
    std::ignore = log.file.Write(std::string_view(text).substr(0, kLongestDebugLine)) && log.file.Flush(); // a log has nowhere to complain
}

void QuillmodEventLogger::LogEvent(const char*, int, int, const std::string& message, const char* source) {
    DebugLog("%s::%s\n", source, message);
}
