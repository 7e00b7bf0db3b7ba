#include "client/refdata/MT/ReadWriteLock.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <chrono>

namespace MultiThreading {

void ReadWriteLock::EnterRead() {
    std::unique_lock lock(m_mutex);
    if (m_writer == CurrentThreadId()) { // the writer may read what it changes
        ++m_writes;
        return;
    }
    m_change.wait(lock, [this] { return m_writes == 0 && m_waitingWriters == 0; });
    ++m_readers;
}

void ReadWriteLock::LeaveRead() {
    std::unique_lock lock(m_mutex);
    if (m_writer == CurrentThreadId()) {
        --m_writes;
        return;
    }
    if (--m_readers == 0) m_change.notify_all();
}

bool ReadWriteLock::EnterWrite(const char* label) {
    std::unique_lock lock(m_mutex);
    if (m_writer == CurrentThreadId()) {
        ++m_writes;
        return m_readers == 0;
    }
    // First alone among writers, then wait for the readers inside; from here on nobody new gets in.
    ++m_waitingWriters;
    m_change.wait(lock, [this] { return m_writes == 0; });
    m_writes = 1;
    m_writer = CurrentThreadId();
    --m_waitingWriters;
    const auto alone = [this] { return m_readers == 0; };
    if (m_longestWait == INFINITE) {
        m_change.wait(lock, alone);
        return true;
    }
    if (m_change.wait_for(lock, std::chrono::milliseconds(m_longestWait), alone)) return true;
    lock.unlock();
    if (m_name) E_LOG("%s: ", m_name);
    if (label) E_LOG("(%s) ", label);
    E_LOG("ESync Multi Read Timed out!\n");
    return false;
}

void ReadWriteLock::LeaveWrite() {
    std::unique_lock lock(m_mutex);
    if (--m_writes > 0) return;
    m_writer = 0;
    m_change.notify_all();
}

} // namespace MultiThreading
