#include "externals/statlib/JobThread.h"

namespace statlib {

// The job and its result belong to the owner while `idle` is set, and to the thread otherwise.
struct JobThread::Shared {
    CEvent stop{true}, start, idle{true, true};
    Job job;
    int32_t result = 0;

    int Run() {
        CWaitable* const either[] = {&start, &stop};
        while (WaitAny(either, INFINITE) == 0) {
            result = std::exchange(job, nullptr)(stop);
            idle.Set();
        }
        return 0;
    }
};

JobThread::JobThread() : m_shared(std::make_shared<Shared>()) {}

std::unique_ptr<JobThread> JobThread::Create() {
    std::unique_ptr<JobThread> made(new JobThread);
    if (!made->m_thread.Start([shared = made->m_shared] { return shared->Run(); })) return nullptr;
    return made;
}

JobThread::~JobThread() {
    constexpr DWORD kPatience = 1000;
    m_shared->stop.Set();
    JoinOrAbandon(m_thread, kPatience);
}

int32_t JobThread::RunAndWait(Job job) {
    CWaitable* const idleOrEnded[] = {&m_shared->idle, &m_thread}; // a job that throws ends the thread
    WaitAny(idleOrEnded, INFINITE);
    if (!PostIfIdle(std::move(job)) || WaitAny(idleOrEnded, INFINITE) != 0) return -1;
    return m_shared->result;
}

bool JobThread::PostIfIdle(Job job) {
    if (!m_shared->idle.Test()) return false;
    m_shared->idle.Reset();
    m_shared->job = std::move(job);
    m_shared->start.Set();
    return true;
}

bool JoinOrAbandon(CThread& thread, DWORD ms) {
    if (thread.Join(ms)) return true;
    thread.Abandon();
    return false;
}

} // namespace statlib
