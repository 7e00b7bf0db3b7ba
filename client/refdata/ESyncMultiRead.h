// The lock of the reference tables: a writer that waits a minute for the readers says so in the log and gives up.
#pragma once
#include "client/operators/MT/ReadWriteLock.h"

class ESyncMultiRead : public MultiThreading::ReadWriteLock {
public:
    explicit ESyncMultiRead(const char* name = nullptr) : ReadWriteLock(name, 60000) {}
};
