#include "platform/core/files/Native.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// Two bytes of the file are locked: the gate by whoever opens it just now, the other by all who use it.
enum LockedByte { kGate, kUsers };

static bool LockByte(int file, LockedByte byte, short type, bool wait = false) {
    struct flock lock = {.l_type = type, .l_whence = SEEK_SET, .l_start = byte, .l_len = 1, .l_pid = 0};
    int result;
    while ((result = fcntl(file, wait ? F_OFD_SETLKW : F_OFD_SETLK, &lock)) < 0 && errno == EINTR) {}
    return result == 0;
}

static bool HasUsers(int file) {
    struct flock lock = {.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = kUsers, .l_len = 1, .l_pid = 0};
    return fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

static size_t FileSize(int file) {
    struct stat status;
    return fstat(file, &status) == 0 ? size_t(status.st_size) : 0;
}

static void* Map(int file, size_t size, int access) {
    if (size == 0) return nullptr;
    void* data = mmap(nullptr, size, access, MAP_SHARED, file, 0);
    return data == MAP_FAILED ? nullptr : data;
}

// Reserves the room on the disk at once: a write into a mapped hole of a full disk would end the program.
static bool Grow(int file, size_t size) { return posix_fallocate(file, 0, off_t(size)) == 0; }

CSharedMemory::CSharedMemory(const std::string& name, size_t size) {
    const std::string path = NativeHome() + "run/memory-" + ToUtf8(SafeFileName(name));
    m_file = open(path.c_str(), O_RDWR | O_CLOEXEC | (size ? O_CREAT : 0), 0600);
    if (m_file < 0) return;
    LockByte(m_file, kGate, F_WRLCK, true);
    m_new = !HasUsers(m_file);
    const bool usable = m_new ? size && ftruncate(m_file, 0) == 0 && Grow(m_file, size) : FileSize(m_file) >= size;
    if (usable && LockByte(m_file, kUsers, F_RDLCK)) {
        m_size = FileSize(m_file);
        m_data = Map(m_file, m_size, PROT_READ | PROT_WRITE);
    }
    LockByte(m_file, kGate, F_UNLCK);
    if (!m_data) m_size = 0, m_new = false;
}

CSharedMemory::~CSharedMemory() {
    if (m_data) munmap(m_data, m_size);
    if (m_file < 0) return;
    LockByte(m_file, kUsers, F_UNLCK); // before closing: a program being started right now may hold a copy of the descriptor
    close(m_file);
}

CMappedFile::CMappedFile(const std::string& path, size_t size) {
    const std::string native = NativePath(path);
    int access = PROT_READ | PROT_WRITE;
    int file = open(native.c_str(), O_RDWR | O_CLOEXEC | (size ? O_CREAT : 0), 0666);
    if (file < 0 && size == 0) {
        access = PROT_READ;
        file = open(native.c_str(), O_RDONLY | O_CLOEXEC);
    }
    if (file < 0) return;
    if (FileSize(file) >= size || Grow(file, size)) {
        m_size = FileSize(file);
        m_data = Map(file, m_size, access);
        if (!m_data) m_size = 0;
    }
    close(file);
}

CMappedFile::~CMappedFile() {
    if (m_data) munmap(m_data, m_size);
}
