// The working folders of sessions. Each has a marker file, which its process holds open and which tells what dumps it has made.
#pragma once
#include "externals/frostel/common/EventLogs.h"

namespace frostel {

constexpr char kMarkerFile[] = "pelmor.file";

enum ReportKind : uint32_t { kAssertion = 1, kSnapshot = 2, kCrash = 4 }; // bits of the marker

bool MakeSessionFolders(const MonitorSettings& settings);
int WriteMarker(CHeldFile& marker, uint32_t dumpFlags); // 0 or the system's error number; safe in a crashed thread

// The folders of ended sessions that are worth a report. Those of the other ended sessions are deleted.
std::vector<std::string> FindIncorrectSessions(const MonitorSettings& settings);

// One ZIP archive in the Sent folder with each source under its own name; nothing, and no file, when that fails.
std::optional<std::string> WriteReportArchive(const MonitorSettings& settings, const std::vector<std::string>& sources);

bool DeleteOutdatedArchives(const MonitorSettings& settings);

enum class ReportState { NothingSent, Sent, KeptForNextStart };

struct SessionState {
    uint32_t dumpFlags = 0;
    bool archiveMade = false;    // of this session or of earlier ones
    bool folderArchived = false; // of this one
    ReportState report = ReportState::NothingSent;
};
void MonitorSessionEnd(const MonitorSettings& settings, SessionState state, EventLogs& logs, CHeldFile& marker);

} // namespace frostel
