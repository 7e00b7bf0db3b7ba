// The twelve functions of the library. Each may be called at any time and with any pointer; a disabled monitor gives fixed answers.
#include "externals/frostel/monitor/CrashMonitor.h"

using namespace frostel;

namespace {

void EndSession();

// Loading the library starts the monitor. The normal end of the process ends its session, and so does Abort in an assertion's box.
const struct Library {
    CrashMonitor* const monitor = CrashMonitor::Start();
    Library() { std::at_quick_exit(EndSession); }
    ~Library() { EndSession(); }
} s_library;

void EndSession() {
    if (s_library.monitor) s_library.monitor->Shutdown();
}

template <class Result, class Call> Result WithMonitor(Result otherwise, Call call) {
    CrashMonitor* const monitor = s_library.monitor;
    if (!monitor) return otherwise;
    // A crashed thread never gives the lock back, so whoever waits looks now and then whether it is still worth it.
    constexpr std::chrono::milliseconds kLookAgain(100);
    while (monitor->ServesCaller())
        if (const std::unique_lock lock(monitor->libraryLock, kLookAgain); lock && monitor->ServesCaller()) return call(*monitor);
    return otherwise;
}

std::string TextOr(const char16_t* text, std::u16string_view unreadable) { return From16(GuardedText(text).value_or(unreadable)); }

int32_t Report(ReportKind kind, const char16_t* file, const char16_t* modified, int32_t line, const char16_t* function,
               const char16_t* expression) {
    return WithMonitor(FrostelClient::kContinue, [&](CrashMonitor& monitor) {
        const auto text = [](const char16_t* given) { return TextOr(given, u"<unknown>"); };
        return monitor.ReportAssertion({text(file), text(modified), line, text(function), text(expression)}, kind);
    });
}

} // namespace

extern "C" {

void CleanupOutdatedReports() {
    WithMonitor(false, [](CrashMonitor& monitor) {
        monitor.CleanupOutdatedReports();
        return true;
    });
}

bool AddCustomFileCallback(FrostelClient::CustomFileCallback callback) {
    return callback && WithMonitor(false, [=](CrashMonitor& monitor) { return monitor.AddCustomFileCallback(callback); });
}

bool AddEventCallback(FrostelClient::EventCallback callback) {
    return callback && WithMonitor(false, [=](CrashMonitor& monitor) { return monitor.AddEventCallback(callback); });
}

bool AddCustomRegistryKey(const char16_t* keys) {
    return WithMonitor(false, [=](CrashMonitor& monitor) {
        monitor.AddCustomRegistryKeys(TextOr(keys, u""));
        return true;
    });
}

int32_t GenerateAssert(const char16_t* file, const char16_t* modified, int32_t line, const char16_t* function, const char16_t* expression) {
    return Report(kAssertion, file, modified, line, function, expression);
}

int32_t GenerateSnapshot(const char16_t* file, const char16_t* modified, int32_t line, const char16_t* function,
                         const char16_t* expression) {
    return Report(kSnapshot, file, modified, line, function, expression);
}

int64_t DefineLog(const char16_t* name, uint32_t flags) {
    return WithMonitor(kNoLog, [=](CrashMonitor& monitor) {
        const auto text = GuardedText(name);
        return text ? monitor.DefineLog(From16(*text), flags) : kNoLog;
    });
}

bool WriteToLog(int64_t log, const char16_t* module, uint32_t object, const char16_t* file, const char16_t* function, int32_t line,
                const char16_t* message) {
    CrashMonitor* const monitor = s_library.monitor;
    const auto text = [](const char16_t* given) { return GuardedText(given).value_or(u"badptr"); };
    return monitor && monitor->WriteToLog(log, {text(module), object, text(file), text(function), line, text(message)});
}

const char16_t* GetLogFileName(int64_t log) {
    return WithMonitor<const char16_t*>(u"", [=](CrashMonitor& monitor) { return monitor.LogFileName(log); });
}

const char16_t* GetWorkingFolder() { return s_library.monitor ? s_library.monitor->WorkingFolder() : u""; }

bool SetSessionID(const char16_t* id) {
    return WithMonitor(false, [=](CrashMonitor& monitor) {
        const auto text = GuardedText(id);
        if (text) monitor.SetSessionId(From16(*text));
        return text.has_value();
    });
}

// Without the lock: the statistics ask for their last packet while a crashed thread may hold it.
bool GetParameterValue(const char16_t* name, int64_t* value) {
    constexpr std::string_view kHangsCount = "hangsCount";
    if (!value || !IsReadable(name, (kHangsCount.size() + 1) * sizeof(char16_t))) return false;
    size_t length = 0;
    while (length <= kHangsCount.size() && name[length]) ++length;
    if (CompareNoCase(From16({name, length}), kHangsCount) != 0) return false;
    *value = s_library.monitor ? s_library.monitor->HangsCount() : 0;
    return true;
}
}
