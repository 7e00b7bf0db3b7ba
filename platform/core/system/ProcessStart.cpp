#include "platform/core/system/ProcessStart.h"

#include "platform/core/include/Process.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {
// Read while the library is loaded, so that programs started from here don't take it for theirs.
struct StartedBy {
    int show = 1;
    std::atomic<int> idlePipe = -1;

    StartedBy() {
        const char* text = getenv("RAVOLT_STARTED");
        int pipe = -1;
        unsigned long long inode = 0;
        struct stat status;
        if (!text || sscanf(text, "%d:%d:%llu", &show, &pipe, &inode) != 3) return;
        unsetenv("RAVOLT_STARTED");
        // Some other program may have stood between, and the number may mean something else by now.
        if (fstat(pipe, &status) != 0 || !S_ISFIFO(status.st_mode) || status.st_ino != inode) return;
        fcntl(pipe, F_SETFD, FD_CLOEXEC);
        idlePipe = pipe;
    }
} s_startedBy;
} // namespace

int StartShow() { return s_startedBy.show; }

void ReportFirstIdle() {
    if (s_startedBy.idlePipe < 0) return;
    const int pipe = s_startedBy.idlePipe.exchange(-1);
    if (pipe < 0) return;
    // The starter may have let go of its end already, and that must not end this program.
    sigset_t brokenPipe, before;
    sigemptyset(&brokenPipe);
    sigaddset(&brokenPipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &brokenPipe, &before);
    const timespec atOnce{};
    if (write(pipe, "i", 1) < 0) sigtimedwait(&brokenPipe, nullptr, &atOnce);
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    close(pipe);
}

std::vector<std::string> SplitCommandLine(const std::string& line) {
    std::vector<std::string> args;
    bool quoted = false, between = true;
    for (const char c : line) {
        if (!quoted && (c == ' ' || c == '\t')) {
            between = true;
            continue;
        }
        if (std::exchange(between, false)) args.emplace_back();
        if (c == '"')
            quoted = !quoted;
        else
            args.back() += c;
    }
    return args;
}
