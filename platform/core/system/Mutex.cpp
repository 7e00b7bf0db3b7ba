#include "platform/core/files/Native.h"
#include "platform/core/include/Machine.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/Deadline.h"
#include "platform/core/system/Waiting.h"

#include <fcntl.h>
#include <map>
#include <sys/file.h>
#include <unistd.h>

// The threads of this program take turns at a plain state; its owner then holds a file lock against the other programs, which the
// system frees when the program dies.
struct CMutex::State {
    struct Shared : WaitList {
        std::string path;
        int file = -1;
        uint32_t owner = 0; // a thread; this and the count under the lock of all waits
        int count = 0;
    };
    struct Turn : CWaitable {
        explicit Turn(Shared& s) : shared(s) {}
        bool Take(bool) override {
            if (shared.owner && shared.owner != CurrentThreadId()) return false;
            shared.owner = CurrentThreadId();
            ++shared.count;
            return true;
        }
        WaitList* Waiters() override { return &shared; }
        Shared& shared;
    };
    std::shared_ptr<Shared> shared;
};

static std::string LockFile(const std::string& name) { return NativeHome() + "run/mutex-" + ToUtf8(SafeFileName(name)); }

void ForgetMutex(const std::string& name) { unlink(LockFile(name).c_str()); }

CMutex::CMutex(const std::string& name) : m_state(std::make_unique<State>()) {
    static auto& named = *new std::map<std::string, std::weak_ptr<State::Shared>>; // never freed: also used at exit
    std::string path = LockFile(name);
    std::lock_guard lock(Waiting::Lock());
    std::erase_if(named, [](const auto& entry) { return entry.second.expired(); });
    m_state->shared = named[path].lock();
    if (m_state->shared) return;
    named[path] = m_state->shared = std::make_shared<State::Shared>();
    m_state->shared->path = std::move(path);
}

CMutex::~CMutex() = default;

bool CMutex::Lock(DWORD ms) {
    State::Shared& shared = *m_state->shared;
    const Deadline deadline(ms);
    if (!State::Turn(shared).Wait(ms)) return false;
    if (shared.file >= 0) return true; // this thread has it already
    const int file = open(shared.path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // A file lock can't be polled for, so this looks again and again, answering sent messages meanwhile.
    for (DWORD pause = 1; file >= 0; pause = std::min<DWORD>(pause * 2, 10)) {
        if (flock(file, LOCK_EX | LOCK_NB) == 0) {
            shared.file = file;
            return true;
        }
        if (deadline.Passed()) break;
        WaitAny({}, std::min(pause, deadline.Left()));
    }
    if (file >= 0) close(file);
    Unlock();
    return false;
}

void CMutex::Unlock() {
    State::Shared& shared = *m_state->shared;
    std::lock_guard lock(Waiting::Lock());
    if (shared.owner != CurrentThreadId() || --shared.count > 0) return;
    if (shared.file >= 0) {
        flock(shared.file, LOCK_UN); // a program being started right now may still hold a copy of the descriptor
        close(std::exchange(shared.file, -1));
    }
    shared.owner = 0;
    Waiting::Wake(shared);
}
