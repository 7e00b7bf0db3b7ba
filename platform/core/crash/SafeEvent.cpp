#include "platform/core/include/Crash.h"

#include <cerrno>
#include <ctime>
#include <semaphore.h>

struct CSafeEvent::State {
    sem_t count;
};

CSafeEvent::CSafeEvent() : m_state(std::make_unique<State>()) { sem_init(&m_state->count, 0, 0); }
CSafeEvent::~CSafeEvent() { sem_destroy(&m_state->count); }

void CSafeEvent::Set() { sem_post(&m_state->count); }

bool CSafeEvent::Wait(DWORD ms) {
    constexpr int64_t kPerSecond = 1'000'000'000, kPerMs = 1'000'000;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    const int64_t nanoseconds = now.tv_nsec + ms * kPerMs;
    const timespec end = {now.tv_sec + nanoseconds / kPerSecond, nanoseconds % kPerSecond};
    for (;;) {
        const int result = ms == INFINITE ? sem_wait(&m_state->count) : sem_clockwait(&m_state->count, CLOCK_MONOTONIC, &end);
        if (result == 0 || errno != EINTR) return result == 0;
    }
}
