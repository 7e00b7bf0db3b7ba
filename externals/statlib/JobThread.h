// A thread that runs one job at a time for one owner.
#pragma once
#include "platform/core/include/Threads.h"

namespace statlib {

class JobThread {
public:
    using Job = std::function<int32_t(CEvent& stop)>; // a long job ends when `stop` is set, and owns all that it uses

    static std::unique_ptr<JobThread> Create(); // null when no thread is to be had
    ~JobThread();                               // a job that doesn't end within a second is left to itself

    int32_t RunAndWait(Job job); // after the job in progress
    bool PostIfIdle(Job job);

private:
    struct Shared;
    JobThread();

    std::shared_ptr<Shared> m_shared;
    CThread m_thread;
};

// Waits that long for a thread that has been told to stop, and then lets it run on.
bool JoinOrAbandon(CThread& thread, DWORD ms);

} // namespace statlib
