#include "platform/core/crash/HandOver.h"
#include "platform/core/files/Native.h"
#include "platform/core/files/Sharing.h"
#include "platform/core/include/Crash.h"
#include "platform/core/include/Paths.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

bool CHeldFile::Create(const std::string& path) {
    Close();
    const std::string native = NativePath(path);
    m_file = open(native.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, NewFileMode(native));
    if (m_file < 0) return false;
    const bool claimed = [this] {
        const FileGate gate(m_file);
        return gate.IsIn() && ClaimFile(m_file, kReads | kWrites | kDeniesWriting);
    }();
    const bool isEmpty = lseek(m_file, 0, SEEK_END) == 0; // some file systems hurry a file to the disk that has been cut
    if (claimed && (isEmpty || ftruncate(m_file, 0) == 0)) return true;
    Close();
    return false;
}

bool CHeldFile::Join(const std::string& path) {
    Close();
    m_file = open(NativePath(path).c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    return m_file >= 0;
}

void CHeldFile::TakeOver() {
    Close();
    if (fcntl(kHandedOverFile, F_SETFD, FD_CLOEXEC) == 0) m_file = kHandedOverFile;
}

int CHeldFile::Append(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(m_file, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return written < 0 ? errno : ENOSPC;
        bytes.remove_prefix(size_t(written));
    }
    return 0;
}

// In place, so that it needs no new room on a full disk.
int CHeldFile::Overwrite(std::string_view bytes) {
    fcntl(m_file, F_SETFL, 0); // a file that appends ignores the position
    const ssize_t written = pwrite(m_file, bytes.data(), bytes.size(), 0);
    if (written < 0) return errno;
    return size_t(written) == bytes.size() ? 0 : ENOSPC;
}

void CHeldFile::Release() {
    if (m_file >= 0) ReleaseFile(m_file);
}

void CHeldFile::Close() {
    if (m_file < 0) return;
    ReleaseFile(m_file);
    close(std::exchange(m_file, -1));
}
