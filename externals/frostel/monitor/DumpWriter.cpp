#include "externals/frostel/monitor/DumpWriter.h"

#include "externals/statlib/Modules.h"
#include "externals/statlib/Texts.h"
#include "outside/trandle/Arguments.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace frostel {

static constexpr DWORD kOrdinaryPatience = 10000, kFullPatience = 300000;
static constexpr size_t kLongestCommandLine = 1039;

static std::string HelperPath() { return InstallFolder() + "trandle"; }

void DumpOutcome::Log(EventLogs& logs) const {
    if (markerError) logs.WriteInternal(Format("Can`t setup dump flags, @err=0x%08X", markerError));
    if (tooLong) return logs.WriteInternal("Cannot format process params");
    if (startError) return logs.WriteInternal(Format("run trandle.exe error: %x (%s)", startError, std::strerror(startError)));
    if (late) logs.WriteInternal("Abnormal Trandle.exe termination");
    const std::string message = statlib::TrimText(FromUtf8({output.data(), outputSize}));
    logs.WriteInternal("Make dump message: " + (message.empty() ? Format("<can`t read from pipe, 0x%08X>", EAGAIN) : message));
    logs.WriteInternal("Make dump successfull");
}

DumpWriter::DumpWriter(const MonitorSettings& settings, CHeldFile& marker)
    : m_fullCrashDump(settings.makeFullDump), m_marker(marker), m_folder(NativePath(settings.workingFolder)),
      m_crashFile(m_folder + "crash.dmp"), m_systemInfoFile(m_folder + kSystemInfoFile), m_user(ToUtf8(statlib::KnownUserName())),
      m_product(ToUtf8(statlib::ProgramProductName())), m_version(ToUtf8(statlib::ProgramProductVersion())),
      m_checkHelper(HelperPath(), {.keepOutput = true}), m_crashHelper(HelperPath(), {.keepOutput = true}) {}

void DumpWriter::SetSessionId(const std::string& id) { m_sessionId.Set(ToUtf8(id)); }

std::string DumpWriter::NextFileName(ReportKind kind) {
    return Format("%s%d.dmp", kind == kSnapshot ? "snapshot" : "assert", ++m_dumpCounter);
}

void DumpWriter::DumpCaller(ReportKind kind, const std::string& fileName, EventLogs& logs) {
    logs.WriteInternal("Make dump()...");
    const std::string file = m_folder + fileName;
    const auto outcome = std::make_unique<DumpOutcome>();
    WithOwnPlace([&](const FailurePlace& place) { CreateDumpFile(m_checkHelper, place, kind, file.c_str(), *outcome); });
    outcome->Log(logs);
}

void DumpWriter::DumpCrash(const FailurePlace& place, DumpOutcome& outcome) {
    CreateDumpFile(m_crashHelper, place, kCrash, m_crashFile.c_str(), outcome);
}

void DumpWriter::CreateDumpFile(CHelperProgram& helper, const FailurePlace& place, ReportKind kind, const char* file,
                                DumpOutcome& outcome) {
    outcome.markerError = WriteMarker(m_marker, m_dumpFlags |= kind);

    const bool full = kind == kCrash && m_fullCrashDump;
    const auto process = NumberText::Hex(CurrentProcessId()), thread = NumberText::Hex(place.thread);
    const auto signalInfo = NumberText::Hex(uintptr_t(place.signalInfo)), context = NumberText::Hex(uintptr_t(place.context));
    const auto type = NumberText::Hex(full ? trandle::kFullDump : trandle::kOrdinaryDump);
    const char* const arguments[trandle::kArgumentCount] = {process.Get(), thread.Get(),   signalInfo.Get(),         context.Get(),
                                                            "0x0",         m_user.c_str(), m_product.c_str(),        m_version.c_str(),
                                                            type.Get(),    file,           m_systemInfoFile.c_str(), m_sessionId.Get()};
    size_t length = helper.NativeFile().size();
    for (const char* argument : arguments) length += 1 + std::strlen(argument);
    outcome.tooLong = length > kLongestCommandLine;
    if (outcome.tooLong) return;

    const TracingAllowed tracing;
    outcome.startError = helper.Start(arguments);
    if (outcome.startError) return;
    outcome.late = !helper.Wait(full ? kFullPatience : kOrdinaryPatience);
    outcome.outputSize = helper.ReadOutput(outcome.output).size();
}

} // namespace frostel
