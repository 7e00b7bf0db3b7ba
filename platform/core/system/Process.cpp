#include "platform/core/include/Process.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/OldNames.h"
#include "platform/core/system/ProcessStart.h"

#include <algorithm>
#include <csignal>
#include <fcntl.h>
#include <mutex>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

struct CProcess::State {
    std::mutex lock; // guards the end of the process, which several threads may ask for
    pid_t id = 0;
    int descriptor = -1; // readable once it has ended
    int exitCode = 0;
    bool ended = true;
    int output = -1;
    int idle = -1; // gets a byte at the first idle, and ends with the process
    bool wasIdle = false;

    ~State() { CloseAll(); }
    void CloseAll() {
        for (int* file : {&descriptor, &output, &idle})
            if (*file >= 0) close(std::exchange(*file, -1));
    }
    void Look() {
        std::lock_guard guard(lock);
        siginfo_t info{};
        if (ended || waitid(P_PID, id_t(id), &info, WEXITED | WNOHANG) != 0 || info.si_pid == 0) return;
        exitCode = info.si_code == CLD_EXITED ? info.si_status : 128 + info.si_status;
        ended = true;
    }
};

// Programs that outlive their CProcess are still this one's children; the system keeps each until its end was asked for.
static void Reap(pid_t left = 0) {
    static std::mutex lock;
    static auto& children = *new std::vector<pid_t>;
    std::lock_guard guard(lock);
    if (left) children.push_back(left);
    std::erase_if(children, [](pid_t child) { return waitpid(child, nullptr, WNOHANG) != 0; });
}

// The two programs of the system that texts name by path.
static bool IsEditor(const std::string& name) { return Lower(PathTail(name)) == "notepad.exe"; }
static bool IsFileManager(const std::string& name) { return Lower(PathTail(name)) == "explorer.exe"; }

static std::string FileToRun(const std::string& name) {
    if (IsFileManager(name)) return "/usr/bin/xdg-open";
    const std::string editor = IsEditor(name) ? GetPrivateProfileString("open", "editor", "", 0, "shell.ini") : "";
    return editor.empty() ? ProgramFile(name) : editor;
}

// The file to run and its arguments; empty when there is no such program.
static std::vector<std::string> Resolve(const ProcessStart& start) {
    const std::string& line = start.commandLine;
    std::string name = start.application;
    size_t end; // of the program's own name in the line
    if (line.starts_with('"')) {
        end = std::min(line.find('"', 1), line.size() - 1) + 1;
        if (name.empty()) name = Trim(line.substr(1, end - 2));
    } else if (!name.empty()) {
        end = line.starts_with(name) ? name.size() : std::min(line.find(' '), line.size());
    } else {
        // A path with blanks may stand there without quotes: the first beginning that names a program counts.
        end = 0;
        do {
            end = std::min(line.find(' ', end + 1), line.size());
            name = line.substr(0, end);
        } while (end < line.size() && FileToRun(name).empty());
    }
    std::string file = FileToRun(name);
    if (file.empty()) return {};
    std::string rest = Trim(line.substr(end));
    std::vector<std::string> args = SplitCommandLine(rest);
    if ((IsEditor(name) || IsFileManager(name)) && !rest.empty()) {
        std::erase(rest, '"');
        args = {FromUtf8(NativePath(rest))}; // one file, which may hold blanks without being quoted
    }
    args.insert(args.begin(), std::move(file));
    args.insert(args.end(), start.arguments.begin(), start.arguments.end());
    return args;
}

CProcess::CProcess() : m_state(std::make_unique<State>()) {}

CProcess::~CProcess() {
    m_state->Look();
    if (!m_state->ended) Reap(m_state->id);
}

static bool IsPipe(int file) {
    struct stat status {};
    return fstat(file, &status) == 0 && S_ISFIFO(status.st_mode);
}

bool CProcess::Start(const ProcessStart& start) {
    State& state = *m_state;
    state.Look();
    if (!state.ended) Reap(state.id);
    Reap();
    state.CloseAll();
    state.id = 0;
    state.ended = true;
    state.wasIdle = false;

    std::vector<std::string> args = Resolve(start);
    if (args.empty()) return false;

    int output[2] = {-1, -1}, idle[2] = {-1, -1};
    if (pipe2(idle, O_CLOEXEC) != 0 || (start.output && pipe2(output, O_CLOEXEC) != 0)) {
        for (const int file : {idle[0], idle[1]})
            if (file >= 0) close(file);
        return false;
    }
    constexpr int kIdleInChild = 3;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (start.output) {
        posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&actions, output[1], STDERR_FILENO);
    } else { // whoever reads our output would wait for the end of a program that outlives us
        posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
        if (IsPipe(STDERR_FILENO)) posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    }
    posix_spawn_file_actions_adddup2(&actions, idle[1], kIdleInChild); // last: the other pipe may have that number
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&actions, kIdleInChild + 1);
    if (!start.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, NativePath(start.folder).c_str());

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    const int session = start.servesOthers ? POSIX_SPAWN_SETSID : 0;
    posix_spawnattr_setflags(&attributes, short(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | session));

    const std::string file = NativePath(args[0]);
    for (std::string& arg : args) arg = ToUtf8(arg);
    struct stat status {};
    fstat(idle[1], &status);
    std::string startedBy = Format("RAVOLT_STARTED=%d:%d:%llu", start.show, kIdleInChild, uint64_t(status.st_ino));
    std::vector<char*> argv, environment;
    for (std::string& arg : args) argv.push_back(arg.data());
    argv.push_back(nullptr);
    for (char** entry = environ; *entry; ++entry) environment.push_back(*entry);
    environment.push_back(startedBy.data());
    environment.push_back(nullptr);

    const bool started = posix_spawn(&state.id, file.c_str(), &actions, &attributes, argv.data(), environment.data()) == 0;
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    close(idle[1]);
    if (start.output) close(output[1]);
    state.idle = idle[0];
    state.output = output[0];
    if (!started) {
        state.CloseAll();
        state.id = 0;
        return false;
    }
    if (state.output >= 0) fcntl(state.output, F_SETFL, O_NONBLOCK);
    state.descriptor = int(syscall(SYS_pidfd_open, state.id, 0));
    state.ended = false;
    return true;
}

int CProcess::ExitCode() {
    m_state->Look();
    return m_state->ended ? m_state->exitCode : kStillRunning;
}

uint32_t CProcess::Id() const { return uint32_t(m_state->id); }

int CProcess::WaitForInputIdle(DWORD ms) {
    struct IdlePipe : CWaitable {
        explicit IdlePipe(int f) : file(f) {}
        bool Take(bool polled) override { return polled; }
        int PollDescriptor() override { return file; }
        int file;
    };
    State& state = *m_state;
    if (state.wasIdle) return 0;
    if (state.idle < 0) return -1;
    if (!IdlePipe(state.idle).Wait(ms)) return kWaitTimeout;
    char byte;
    state.wasIdle = read(state.idle, &byte, 1) == 1;
    close(std::exchange(state.idle, -1));
    return state.wasIdle ? 0 : -1;
}

std::string CProcess::ReadAvailable() {
    std::string text;
    char buffer[4096];
    for (ssize_t got; m_state->output >= 0 && (got = read(m_state->output, buffer, sizeof buffer)) > 0;) text.append(buffer, size_t(got));
    return text;
}

void CProcess::Terminate() {
    m_state->Look();
    if (!m_state->ended) kill(m_state->id, SIGKILL);
}

bool CProcess::Take(bool polled) { return polled || m_state->ended; }

int CProcess::PollDescriptor() { return m_state->descriptor; }

void EndProcess(int code) { _exit(code); }
uint32_t CurrentProcessId() { return uint32_t(getpid()); }
