// Any number of readers or one writer. A waiting writer goes before new readers; the writing thread may read, but a reader may not
// take the lock again.
#pragma once
#include "platform/core/include/Threads.h"

#include <condition_variable>

namespace MultiThreading {

class ReadWriteLock {
public:
    explicit ReadWriteLock(const char* name = nullptr, DWORD longestWait = INFINITE) : m_name(name), m_longestWait(longestWait) {}
    ReadWriteLock(const ReadWriteLock&) = delete;
    ReadWriteLock& operator=(const ReadWriteLock&) = delete;

    void EnterRead();
    void LeaveRead();
    // False after the longest wait: then readers are still inside, nothing may be changed, and LeaveWrite must follow all the same.
    bool EnterWrite(const char* label = nullptr);
    void LeaveWrite();

private:
    const char* m_name;
    DWORD m_longestWait;
    std::mutex m_mutex;
    std::condition_variable m_change;
    int m_readers = 0;
    int m_writes = 0; // nesting of the writing thread
    int m_waitingWriters = 0;
    uint32_t m_writer = 0; // thread id
};

class AutoLockRead {
public:
    explicit AutoLockRead(ReadWriteLock* lock) : m_lock(lock) {
        if (m_lock) m_lock->EnterRead();
    }
    ~AutoLockRead() {
        if (m_lock) m_lock->LeaveRead();
    }
    AutoLockRead(const AutoLockRead&) = delete;
    AutoLockRead& operator=(const AutoLockRead&) = delete;

private:
    ReadWriteLock* m_lock;
};

class AutoLockWrite {
public:
    explicit AutoLockWrite(ReadWriteLock* lock) : m_lock(lock) {
        if (m_lock) m_lock->EnterWrite();
    }
    ~AutoLockWrite() {
        if (m_lock) m_lock->LeaveWrite();
    }
    AutoLockWrite(const AutoLockWrite&) = delete;
    AutoLockWrite& operator=(const AutoLockWrite&) = delete;

private:
    ReadWriteLock* m_lock;
};

} // namespace MultiThreading
