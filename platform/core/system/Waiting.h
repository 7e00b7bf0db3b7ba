// The machinery under every wait. Events and thread ends are plain states behind one lock, each with a list of the threads that
// wait for it; a thread sleeps in one poll, on its own wake-up descriptor, on its sent messages and on what needs polling.
#pragma once
#include "platform/core/include/Threads.h"

#include <mutex>
#include <utility>
#include <vector>

struct WaitingThread;

struct WaitList {
    std::vector<WaitingThread*> threads;
};

class Waiting {
public:
    static std::mutex& Lock(); // held by whoever looks at or changes a plain state
    // Wakes all, not one: a woken thread may leave with a lower index, and the change would be lost to the others.
    static void Wake(WaitList& list); // under the lock
    static int Any(std::span<CWaitable* const> objects, DWORD ms);
};
