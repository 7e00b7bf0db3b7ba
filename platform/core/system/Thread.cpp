#include "platform/core/include/Crash.h"
#include "platform/core/include/Services.h"
#include "platform/core/system/Waiting.h"

#include <system_error>
#include <thread>
#include <unistd.h>

// All of it under the lock of all waits.
struct CThread::State : WaitList {
    std::thread thread;
    bool running = false;
    int result = 0;
};

CThread::CThread() : m_state(std::make_shared<State>()) {}

CThread::~CThread() {
    if (IsCurrent())
        Abandon(); // an object deleted by its own thread
    else
        Join();
}

bool CThread::Start(std::function<int()> body) {
    if (IsRunning()) return false;
    Join();
    std::lock_guard lock(Waiting::Lock()); // holds the new thread back until its state is complete
    try {
        m_state->thread = std::thread([state = m_state, body = std::move(body)]() mutable {
            { std::lock_guard started(Waiting::Lock()); }
            PrepareSignalStack();
            int result = -1;
            try {
                result = body();
            } catch (const std::exception& e) { ReportCheck(__FILE__, __LINE__, "CThread", e.what()); }
            body = nullptr; // what it holds goes before anybody hears of the end
            std::lock_guard ended(Waiting::Lock());
            state->result = result;
            state->running = false;
            Waiting::Wake(*state);
        });
    } catch (const std::system_error&) { // no more threads to be had
        return false;
    }
    m_state->running = true;
    m_state->result = 0;
    return true;
}

bool CThread::Join(DWORD ms) {
    if (IsCurrent()) return false;
    if (!Wait(ms)) return false;
    if (m_state->thread.joinable()) m_state->thread.join();
    return true;
}

bool CThread::IsRunning() const {
    std::lock_guard lock(Waiting::Lock());
    return m_state->running;
}

bool CThread::IsCurrent() const {
    std::lock_guard lock(Waiting::Lock());
    return m_state->thread.get_id() == std::this_thread::get_id();
}

int CThread::Result() const {
    std::lock_guard lock(Waiting::Lock());
    return m_state->result;
}

void CThread::Abandon() {
    auto fresh = std::make_shared<State>();
    std::lock_guard lock(Waiting::Lock());
    if (m_state->thread.joinable()) m_state->thread.detach();
    fresh->threads = std::move(m_state->threads); // whoever waits for the thread waits no longer
    m_state = std::move(fresh);
    Waiting::Wake(*m_state);
}

bool CThread::Take(bool) { return !m_state->running; }

WaitList* CThread::Waiters() { return m_state.get(); }

uint32_t CurrentThreadId() {
    static thread_local const uint32_t id = uint32_t(gettid());
    return id;
}

int32_t InterlockedIncrement(int32_t* value) { return __atomic_add_fetch(value, 1, __ATOMIC_SEQ_CST); }
int32_t InterlockedDecrement(int32_t* value) { return __atomic_sub_fetch(value, 1, __ATOMIC_SEQ_CST); }
