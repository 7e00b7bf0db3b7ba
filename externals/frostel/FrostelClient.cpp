#include "externals/frostel/include/Frostel/FrostelClient.h"

#include "externals/frostel/common/ReportProgram.h"
#include "externals/frostel/include/Frostel/BuildTime.h"
#include "platform/core/include/Crash.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Threads.h"

#include <csignal>
#include <cstdlib>
#include <exception>

namespace {

constexpr uint32_t kLogFlags = 237; // flushed, with all columns but the source file
constexpr int64_t kNoLog = -1;

std::string SourceName(const char* file) { // without folder and ending
    std::string name = PathTail(file ? file : "");
    name.resize(name.size() - PathExt(name).size());
    return name;
}

const std::u16string& ModuleName() {
    static const std::u16string& name = *new std::u16string(To16(SourceName(ProgramPath().c_str()))); // destructors at exit log too
    return name;
}

int64_t ModuleLog() {
    static const int64_t log = [] {
        const FrostelClient::Entries& entries = FrostelClient::Instance().entries;
        return entries.DefineLog && entries.WriteToLog ? entries.DefineLog(ModuleName().c_str(), kLogFlags) : kNoLog;
    }();
    return log;
}

void AnswerCheck(const char* file, int line, const char* function, const char* expression) {
    PrintFailedCheck(file, line, function, expression); // the monitor may be off, and a developer looks there first
    switch (FrostelClient::Instance().GenerateAssert(SourceName(file).c_str(), BuildTime().c_str(), line, function, expression)) {
    case FrostelClient::kBreakIntoDebugger: std::raise(SIGTRAP); break;
    // The program stands in the middle of its work and its other threads run on, so no static object may be destroyed.
    case FrostelClient::kEndProgram: std::quick_exit(0);
    }
}

std::terminate_handler s_previousHandler;
[[noreturn]] void OnTerminate() {
    std::string what = "pure_call_handler";
    if (const std::exception_ptr thrown = std::current_exception()) {
        what = "terminate";
        try {
            std::rethrow_exception(thrown);
        } catch (const std::exception& e) { what += std::string(": ") + e.what(); } catch (...) {
        }
    }
    E_LOG("%s\n", what);
    FrostelClient::Instance().GenerateAssert("Frostel", BuildTime().c_str(), __LINE__, __func__, what.c_str());
    if (s_previousHandler) s_previousHandler();
    std::abort();
}

} // namespace

static std::u16string Wide(const char* text) { return To16(text ? text : ""); }

FrostelClient& FrostelClient::Instance() {
    static FrostelClient& client = *new FrostelClient;
    return client;
}

FrostelClient::FrostelClient() {
    void* module = LoadModule("frostel.dll");
    if (!module) return;
    const auto find = [module](auto& entry, const char* name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(FindSymbol(module, name));
    };
#define ENTRY(name) find(entries.name, #name)
    ENTRY(CleanupOutdatedReports);
    ENTRY(AddCustomFileCallback);
    ENTRY(AddEventCallback);
    ENTRY(AddCustomRegistryKey);
    ENTRY(GenerateAssert);
    ENTRY(GenerateSnapshot);
    ENTRY(DefineLog);
    ENTRY(WriteToLog);
    ENTRY(GetLogFileName);
    ENTRY(GetWorkingFolder);
    ENTRY(SetSessionID);
    ENTRY(GetParameterValue);
#undef ENTRY
}

int FrostelClient::GenerateAssert(const char* file, const char* modified, int line, const char* function, const char* expression) const {
    if (!entries.GenerateAssert) return -1;
    return entries.GenerateAssert(Wide(file).c_str(), Wide(modified).c_str(), line, Wide(function).c_str(), Wide(expression).c_str());
}

bool FrostelClient::GetParameterValue(const char* name, int64_t* value) const {
    return entries.GetParameterValue && entries.GetParameterValue(Wide(name).c_str(), value);
}

void FrostelClient::CleanupOutdatedReports() const {
    if (entries.CleanupOutdatedReports) entries.CleanupOutdatedReports();
}

void FrostelClient::AddCustomFileCallback(CustomFileCallback callback) const {
    if (entries.AddCustomFileCallback) entries.AddCustomFileCallback(callback);
}

bool FrostelClient::IsCrashReportOpen() { return CSharedMemory(frostel::kOpenCrashReport, 0).Data() != nullptr; }

void FrostelClient::InstallCheckHook() const {
    SetCheckHook(AnswerCheck);
    if (!s_previousHandler) s_previousHandler = std::set_terminate(OnTerminate);
}

bool LogSite::IsOpen() { return ModuleLog() != kNoLog; }

void LogSite::Write(const std::string& message) const {
    const FrostelClient::Entries& entries = FrostelClient::Instance().entries;
    constexpr size_t kLongest = 4096;
    entries.WriteToLog(ModuleLog(), ModuleName().c_str(), uint32_t(reinterpret_cast<uintptr_t>(m_object)), To16(SourceName(m_file)).c_str(),
                       To16(m_function).c_str(), m_line, To16(std::string_view(message).substr(0, kLongest)).c_str());
}
