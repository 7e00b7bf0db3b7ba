// Has the dump helper write dumps of this process. All that a dump needs is prepared, so that a crashed thread can ask for one.
#pragma once
#include "externals/frostel/common/Sessions.h"
#include "externals/frostel/monitor/SafeText.h"

namespace frostel {

constexpr char kSystemInfoFile[] = "sysinfo.ini";

// What became of a dump. It is noted first and logged afterwards, as a crashed thread can't log.
struct DumpOutcome {
    int markerError = 0, startError = 0;
    bool tooLong = false, late = false;
    std::array<char, 10240> output;
    size_t outputSize = 0;

    void Log(EventLogs& logs) const;
};

class DumpWriter {
public:
    DumpWriter(const MonitorSettings& settings, CHeldFile& marker);

    void SetSessionId(const std::string& id);
    uint32_t DumpFlags() const { return m_dumpFlags; }

    std::string NextFileName(ReportKind kind);                                      // of a failed check or a snapshot
    void DumpCaller(ReportKind kind, const std::string& fileName, EventLogs& logs); // both by one thread at a time
    void DumpCrash(const FailurePlace& place, DumpOutcome& outcome);                // safe in a crashed thread

private:
    void CreateDumpFile(CHelperProgram& helper, const FailurePlace& place, ReportKind kind, const char* file, DumpOutcome& outcome);

    const bool m_fullCrashDump;
    CHeldFile& m_marker;
    const std::string m_folder, m_crashFile, m_systemInfoFile, m_user, m_product, m_version; // as the helper gets them
    LastingText m_sessionId;
    CHelperProgram m_checkHelper, m_crashHelper; // a crash may come in the middle of a check's dump
    std::atomic<uint32_t> m_dumpFlags = 0;
    int m_dumpCounter = 0;
};

} // namespace frostel
