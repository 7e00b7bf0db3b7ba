// The monitor of one process, from the loading of the library to the end. Never destroyed: threads may call it as long as they run.
// Unless a comment says otherwise, the caller holds `libraryLock`.
#pragma once
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "externals/frostel/monitor/DumpWriter.h"
#include "externals/frostel/monitor/FreezeMonitor.h"
#include "externals/statlib/JobThread.h"

#include <set>

namespace frostel {

struct FailedCheck {
    std::string file, lastModified;
    int32_t line = 0;
    std::string function, expression;
};

class CrashMonitor {
public:
    static CrashMonitor* Start(); // null when the monitor stays disabled
    void Shutdown();              // takes the lock itself

    std::recursive_timed_mutex libraryLock;
    bool ServesCaller() const; // false after the end, and after a crash for all but the callbacks; needs no lock

    void CleanupOutdatedReports();
    bool AddCustomFileCallback(FrostelClient::CustomFileCallback callback) { return m_customFileCallbacks.insert(callback).second; }
    bool AddEventCallback(FrostelClient::EventCallback callback) { return m_eventCallbacks.insert(callback).second; }
    void AddCustomRegistryKeys(std::string_view keys);
    void SetSessionId(const std::string& id) { m_dumps.SetSessionId(id); }
    int32_t ReportAssertion(const FailedCheck& check, ReportKind kind);

    int64_t DefineLog(const std::string& name, uint32_t flags) { return m_logs.DefineLogFile(name, flags); }
    bool WriteToLog(int64_t log, const LogRecord& record); // without the lock, for which it never waits
    const char16_t* LogFileName(int64_t log);
    const char16_t* WorkingFolder() const { return m_workingFolder.c_str(); }
    int64_t HangsCount() const { return m_freezeMonitor.HangsCount(); } // needs no lock

private:
    struct PendingLogLine {
        int64_t log;
        std::u16string module;
        uint32_t object;
        std::u16string file, function;
        int32_t line;
        std::u16string message;
    };

    explicit CrashMonitor(MonitorSettings settings);
    bool StartThreads();
    void StartFreezeMonitor();
    bool WriteOneLine(int64_t log, const LogRecord& record);
    void ReplayPendingLines();
    void CallEventCallbacks(int32_t code, const std::string& text);
    int32_t AskAboutAssertion(const std::string& message);
    std::optional<int> RunReportProgram(const char* task, const std::vector<std::string>& details);

    // CrashRoad.cpp
    void PrepareForCrash();
    [[noreturn]] void OnCrash(const FailurePlace& place);
    void AwaitCrash(); // on the worker thread, and without the lock; also comes back at the normal end
    void DoHostsPartOfCrash();
    void CollectCustomFiles();

    const MonitorSettings m_settings;
    const std::u16string m_workingFolder;
    EventLogs m_logs{m_settings};
    CHeldFile m_marker;
    DumpWriter m_dumps{m_settings, m_marker};
    FreezeMonitor m_freezeMonitor;
    std::unique_ptr<statlib::JobThread> m_workerThread, m_freezeThread;

    std::set<FrostelClient::CustomFileCallback> m_customFileCallbacks;
    std::set<FrostelClient::EventCallback> m_eventCallbacks;
    std::set<std::string> m_customRegistryKeys;
    std::map<std::string, int32_t> m_assertionCounts;
    std::set<std::u16string> m_logNames; // handed out, and good until the process ends
    bool m_startupCheckDone = false;
    std::atomic<bool> m_archiveMade = false;

    std::mutex m_queueLock; // taken after the library's lock, never before it
    std::vector<PendingLogLine> m_pendingLines;
    std::atomic<bool> m_hasPendingLines = false;

    enum class Phase { Running, Crashed, Ended };
    std::atomic<Phase> m_phase = Phase::Running;

    // All that a crashed thread uses.
    struct {
        std::unique_ptr<CHelperProgram> reportProgram;
        std::string hostProgram;
        LastingText registryKeys;
        CSafeEvent begun, hostsPartDone;
        std::atomic<uint32_t> worker = 0;
        uintptr_t address = 0;
        DumpOutcome dump;
    } m_crash;
};

} // namespace frostel
