// What a crash monitor needs of the system. "Safe" marks what a crashed thread may call: it takes no lock and leaves the heap alone.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Where a thread failed, in the form in which a tracer reads it from outside.
struct FailurePlace {
    uint32_t thread = 0;
    const void* signalInfo = nullptr; // null when no signal was the cause
    const void* context = nullptr;    // the thread's registers
    uintptr_t address = 0;            // of the failing instruction
};

// Both run on the signal stack of the failing thread, which stands still for good when they return.
struct CrashHandlers {
    void (*first)(const FailurePlace& place) = nullptr;
    void (*later)(uint32_t thread) = nullptr; // every thread that crashes after the first
};
void InstallCrashHandlers(CrashHandlers handlers);
void RemoveCrashHandlers();

// Gives the calling thread room to handle the overflow of its stack. The main thread and every CThread have it.
void PrepareSignalStack();

// Calls with the place of the caller, which stays good during that call.
void WithOwnPlace(const std::function<void(const FailurePlace&)>& use);

// The text, or nothing when it runs into unreadable memory. Needs the crash handlers, and in return no call of the system.
std::optional<std::u16string_view> GuardedText(const char16_t* text);

// For a crashed GUI thread: takes the program's windows away, and with them the hold that an open menu has on mouse and keyboard. Safe.
void LeaveDesktop();

void PrintToStandardError(std::string_view text);                                                // safe
void PrintFailedCheck(const char* file, int line, const char* function, const char* expression); // what ReportCheck does without a hook
std::vector<HWND> OwnTopLevelWindows();                                                          // from any thread
void EndWithParent(uint32_t parent); // this process is killed when the thread that started it is gone

// While one lives, the programs that this process starts may trace it. Safe.
class TracingAllowed {
public:
    TracingAllowed();
    ~TracingAllowed();
    TracingAllowed(const TracingAllowed&) = delete;
    TracingAllowed& operator=(const TracingAllowed&) = delete;
};

// An event that stays clear of the one lock of all waits. Set and Wait are safe; each Set ends one Wait.
class CSafeEvent {
public:
    CSafeEvent();
    ~CSafeEvent();
    void Set();
    bool Wait(DWORD ms);

private:
    struct State;
    std::unique_ptr<State> m_state;
};

// A file that is open for writing without a buffer; others may read it. All but Create and Join is safe.
class CHeldFile {
public:
    CHeldFile() = default;
    ~CHeldFile() { Close(); }
    CHeldFile(const CHeldFile&) = delete;
    CHeldFile& operator=(const CHeldFile&) = delete;

    bool Create(const std::string& path); // empty
    bool Join(const std::string& path);   // to append to a file that another process may hold
    void TakeOver();                      // the file that this program was handed by its starter
    int Append(std::string_view bytes);   // both answer 0 or the system's error number
    int Overwrite(std::string_view bytes);
    void Release(); // others may delete it now, while threads that still write to it come to no harm
    void Close();

private:
    friend class CHelperProgram;
    int m_file = -1;
};

// A program that is started from a list of arguments. The constructor prepares all, so that the rest is safe.
class CHelperProgram {
public:
    struct Options {
        bool keepOutput = false;       // for ReadOutput; else it writes where this process does
        CHeldFile* handOver = nullptr; // belongs to the program from its start on, and is held all the time
    };
    static constexpr size_t kMostArguments = 256;

    CHelperProgram(const std::string& path, Options options);
    ~CHelperProgram(); // the program runs on
    const std::string& NativeFile() const;

    int Start(std::span<const char* const> utf8Arguments); // 0 or the system's error number
    std::optional<int> Wait(DWORD ms);                     // the exit code; serves no messages meanwhile
    std::string_view ReadOutput(std::span<char> buffer);   // never waits

private:
    struct State;
    std::unique_ptr<State> m_state;
};

// Starts a program with program text as arguments and waits for its exit code; nothing when it can't be started.
std::optional<int> RunProgram(const std::string& path, const std::vector<std::string>& arguments);
