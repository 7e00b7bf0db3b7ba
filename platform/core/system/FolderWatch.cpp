#include "platform/core/include/Paths.h"
#include "platform/core/system/Waiting.h"

#include <algorithm>
#include <climits>
#include <sys/inotify.h>
#include <unistd.h>

// Systems allow a user few watchers, so all objects of the program share one: whoever waits reads it and tells the others.
// All of this under the lock of all waits.
struct CFolderWatch::State : WaitList {
    int folder = -1; // the system's number, the same for all watches of a folder
    bool fired = false;
    bool again = false; // changed once more before Next

    static int Descriptor() {
        static const int descriptor = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
        return descriptor;
    }
    static std::vector<State*>& All() {
        static auto& all = *new std::vector<State*>;
        return all;
    }
    static void ReadChanges() {
        alignas(inotify_event) char buffer[16 * (sizeof(inotify_event) + NAME_MAX + 1)];
        std::vector<int> changed;
        bool overflow = false;
        for (ssize_t got; (got = read(Descriptor(), buffer, sizeof buffer)) > 0;)
            for (ssize_t at = 0; at < got;) {
                const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
                overflow |= (event->mask & IN_Q_OVERFLOW) != 0;
                if (std::ranges::find(changed, event->wd) == changed.end()) changed.push_back(event->wd);
                at += ssize_t(sizeof *event + event->len);
            }
        for (State* state : All())
            if (overflow || std::ranges::find(changed, state->folder) != changed.end()) {
                (state->fired ? state->again : state->fired) = true;
                Waiting::Wake(*state);
            }
    }
};

CFolderWatch::CFolderWatch(const std::string& folder) : m_state(std::make_shared<State>()) {
    const std::string path = NativePath(folder);
    std::lock_guard lock(Waiting::Lock());
    State::ReadChanges(); // earlier ones are not this watch's business
    m_state->folder =
        inotify_add_watch(State::Descriptor(), path.c_str(), IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_ATTRIB | IN_ONLYDIR);
    State::All().push_back(m_state.get());
}

CFolderWatch::~CFolderWatch() {
    std::lock_guard lock(Waiting::Lock());
    std::erase(State::All(), m_state.get());
    const auto sameFolder = [this](const State* other) { return other->folder == m_state->folder; };
    if (std::ranges::none_of(State::All(), sameFolder)) inotify_rm_watch(State::Descriptor(), m_state->folder);
}

bool CFolderWatch::IsWatching() const { return m_state->folder >= 0; }

void CFolderWatch::Next() {
    std::lock_guard lock(Waiting::Lock());
    m_state->fired = std::exchange(m_state->again, false);
}

bool CFolderWatch::Take(bool polled) {
    if (polled) State::ReadChanges();
    return m_state->fired;
}

WaitList* CFolderWatch::Waiters() { return m_state.get(); }

int CFolderWatch::PollDescriptor() { return State::Descriptor(); }
