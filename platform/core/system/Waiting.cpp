#include "platform/core/system/Waiting.h"

#include "platform/core/include/Services.h"
#include "platform/core/system/Deadline.h"
#include "platform/core/system/WaitHook.h"

#include <cerrno>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

static constexpr size_t kMaxObjects = 64;
static constinit std::mutex s_lock;

struct WaitingThread {
    int wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    bool woken = false; // under the lock
    ~WaitingThread() { close(wakeUp); }
};

// Waits also happen after a thread's own objects are gone, in destructors at exit; such a thread gets a new one then.
static thread_local constinit WaitingThread* s_thread = nullptr;

static WaitingThread& ThisThread() {
    struct Owner {
        ~Owner() { delete std::exchange(s_thread, nullptr); }
    };
    if (!s_thread) {
        s_thread = new WaitingThread;
        static thread_local Owner owner;
    }
    return *s_thread;
}

std::mutex& Waiting::Lock() { return s_lock; }

void Waiting::Wake(WaitList& list) {
    for (WaitingThread* thread : list.threads)
        if (!std::exchange(thread->woken, true)) eventfd_write(thread->wakeUp, 1);
}

int Waiting::Any(std::span<CWaitable* const> objects, DWORD ms) {
    if (objects.size() > kMaxObjects) {
        ReportCheck(__FILE__, __LINE__, __func__, "objects.size() <= kMaxObjects");
        objects = objects.first(kMaxObjects);
    }
    const Deadline deadline(ms);
    const WaitHook hook = ThreadWaitHook();
    pollfd polled[kMaxObjects + 2];
    int place[kMaxObjects]; // of an object's descriptor in `polled`, or -1
    bool slept = false;

    const auto leave = [&](int result) {
        if (slept && hook.ended) hook.ended(hook.context);
        return result;
    };
    const auto collect = [&] {
        nfds_t count = 2;
        for (size_t i = 0; i < objects.size(); ++i) {
            const int descriptor = objects[i]->PollDescriptor();
            place[i] = descriptor < 0 ? -1 : int(count);
            if (descriptor >= 0) polled[count++] = {descriptor, objects[i]->PollEvents(), 0};
        }
        return count;
    };
    const auto take = [&] { // under the lock
        for (size_t i = 0; i < objects.size(); ++i)
            if (objects[i]->Take(place[i] >= 0 && polled[place[i]].revents)) return int(i);
        return -1;
    };

    polled[0] = polled[1] = {-1, POLLIN, 0};
    nfds_t count = collect();
    if (count > 2) poll(polled, count, 0);
    for (;;) {
        WaitingThread* thread = nullptr;
        {
            std::lock_guard lock(s_lock);
            const int ready = take();
            if (ready >= 0) return leave(ready);
            if (deadline.Passed()) return leave(kWaitTimeout);
            thread = &ThisThread();
            for (CWaitable* object : objects)
                if (WaitList* list = object->Waiters()) list->threads.push_back(thread);
        }
        count = collect();
        polled[0].fd = thread->wakeUp;
        polled[1].fd = hook.descriptor;
        slept = true;
        if (poll(polled, count, deadline.PollMs()) < 0)
            for (nfds_t i = 0; i < count; ++i) polled[i].revents = 0;
        {
            std::lock_guard lock(s_lock);
            for (CWaitable* object : objects)
                if (WaitList* list = object->Waiters()) list->threads.erase(std::ranges::find(list->threads, thread));
            if (std::exchange(thread->woken, false)) {
                eventfd_t ignored;
                eventfd_read(thread->wakeUp, &ignored);
            }
        }
        if (polled[1].revents && hook.serve) {
            hook.serve(hook.context);
            // Its handlers may have waited or closed what was polled, so look again.
            count = collect();
            if (count > 2) poll(polled + 2, count - 2, 0);
        }
    }
}

int WaitAny(std::span<CWaitable* const> objects, DWORD ms) { return Waiting::Any(objects, ms); }

bool CWaitable::Wait(DWORD ms) {
    CWaitable* const self = this;
    return Waiting::Any({&self, 1}, ms) == 0;
}
