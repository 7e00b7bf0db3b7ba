#include "quillmod/include/ILock.h"

#include <chrono>
#include <mutex>

static std::recursive_timed_mutex& TheLock() {
    static auto& lock = *new std::recursive_timed_mutex; // for objects that end with the process
    return lock;
}

ILock::~ILock() = default;

void ILock::Lock() const {
    if (m_threadModel == 0) TheLock().lock();
}

void ILock::Unlock() const {
    if (m_threadModel == 0) TheLock().unlock();
}

bool ILock::LockWithin(int ms) const { return m_threadModel != 0 || TheLock().try_lock_for(std::chrono::milliseconds(ms)); }

int ILock::TryLock() const {
    if (m_threadModel == 0) Lock();
    return 1;
}

IAutoLock::~IAutoLock() {
    if (m_lock) m_lock->Unlock();
}

void IAutoLock::Lock(const ILock* lock) {
    m_lock = lock;
    if (lock) lock->Lock();
}
