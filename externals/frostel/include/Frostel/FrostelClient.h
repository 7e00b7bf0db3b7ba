// The way to the crash monitor, which may be missing or off: then nothing is logged, and a failed check only goes to standard error.
#pragma once
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

// The monitor's library lies beside the program and is loaded once for the process. An entry it lacks is null; callers test for that.
class FrostelClient {
public:
    static FrostelClient& Instance(); // never destroyed

    using CustomFileCallback = const char16_t* (*)();
    using EventCallback = void (*)(int32_t code, const char16_t* text);
    static constexpr int32_t kAssertionEvent = 1, kCrashEvent = 2;
    static constexpr int32_t kContinue = 0, kBreakIntoDebugger = 1, kEndProgram = 2;

    // One of the three answers above; -1 without a monitor.
    int GenerateAssert(const char* file, const char* modified, int line, const char* function, const char* expression) const;
    bool GetParameterValue(const char* name, int64_t* value) const;
    void CleanupOutdatedReports() const;
    void AddCustomFileCallback(CustomFileCallback callback) const;

    // A crashed program stays until its report is closed, and keeps what it has locked.
    static bool IsCrashReportOpen();

    // Makes the monitor answer every failed check of the process, those of the platform layer included. The host's start calls it.
    void InstallCheckHook() const;

    struct Entries {
        void (*CleanupOutdatedReports)();
        bool (*AddCustomFileCallback)(CustomFileCallback);
        bool (*AddEventCallback)(EventCallback);
        bool (*AddCustomRegistryKey)(const char16_t* keys);
        int32_t (*GenerateAssert)(const char16_t* file, const char16_t* modified, int32_t line, const char16_t* function,
                                  const char16_t* expression);
        int32_t (*GenerateSnapshot)(const char16_t* file, const char16_t* modified, int32_t line, const char16_t* function,
                                    const char16_t* expression);
        int64_t (*DefineLog)(const char16_t* name, uint32_t flags);
        bool (*WriteToLog)(int64_t log, const char16_t* module, uint32_t object, const char16_t* file, const char16_t* function,
                           int32_t line, const char16_t* message);
        const char16_t* (*GetLogFileName)(int64_t log);
        const char16_t* (*GetWorkingFolder)();
        bool (*SetSessionID)(const char16_t* id);
        bool (*GetParameterValue)(const char16_t* name, int64_t* value);
    };
    Entries entries{};

private:
    FrostelClient();
};

// A failed check is reported and answers false; the code behind it goes on with what is safe.
inline bool CheckThat(bool holds, const char* file, int line, const char* function, const char* expression) {
    if (!holds) ReportCheck(file, line, function, expression);
    return holds;
}
#define E_ASSERT(expression) CheckThat(bool(expression), __FILE__, __LINE__, __func__, #expression)

// One place in the source that writes to its module's log: E_LOG("looking up %s\n", name);
class LogSite {
public:
    LogSite(const void* object, const char* file, const char* function, int line)
        : m_object(object), m_file(file), m_function(function), m_line(line) {}
    template <class... A> void Printf(std::string_view format, const A&... args) const {
        if (IsOpen()) Write(Format(format, args...));
    }

private:
    static bool IsOpen(); // nothing is formatted for a log that nobody keeps
    void Write(const std::string& message) const;
    const void* m_object;
    const char* m_file;
    const char* m_function;
    int m_line;
};
#define E_LOG LogSite(nullptr, __FILE__, __func__, __LINE__).Printf
