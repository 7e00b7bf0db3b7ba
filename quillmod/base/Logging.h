// The library's diagnostic output: named switches below one category, and one sink for what passes them. All switches are off unless
// daskel.ini has the master switch on and the registry the switch itself.
#pragma once
#include "platform/core/include/Text.h"

#include <memory>
#include <string>
#include <vector>

class ILoggingEnabled {
public:
    virtual ~ILoggingEnabled() = default;
    virtual int IsEnabled() const = 0;
    virtual void SetEnabled(int on) = 0;
};

class ILoggingFilter : public ILoggingEnabled {
public:
    virtual const char* GetName() const = 0;
    virtual const char* GetDisplayName() const = 0;
};

class ILoggingCategory : public ILoggingEnabled {
public:
    virtual const char* GetLogName() const = 0;
    virtual const char* GetName() const = 0;
    virtual const char* GetDisplayName() const = 0;
    virtual void SetLogName(const char* name) = 0;
    virtual int GetFilterCount() const { return 0; }
    virtual ILoggingFilter* GetFilter(int) const { return nullptr; }
};

// The sink. Levels: 0 errors, 1 warnings, 2 notices, 3 details.
class IEventLogger {
public:
    virtual ~IEventLogger() = default;
    virtual void LogEvent(const char* origin, int line, int level, const std::string& message, const char* source) = 0;
};

class ELoggingManager : public IEventLogger {
public:
    virtual void RegisterFilter(ILoggingCategory* category, ILoggingFilter* filter) = 0;
    virtual void SaveAll() = 0;
    virtual void LoadAll() = 0;
    virtual int GetCategoryCount() const = 0;
    virtual ILoggingCategory* GetCategory(int index) const = 0;
    virtual int GetFilterCount(const ILoggingCategory* category) const = 0;
    virtual ILoggingFilter* GetFilter(const ILoggingCategory* category, int index) const = 0;
    virtual void Reload() = 0;
    virtual int IsEnabled() const = 0;                                            // the master switch
    virtual void SetSink(std::unique_ptr<IEventLogger> logger, int priority) = 0; // stays unless the priority is higher
    virtual void Log(const ILoggingFilter& source, const char* origin, int line, int level, const std::string& message) = 0;
};

ELoggingManager& GetLoggingManager();
void RegisterLogFilters(); // once a process; then every switch is read from the registry

// clang-format off
enum class LogSwitch {
    Trace, HistMgr, TickMgr, BarProc, BarProcTrace, BarProcTraceDetail, BarSetProc, BarSetProcTrace, BarSetProcTraceDetail, BarsetCaching,
    MarketDepth, MarketDepthRealTime, RecordRequests, NetworkUtils, AuthcodeCache, AuthcodeCacheDetails, EntProv
};
// clang-format on
ILoggingFilter& GetLogFilter(LogSwitch which);
inline bool IsLogged(LogSwitch which) { return GetLogFilter(which).IsEnabled(); }

// No argument is formatted while the switch is off.
template <class... A> void LogLine(LogSwitch which, const char* origin, int line, int level, std::string_view format, const A&... args) {
    if (IsLogged(which)) GetLoggingManager().Log(GetLogFilter(which), origin, line, level, Format(format, args...));
}

void WriteTrace(std::string text); // without a line end at its end
template <class... A> void TraceMessage(std::string_view format, const A&... args) {
    if (IsLogged(LogSwitch::Trace)) WriteTrace(Format(format, args...));
}

void WriteDebugLog(const std::string& text); // at most 1023 characters a line
template <class... A> void DebugLog(std::string_view format, const A&... args) {
    if (GetLoggingManager().IsEnabled()) WriteDebugLog(Format(format, args...));
}

// The library's own sink: lines of the debug log.
class QuillmodEventLogger : public IEventLogger {
public:
    void LogEvent(const char* origin, int line, int level, const std::string& message, const char* source) override;
};
