// From the signal to the end of the process. The crashed thread can't be trusted with the heap or a lock, and no other thread for certain
// either. So the dump comes first, then a worker does what only the host can do, within a limit, and another process does the rest.
#include "externals/frostel/common/ReportProgram.h"
#include "externals/frostel/monitor/CrashMonitor.h"
#include "externals/statlib/Modules.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"

namespace frostel {

static constexpr DWORD kHostPatience = 10000;
static constexpr int kCrashExitCode = 1;

static CrashMonitor* s_monitor = nullptr;

void CrashMonitor::PrepareForCrash() {
    m_crash.reportProgram =
        std::make_unique<CHelperProgram>(InstallFolder() + kReportProgram, CHelperProgram::Options{.handOver = &m_marker});
    m_crash.hostProgram = ToUtf8(ProgramPath());
    s_monitor = this;
    InstallCrashHandlers({.first = [](const FailurePlace& place) { s_monitor->OnCrash(place); },
                          .later =
                              [](uint32_t thread) {
                                  if (thread == s_monitor->m_crash.worker) s_monitor->m_crash.hostsPartDone.Set(); // in a callback
                              }});
}

// Only what is safe in a crashed thread.
void CrashMonitor::OnCrash(const FailurePlace& place) {
    Phase running = Phase::Running;
    if (!m_phase.compare_exchange_strong(running, Phase::Crashed)) EndProcess(kCrashExitCode); // the session's folder is going already
    m_freezeMonitor.HoldUpForGood();
    m_dumps.DumpCrash(place, m_crash.dump);

    m_crash.address = place.address;
    m_crash.begun.Set();
    m_crash.hostsPartDone.Wait(kHostPatience);

    LeaveDesktop();
    m_logs.CloseAllLogs();
    const auto process = NumberText::Decimal(CurrentProcessId()), dumpFlags = NumberText::Decimal(m_dumps.DumpFlags());
    const char* const arguments[] = {kCrashTask,      m_crash.hostProgram.c_str(), process.Get(),
                                     dumpFlags.Get(), m_archiveMade ? "1" : "0",   m_crash.registryKeys.Get()};
    if (m_crash.reportProgram->Start(arguments) == 0) {
        m_crash.reportProgram->Wait(INFINITE);
    } else {
        PrintToStandardError("The program has crashed. Its report is kept for the next start, because this cannot be started: ");
        PrintToStandardError(m_crash.reportProgram->NativeFile());
        PrintToStandardError("\n");
    }
    EndProcess(kCrashExitCode);
}

void CrashMonitor::AwaitCrash() {
    m_crash.worker = CurrentThreadId();
    m_crash.begun.Wait(INFINITE);
    if (m_phase == Phase::Crashed) DoHostsPartOfCrash();
    m_crash.hostsPartDone.Set();
}

void CrashMonitor::DoHostsPartOfCrash() {
    // Whoever keeps the lock longer has crashed or waits inside an export, and no export lets another thread in any more.
    constexpr std::chrono::seconds kLockPatience(1);
    const std::unique_lock lock(libraryLock, kLockPatience);
    m_logs.WriteInternal("Make dump()...");
    m_crash.dump.Log(m_logs);
    const std::string event = CleanedMessage(
        Format("[application crash] \nModule: %s\nAddress: %#x", statlib::ModuleNameAt(m_crash.address), uint64_t(m_crash.address)));
    m_logs.WriteEvent(event);
    ReplayPendingLines();
    CallEventCallbacks(FrostelClient::kCrashEvent, event);
    CollectCustomFiles();
    ReplayPendingLines();
}

static std::string CustomFileNames(FrostelClient::CustomFileCallback callback) {
    try {
        return From16(GuardedText(callback()).value_or(u""));
    } catch (...) { return ""; }
}

void CrashMonitor::CollectCustomFiles() {
    using namespace statlib;
    for (const FrostelClient::CustomFileCallback callback : m_customFileCallbacks) {
        const std::vector<std::string> names = SplitText(CustomFileNames(callback), ";");
        if (names.empty()) m_logs.WriteInternal("Get custom file name via callback failed");
        for (const std::string& name : names) {
            const std::string source = TrimText(name), lower = ToLowerText(source);
            if (const int error = CopyFile(source, m_settings.workingFolder + PathTail(lower)))
                m_logs.WriteInternal(Format("Custom file %s copy failed. Last err: %x", lower, error));
        }
    }
}

} // namespace frostel
