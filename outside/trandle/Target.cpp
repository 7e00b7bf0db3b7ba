#include "outside/trandle/Target.h"

#include <algorithm>
#include <cerrno>
#include <cinttypes>
#include <dirent.h>
#include <fcntl.h>
#include <poll.h>
#include <set>
#include <sstream>
#include <sys/ptrace.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <unistd.h>

namespace trandle {

static std::string ProcessPath(pid_t process, const char* name) { return "/proc/" + std::to_string(process) + "/" + name; }

std::string Target::ProcessFile(const char* name) const {
    std::string text;
    const int file = open(ProcessPath(m_process, name).c_str(), O_RDONLY);
    if (file < 0) return text;
    char block[kPage];
    for (ssize_t got; (got = read(file, block, sizeof block)) > 0;) text.append(block, size_t(got));
    close(file);
    return text;
}

std::vector<pid_t> Target::ListThreads() const {
    std::vector<pid_t> ids;
    DIR* folder = opendir(ProcessPath(m_process, "task").c_str());
    if (!folder) return ids;
    while (const dirent* entry = readdir(folder))
        if (const pid_t id = std::atoi(entry->d_name)) ids.push_back(id);
    closedir(folder);
    return ids;
}

int Target::Stop() {
    int error = ESRCH;
    std::set<pid_t> seen;
    // A thread that still runs may start another one, so the list is read until it brings nothing new.
    for (;;) {
        std::vector<pid_t> seized;
        for (const pid_t id : ListThreads()) {
            if (!seen.insert(id).second) continue;
            if (ptrace(PTRACE_SEIZE, id, nullptr, nullptr) == 0 && ptrace(PTRACE_INTERRUPT, id, nullptr, nullptr) == 0)
                seized.push_back(id);
            else
                error = errno;
        }
        if (seized.empty()) break;
        for (const pid_t id : seized) AwaitStop(id);
    }
    if (m_threads.empty()) return error;
    ReadMappings();
    return 0;
}

// A thread that hangs inside the system, on a lost network drive for instance, is left out.
void Target::AwaitStop(pid_t id) {
    constexpr auto kPatience = std::chrono::seconds(2);
    constexpr timespec kPause = {0, 100'000};
    const auto end = std::chrono::steady_clock::now() + kPatience;
    int status = 0;
    pid_t found;
    while ((found = waitpid(id, &status, __WALL | WNOHANG)) == 0 && std::chrono::steady_clock::now() < end)
        ppoll(nullptr, 0, &kPause, nullptr);
    if (found != id || !WIFSTOPPED(status)) return;
    const bool stoppedByUs = status >> 16 == PTRACE_EVENT_STOP;
    Thread& thread = m_threads.emplace_back(Thread{.id = id, .heldSignal = stoppedByUs ? 0 : WSTOPSIG(status)});
    ptrace(PTRACE_GETREGS, id, nullptr, &thread.registers);
}

void Target::Resume() {
    for (const Thread& thread : std::exchange(m_threads, {})) ptrace(PTRACE_DETACH, thread.id, nullptr, intptr_t(thread.heldSignal));
}

void Target::ReadMappings() {
    std::istringstream lines(ProcessFile("maps"));
    for (std::string line; std::getline(lines, line);) {
        Mapping mapping;
        char rights[5] = {};
        int name = 0;
        std::sscanf(line.c_str(), "%" SCNx64 "-%" SCNx64 " %4s %" SCNx64 " %*s %*s %n", &mapping.begin, &mapping.end, rights,
                    &mapping.offset, &name);
        if (!name) continue;
        mapping.readable = rights[0] == 'r';
        mapping.writable = rights[1] == 'w';
        mapping.name = line.substr(size_t(name));
        m_mappings.push_back(std::move(mapping));
    }
}

const Mapping* Target::MappingFrom(uint64_t address) const {
    const auto found = std::ranges::upper_bound(m_mappings, address, {}, &Mapping::end);
    return found == m_mappings.end() ? nullptr : &*found;
}

bool Target::Read(uint64_t address, std::span<std::byte> out) const {
    bool whole = true;
    while (!out.empty()) {
        const iovec here = {out.data(), out.size()}, there = {reinterpret_cast<void*>(address), out.size()};
        const ssize_t got = process_vm_readv(m_process, &here, 1, &there, 1, 0);
        size_t done = size_t(got);
        if (got <= 0) {
            done = std::min<size_t>(kPage - address % kPage, out.size());
            std::ranges::fill(out.first(done), std::byte());
            whole = false;
        }
        address += done;
        out = out.subspan(done);
    }
    return whole;
}

} // namespace trandle
