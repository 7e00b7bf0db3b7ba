// The lock of the reference tables: a writer that waits a minute for the readers says so in the log.
#pragma once
#include "client/refdata/MT/ReadWriteLock.h"

class ESyncMultiRead : public MultiThreading::ReadWriteLock {
public:
    explicit ESyncMultiRead(const char* name = nullptr) : ReadWriteLock(name, 60000) {}
};

// Holds the write side, and begins only when no reader is left inside.
class ESyncWrite {
public:
    explicit ESyncWrite(ESyncMultiRead& lock, const char* label = nullptr) : m_lock(lock) {
        while (!m_lock.EnterWrite(label)) m_lock.LeaveWrite();
    }
    ~ESyncWrite() { m_lock.LeaveWrite(); }
    ESyncWrite(const ESyncWrite&) = delete;
    ESyncWrite& operator=(const ESyncWrite&) = delete;

private:
    ESyncMultiRead& m_lock;
};
