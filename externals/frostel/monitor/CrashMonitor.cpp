#include "externals/frostel/monitor/CrashMonitor.h"

#include "externals/frostel/common/ReportProgram.h"
#include "externals/statlib/Settings.h"
#include "externals/statlib/SystemInformation.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/SuiteFolder.h"

namespace frostel {

using namespace statlib;

CrashMonitor::CrashMonitor(MonitorSettings settings) : m_settings(std::move(settings)), m_workingFolder(To16(m_settings.workingFolder)) {}

CrashMonitor* CrashMonitor::Start() {
    std::optional<MonitorSettings> settings = LoadSettings(ProgramPath(), CurrentProcessId());
    if (!settings || !MakeSessionFolders(*settings)) return nullptr;
    std::unique_ptr<CrashMonitor> monitor(new CrashMonitor(std::move(*settings)));
    if (!monitor->StartThreads()) return nullptr;
    const std::string& folder = monitor->m_settings.workingFolder;
    if (monitor->m_marker.Create(folder + kMarkerFile)) WriteMarker(monitor->m_marker, 0);
    monitor->m_logs.WriteInternal("Frostel successfully initialized");
    monitor->m_logs.WriteInternal("Create sysinfo.ini file");
    RememberDisplays();
    monitor->PrepareForCrash();
    monitor->m_workerThread->PostIfIdle([running = monitor.get(), folder](CEvent&) {
        // It takes milliseconds, for which the host's start need not wait.
        if (!WriteSystemInformationFile(folder + kSystemInfoFile, "")) running->m_logs.WriteInternal("Cannot write sysinfo.ini file");
        running->AwaitCrash();
        return 0;
    });
    return monitor.release();
}

bool CrashMonitor::StartThreads() {
    m_workerThread = JobThread::Create();
    if (!m_workerThread) {
        m_logs.WriteInternal("Can't create worker thread");
        return false;
    }
    if (m_settings.detectHangs) StartFreezeMonitor();
    return true;
}

void CrashMonitor::StartFreezeMonitor() {
    m_freezeThread = JobThread::Create();
    if (!m_freezeThread) return m_logs.WriteInternal("Can't create freeze monitor thread");
    const auto takeSnapshot = [this](const FailedCheck& check) {
        const std::lock_guard lock(libraryLock);
        if (ServesCaller()) ReportAssertion(check, kSnapshot);
    };
    const bool started =
        m_freezeThread->PostIfIdle([=, this](CEvent& stop) { return m_freezeMonitor.MonitoringThread(stop, takeSnapshot); });
    m_logs.WriteInternal(started ? "Freeze monitor started" : "Can't start freeze monitor");
}

void CrashMonitor::Shutdown() {
    m_freezeThread.reset();
    {
        constexpr std::chrono::seconds kPatience(2); // another thread may wait in an assertion's box for as long as its user likes
        const std::unique_lock lock(libraryLock, kPatience);
        Phase running = Phase::Running;
        if (!m_phase.compare_exchange_strong(running, Phase::Ended)) Sleep(INFINITE); // a crashed thread ends the process after its report
        m_crash.begun.Set();
        m_workerThread.reset(); // in a short session it may still be writing
        ReplayPendingLines();
        m_logs.WriteInternal("Frostel deinit.");
        MonitorSessionEnd(m_settings, {.dumpFlags = m_dumps.DumpFlags(), .archiveMade = m_archiveMade}, m_logs, m_marker);
    }
    RemoveCrashHandlers();
}

bool CrashMonitor::ServesCaller() const {
    const Phase phase = m_phase;
    return phase == Phase::Running || (phase == Phase::Crashed && CurrentThreadId() == m_crash.worker);
}

std::optional<int> CrashMonitor::RunReportProgram(const char* task, const std::vector<std::string>& details) {
    const FreezeMonitor::HoldUp holdUp(m_freezeMonitor);
    std::vector<std::string> arguments = {task, ProgramPath(), std::to_string(CurrentProcessId())};
    arguments.insert(arguments.end(), details.begin(), details.end());
    const std::optional<int> result = RunProgram(InstallFolder() + kReportProgram, arguments);
    if (!result) {
        const std::string text = Format("Can't start %s%s; reports stay in %s", InstallFolder(), kReportProgram, m_settings.reportRoot);
        m_logs.WriteInternal(text);
        PrintToStandardError(ToUtf8(text) + "\n");
    }
    return result;
}

void CrashMonitor::CleanupOutdatedReports() {
    if (std::exchange(m_startupCheckDone, true)) return;
    if (m_settings.sendLastCrashOnStartup && !FindIncorrectSessions(m_settings).empty())
        m_archiveMade = RunReportProgram(kEarlierSessionsTask, {}) == kArchiveMade;
    DeleteOutdatedArchives(m_settings);
}

void CrashMonitor::AddCustomRegistryKeys(std::string_view keys) {
    for (const std::string& part : SplitText(keys, ";"))
        if (const std::string key = TransformText(kLower | kTrim, part); RegistryRootOf(key)) m_customRegistryKeys.insert(key);
    m_crash.registryKeys.Set(ToUtf8(JoinText({m_customRegistryKeys.begin(), m_customRegistryKeys.end()}, ";")));
}

int32_t CrashMonitor::ReportAssertion(const FailedCheck& check, ReportKind kind) {
    constexpr int32_t kMostDumps = 3, kMostEvents = 9; // of one check
    int32_t& count = m_assertionCounts[Format("%s%d%s%s", check.file, check.line, check.function, check.expression)];
    if (count > kMostEvents) return FrostelClient::kContinue;
    const int32_t number = ++count;
    if (number > kMostEvents) return FrostelClient::kContinue;

    std::optional<FreezeMonitor::HoldUp> holdUp;
    if (kind == kAssertion) holdUp.emplace(m_freezeMonitor);
    const std::string dumpFile = number <= kMostDumps ? m_dumps.NextFileName(kind) : "";
    const std::string message = Format("\nFile: %s\nLast modified: %s\nLine: %d\nFunction: %s\nCondition: %s\n%s", check.file,
                                       check.lastModified, check.line, check.function, check.expression,
                                       dumpFile.empty() ? Format("Dump skipped by count restriction: failed for %d time", number)
                                                        : "Dump saved in file: " + dumpFile);
    const std::string event = CleanedMessage((kind == kSnapshot ? "[snapshot] " : "[assertion] ") + message);
    m_logs.WriteEvent(event);
    if (kind == kAssertion) CallEventCallbacks(FrostelClient::kAssertionEvent, event);
    if (dumpFile.empty()) return FrostelClient::kContinue;
    m_dumps.DumpCaller(kind, dumpFile, m_logs);
    return kind == kAssertion && m_settings.debugMode ? AskAboutAssertion(message) : FrostelClient::kContinue;
}

int32_t CrashMonitor::AskAboutAssertion(const std::string& message) {
    if (!m_settings.guiAllowed || !HasDisplay()) return FrostelClient::kContinue;
    constexpr size_t kLongest = 4096; // the system limits an argument, and the box its text
    switch (RunReportProgram(kAssertionTask, {message.substr(0, kLongest)}).value_or(kReportFailed)) {
    case kAbortChosen: return FrostelClient::kEndProgram;
    case kRetryChosen: return FrostelClient::kBreakIntoDebugger;
    default: return FrostelClient::kContinue;
    }
}

void CrashMonitor::CallEventCallbacks(int32_t code, const std::string& text) {
    const std::u16string wide = To16(text);
    for (const FrostelClient::EventCallback callback : m_eventCallbacks) {
        try {
            callback(code, wide.c_str());
        } catch (...) { m_logs.WriteInternal("Event callback failed"); }
    }
}

bool CrashMonitor::WriteToLog(int64_t log, const LogRecord& record) {
    if (const std::unique_lock lock(libraryLock, std::try_to_lock); lock) {
        ReplayPendingLines();
        return WriteOneLine(log, record);
    }
    constexpr size_t kMostPending = 100'000; // the lock may be held for as long as a dialog is open
    using Text = std::u16string;
    PendingLogLine line = {log,         Text(record.module), record.object, Text(record.file), Text(record.function),
                           record.line, Text(record.message)};
    const std::lock_guard lock(m_queueLock);
    if (m_pendingLines.size() < kMostPending) m_pendingLines.push_back(std::move(line));
    m_hasPendingLines = true;
    return false;
}

bool CrashMonitor::WriteOneLine(int64_t log, const LogRecord& record) {
    return m_logs.WriteLogRecord(log, record, m_settings.debugMode && m_settings.CopiesToDebugger(From16(record.module)));
}

void CrashMonitor::ReplayPendingLines() {
    if (!m_hasPendingLines) return;
    std::unique_lock lock(m_queueLock);
    const std::vector<PendingLogLine> lines = std::exchange(m_pendingLines, {});
    m_hasPendingLines = false;
    lock.unlock();
    for (const PendingLogLine& line : lines)
        WriteOneLine(line.log, {line.module, line.object, line.file, line.function, line.line, line.message});
}

const char16_t* CrashMonitor::LogFileName(int64_t log) {
    const std::string name = m_logs.GetLogName(log);
    return name.empty() ? nullptr : m_logNames.insert(To16(name)).first->c_str();
}

} // namespace frostel
