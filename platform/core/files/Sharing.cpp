#include "platform/core/files/Sharing.h"

#include "platform/core/include/Clock.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>

namespace {

constexpr off_t kFirstByte = 0x7FFFFFFFFFFFFF00;
constexpr uint32_t kGateMs = 2000; // foreign programs may hold such a lock for as long as they like

int Lock(int file, int command, short type, int byte, int count, short* found = nullptr) {
    struct flock lock {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = kFirstByte + byte;
    lock.l_len = count;
    const int result = fcntl(file, command, &lock);
    if (found) *found = lock.l_type;
    return result;
}

// Calls for each run of neighbouring bytes; the usual ways to open a file have one or two.
template <class F> bool ForEachRun(unsigned bytes, F call) {
    for (int first = 0; first < 4; first++) {
        int count = 0;
        while (bytes >> (first + count) & 1) count++;
        if (count && !call(first, count)) return false;
        first += count;
    }
    return true;
}

// Asks for an exclusive lock, which works on any descriptor. Where the file system has no such locks, nobody objects.
bool IsFree(int file, unsigned bytes) {
    return ForEachRun(bytes, [file](int byte, int count) {
        short found = F_UNLCK;
        return Lock(file, F_OFD_GETLK, F_WRLCK, byte, count, &found) != 0 || found == F_UNLCK;
    });
}

} // namespace

FileGate::FileGate(int file) : m_file(file), m_in(true) {
    const uint32_t start = GetTickCount();
    while (flock(file, LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK && errno != EINTR) return; // no such locks here
        if (GetTickCount() - start > kGateMs) {
            m_in = false;
            return;
        }
        Sleep(GetTickCount() - start > 5); // usually it is free again at once
    }
}

FileGate::~FileGate() { flock(m_file, LOCK_UN); }

bool ClaimFile(int file, unsigned uses) {
    // Each use has what denies it as its neighbour.
    const unsigned opposite = (uses & (kReads | kDeniesWriting)) << 1 | (uses & (kDeniesReading | kWrites)) >> 1;
    if (!IsFree(file, opposite)) return false;
    ForEachRun(uses, [file](int byte, int count) { return Lock(file, F_OFD_SETLK, F_RDLCK, byte, count) == 0; });
    return true;
}

bool IsFileInUse(int file) { return !IsFree(file, kReads | kDeniesReading | kDeniesWriting | kWrites); }

void ReleaseFile(int file) { Lock(file, F_OFD_SETLK, F_UNLCK, 0, 4); }
