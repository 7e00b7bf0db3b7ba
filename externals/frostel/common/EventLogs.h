// The log files in a session's working folder. A record is one write, so that none is lost in a crash, and writing takes no lock.
#pragma once
#include "externals/frostel/common/MonitorSettings.h"
#include "platform/core/include/Crash.h"

#include <atomic>

namespace frostel {

// clang-format off
enum LogFlag : uint32_t {
    kFlushed = 1, kNotFlushed = 2, kModuleColumn = 4, kObjectColumn = 8, kFileColumn = 16, kFunctionColumn = 32, kLineColumn = 64,
    kThreadColumn = 128, kPlainText = 256
};
// clang-format on

constexpr int64_t kNoLog = -1;

struct LogRecord {
    std::u16string_view module;
    uint32_t object = 0;
    std::u16string_view file, function;
    int32_t line = 0;
    std::u16string_view message;
};

std::string CleanedMessage(std::string_view text); // as it would stand in its column

class EventLogs {
public:
    explicit EventLogs(const MonitorSettings& settings) : m_settings(settings) {}
    ~EventLogs();

    int64_t DefineLogFile(std::string_view name, uint32_t flags); // one thread at a time
    bool WriteLogRecord(int64_t log, const LogRecord& record, bool copyToDebugger = false);
    std::string GetLogName(int64_t log) const; // "" for an unknown one
    void CloseAllLogs();                       // safe in a crashed thread

    // The monitor's own: its diary, which the report program carries on, and the list of failed checks, hangs and crashes.
    void JoinInternalLog();
    void WriteInternal(std::string_view message);
    void WriteEvent(std::string_view message);

private:
    struct LogEntry {
        std::string name;
        uint32_t flags = 0;
        CHeldFile file;
        LogEntry* next = nullptr;

        int64_t Handle() const { return int64_t(reinterpret_cast<intptr_t>(this)); }
    };
    int64_t Add(std::unique_ptr<LogEntry> entry);
    LogEntry* Find(int64_t log) const;
    std::string FullName(const std::string& fileName) const;
    void WriteOwn(const char* log, std::string_view message);

    const MonitorSettings& m_settings;
    std::atomic<LogEntry*> m_newest = nullptr; // the list only grows
    std::atomic<int32_t> m_recordCounter = 0;
    std::atomic<bool> m_closed = false;
};

} // namespace frostel
