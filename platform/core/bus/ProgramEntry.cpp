#include "platform/core/bus/ProgramEntry.h"

#include "platform/core/files/Native.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

namespace {

std::string Run() { return NativeHome() + "run/"; }
std::string PathOf(const char* kind, const std::string& id) { return Run() + kind + "." + id; }
constexpr std::string_view kProgram = "program.";
std::atomic<int> s_own = -1; // the locked file

// The lock only tells whether its owner lives; looking at it never takes it.
bool IsLocked(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    struct flock lock = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
    const bool locked = fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
    close(file);
    return locked;
}

std::vector<TopLevelWindow> ReadWindows(const std::string& id) {
    std::vector<TopLevelWindow> windows;
    std::string content;
    if (!ReadNative(PathOf("windows", id), content)) return windows;
    ByteReader in(content);
    while (in.Left() && !in.bad) {
        TopLevelWindow window;
        window.window = in.U32();
        window.visible = in.U8() != 0;
        window.windowClass = in.TextZ();
        window.title = in.TextZ();
        if (!in.bad) windows.push_back(std::move(window));
    }
    return windows;
}

} // namespace

ProgramEntry::ProgramEntry() {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    m_id = Format("%u-%llx", CurrentProcessId(), uint64_t(now.tv_sec) * 1'000'000'000 + uint64_t(now.tv_nsec));
    // Locked under another name first: whoever finds it unlocked takes its program for dead and removes it.
    const std::string beside = PathOf("new", m_id);
    m_file = open(beside.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    struct flock lock = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
    fcntl(m_file, F_OFD_SETLK, &lock);
    rename(beside.c_str(), PathOf("program", m_id).c_str());
    s_own = m_file;
}

ProgramEntry::~ProgramEntry() {
    s_own = -1;
    for (const char* kind : {"program", "windows", "socket"}) unlink(PathOf(kind, m_id).c_str());
    if (m_file >= 0) close(m_file);
}

void ProgramEntry::Write(const std::vector<TopLevelWindow>& windows) {
    ByteWriter out;
    for (const TopLevelWindow& window : windows) {
        out.U32(window.window);
        out.U8(window.visible);
        out.TextZ(window.windowClass);
        out.TextZ(window.title);
    }
    ReplaceNative(PathOf("windows", m_id), {reinterpret_cast<const char*>(out.Data()), out.Size()});
}

bool ProgramEntry::IsLiving(const std::string& id) { return IsLocked(PathOf("program", id)); }

void ProgramEntry::GiveUp() { // called by a signal handler
    struct flock lock = {.l_type = F_UNLCK, .l_whence = SEEK_SET, .l_start = 0, .l_len = 0, .l_pid = 0};
    if (s_own >= 0) fcntl(s_own, F_OFD_SETLK, &lock);
}

std::vector<ProgramWindows> ProgramEntry::Living() {
    std::vector<ProgramWindows> programs;
    DIR* folder = opendir(Run().c_str());
    if (!folder) return programs;
    while (const dirent* file = readdir(folder)) {
        const std::string_view name = file->d_name;
        if (!name.starts_with(kProgram)) continue;
        ProgramWindows program;
        program.id = name.substr(kProgram.size());
        program.process = uint32_t(ParseInt(program.id));
        if (IsLiving(program.id)) {
            program.windows = ReadWindows(program.id);
            programs.push_back(std::move(program));
        } else {
            for (const char* kind : {"windows", "socket", "program"}) unlink(PathOf(kind, program.id).c_str());
        }
    }
    closedir(folder);
    std::sort(programs.begin(), programs.end(), [](const auto& a, const auto& b) { return a.id < b.id; });
    return programs;
}

SocketName::SocketName(const std::string& id) : m_folder(open(Run().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
    m_text = Format("/proc/self/fd/%d/socket.%s", m_folder, id);
}

SocketName::~SocketName() {
    if (m_folder >= 0) close(m_folder);
}
