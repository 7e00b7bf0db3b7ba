// Programs, modules and their versions. Old names ("daskel.exe", "frostel.dll") are understood and answered everywhere here.
#pragma once
#include "platform/core/include/Threads.h"

#include <string>
#include <vector>

std::string CommandLineText(); // without the program; arguments with blanks in quotes
std::vector<std::string> CommandArgs();
enum class StdIn { None, Console, Stream };
StdIn StdInKind();
void SetCommandArgs(int argc, char** argv); // called once by the application object
int StartShow();                            // how the starter wants the first frame: 1 as usual, 2 or 6 minimised

struct ProcessStart {
    std::string application, commandLine, folder;
    int show = 1;                       // 2 or 6: the first frame comes up minimised
    bool output = false;                // keep standard output and error for ReadAvailable
    bool servesOthers = false;          // Ctrl+C in this program's terminal doesn't end it
    std::vector<std::string> arguments; // behind those of the command line; each stays one, whatever it holds
};

class CProcess : public CWaitable {
public:
    static constexpr int kStillRunning = 259;
    CProcess();
    ~CProcess() override; // the program runs on
    CProcess(const CProcess&) = delete;
    CProcess& operator=(const CProcess&) = delete;

    bool Start(const ProcessStart& start);
    int ExitCode();
    uint32_t Id() const;
    int WaitForInputIdle(DWORD ms); // 0 when its message loop has first run empty, kWaitTimeout, -1 when it ended
    std::string ReadAvailable();    // never waits
    void Terminate();               // ends the program at once

protected:
    bool Take(bool polled) override;
    int PollDescriptor() override;

private:
    struct State;
    std::unique_ptr<State> m_state;
};

[[noreturn]] void EndProcess(int code); // at once, no destructors
uint32_t CurrentProcessId();

struct ProcessInfo {
    uint32_t id = 0;
    std::string name, path; // the old base name, like "daskel.exe"
};
struct ModuleInfo {
    std::string name, path;
    uintptr_t base = 0;
};
std::vector<ProcessInfo> ListProcesses(); // the own user's
std::vector<ModuleInfo> ListModules();    // the program first
uint64_t WorkingSet();
uint64_t ProcessorTime(); // ms used by this process

struct ProcessMemory {
    uint64_t pageFaults = 0, workingSet = 0, peakWorkingSet = 0, pageFile = 0, peakPageFile = 0;
};
bool GetProcessMemory(uint32_t process, ProcessMemory& out); // false for one that is gone or not the user's

struct SystemDetails {
    int versionMajor = 6, versionMinor = 1, build = 7601;
    std::string versionText;
    int processors = 0, processorMhz = 0, processorLevel = 0, processorRevision = 0;
    std::string processorName;
    uint64_t memoryTotal = 0, memoryFree = 0;   // physical
    uint64_t virtualTotal = 0, virtualFree = 0; // this process's address space
    uint32_t processes = 0, threads = 0, handles = 0;
};
SystemDetails SystemInfo();

// Counted. A bare name is looked for in the program folder only; a missing module or symbol is a quiet null.
void* LoadModule(const std::string& name);
void* FindSymbol(void* module, const std::string& name);
void FreeModule(void* module);

struct VersionDetails {
    int file[4] = {}, product[4] = {};
    std::vector<std::pair<std::string, std::string>> texts;
    std::string Text(const std::string& name) const;
};
bool VersionInfo(const std::string& path, VersionDetails& out); // false without the file's .ver

bool ShellOpen(const std::string& address); // http, https and mailto only
bool ShellOpenFile(const std::string& path);
bool CreateShortcut(const std::string& target, const std::string& arguments, const std::string& icon, const std::string& name);
std::string ShortPathName(const std::string& path); // always ""; callers then take the path itself
std::string SystemErrorText(int code);
