#include "quillmod/include/ILock.h"

ILock::~ILock() = default;

ILock& ILock::operator=(const ILock& other) {
    m_threadModel = other.m_threadModel;
    return *this;
}

void ILock::Lock() const {
    if (m_threadModel == 0) m_section.Lock();
}

void ILock::Unlock() const {
    if (m_threadModel == 0) m_section.Unlock();
}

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
