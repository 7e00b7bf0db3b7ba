// The lock of every object that the library shares with its hosts, and its scoped guard. All objects have the same one: series are built
// upon each other and upon quotes, so threads that held one each would wait for each other's.
#pragma once
#include "platform/core/include/Threads.h"

class ILock {
public:
    // 0: the lock is real; any other value: everything happens on one thread and locking costs nothing.
    ILock(int threadModel = 1) : m_threadModel(threadModel) {}
    ILock(const ILock&) = default;
    ILock& operator=(const ILock&) = default;
    virtual ~ILock();

    virtual void Lock() const;
    virtual void Unlock() const;
    int IsSingleThreaded() const { return m_threadModel; }
    int TryLock() const; // waits for the lock and always answers 1; hosts call it in a loop
    bool LockWithin(int ms) const;

protected:
    void SetThreadModel(int threadModel) { m_threadModel = threadModel; } // only while nobody holds the lock

private:
    int m_threadModel;
};

class IAutoLock {
public:
    IAutoLock() = default;
    explicit IAutoLock(const ILock* lock) { Lock(lock); }
    IAutoLock(const IAutoLock&) = delete;
    IAutoLock& operator=(const IAutoLock&) = delete;
    virtual ~IAutoLock();

    void Lock(const ILock* lock); // for a guard that holds nothing yet

private:
    const ILock* m_lock = nullptr;
};
