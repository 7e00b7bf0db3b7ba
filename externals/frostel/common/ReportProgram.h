// How the library inside the host calls the program that shows, packs and delivers reports:
//     frostelreport <task> <host program> <host process> <details of the task...>
#pragma once
#include <string>

namespace frostel {

constexpr char kReportProgram[] = "frostelreport";

// Details: dump flags, 1 when an archive has been made, registry keys with ";" between. The program is handed the session's marker.
constexpr char kCrashTask[] = "crash";
constexpr char kEarlierSessionsTask[] = "earlier"; // no details
constexpr char kAssertionTask[] = "assertion";     // details: the message

// Shared memory that exists while the report of a crash is being asked about and delivered.
constexpr char kOpenCrashReport[] = "crash report";

// Exit codes. Any other one means that the program has failed.
enum ReportResult { kReportDone = 0, kReportFailed = 1, kArchiveMade = 10, kAbortChosen = 11, kRetryChosen = 12 };

bool HasDisplay(); // without one nobody could answer a question

} // namespace frostel
