#include "platform/core/crash/HandOver.h"
#include "platform/core/include/Crash.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/Deadline.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

struct CHelperProgram::State {
    std::string file;
    CHeldFile* handOver = nullptr;
    int output[2] = {-1, -1};
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    pid_t process = 0;
};

CHelperProgram::CHelperProgram(const std::string& path, Options options) : m_state(std::make_unique<State>()) {
    State& state = *m_state;
    state.file = NativePath(path);
    posix_spawn_file_actions_init(&state.actions);
    if (options.keepOutput && pipe2(state.output, O_CLOEXEC | O_NONBLOCK) == 0) {
        posix_spawn_file_actions_adddup2(&state.actions, state.output[1], STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&state.actions, state.output[1], STDERR_FILENO);
    }
    if (options.handOver && options.handOver->m_file >= 0) {
        state.handOver = options.handOver;
        posix_spawn_file_actions_adddup2(&state.actions, state.handOver->m_file, kHandedOverFile);
    } else {
        posix_spawn_file_actions_addopen(&state.actions, kHandedOverFile, "/dev/null", O_RDONLY, 0);
    }
    posix_spawn_file_actions_addopen(&state.actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&state.actions, kHandedOverFile + 1);

    sigset_t none;
    sigemptyset(&none);
    posix_spawnattr_init(&state.attributes);
    posix_spawnattr_setsigmask(&state.attributes, &none); // a signal handler has the signals of a crash blocked
    posix_spawnattr_setflags(&state.attributes, POSIX_SPAWN_SETSIGMASK);
}

CHelperProgram::~CHelperProgram() {
    posix_spawnattr_destroy(&m_state->attributes);
    posix_spawn_file_actions_destroy(&m_state->actions);
    for (const int end : m_state->output)
        if (end >= 0) close(end);
}

const std::string& CHelperProgram::NativeFile() const { return m_state->file; }

// posix_spawn, because fork waits for the lock of the heap.
int CHelperProgram::Start(std::span<const char* const> utf8Arguments) {
    State& state = *m_state;
    if (utf8Arguments.size() > kMostArguments) return E2BIG;
    const char* list[kMostArguments + 2] = {state.file.c_str()};
    std::ranges::copy(utf8Arguments, list + 1);
    const int error = posix_spawn(&state.process, list[0], &state.actions, &state.attributes, const_cast<char* const*>(list), environ);
    if (error)
        state.process = 0;
    else if (state.handOver)
        close(std::exchange(state.handOver->m_file, -1)); // the claim on the file lives on in the program's descriptor
    return error;
}

std::optional<int> CHelperProgram::Wait(DWORD ms) {
    constexpr DWORD kLookAgain = 200; // for a process that has run out of descriptors
    const pid_t process = m_state->process;
    if (!process) return std::nullopt;
    const Deadline deadline(ms);
    pollfd ended = {int(syscall(SYS_pidfd_open, process, 0)), POLLIN, 0};
    siginfo_t info{};
    while (waitid(P_PID, id_t(process), &info, WEXITED | WNOHANG) == 0 && !info.si_pid && !deadline.Passed())
        poll(&ended, 1, int(std::min(deadline.Left(), kLookAgain)));
    if (ended.fd >= 0) close(ended.fd);
    if (!info.si_pid) return std::nullopt;
    constexpr int kKilled = 128; // as a shell tells it
    return info.si_code == CLD_EXITED ? info.si_status : kKilled + info.si_status;
}

std::string_view CHelperProgram::ReadOutput(std::span<char> buffer) {
    const ssize_t size = read(m_state->output[0], buffer.data(), buffer.size());
    return {buffer.data(), size_t(std::max<ssize_t>(size, 0))};
}

std::optional<int> RunProgram(const std::string& path, const std::vector<std::string>& arguments) {
    std::vector<std::string> texts;
    std::vector<const char*> list;
    for (const std::string& argument : arguments) texts.push_back(ToUtf8(argument));
    for (const std::string& text : texts) list.push_back(text.c_str());
    CHelperProgram program(path, {});
    return program.Start(list) == 0 ? program.Wait(INFINITE) : std::nullopt;
}

void EndWithParent(uint32_t parent) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (uint32_t(getppid()) != parent) raise(SIGKILL); // it was gone before
}
