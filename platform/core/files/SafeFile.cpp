#include "platform/core/files/Native.h"
#include "platform/core/include/Paths.h"

#include <unistd.h>

CSafeFile::~CSafeFile() { CSafeFile::Close(); }

bool CSafeFile::Open(const std::string& path, UINT flags) {
    Close();
    m_target = FollowLinks(NativePath(path));
    const bool exists = FileExists(path);
    const int file = exists || (flags & modeCreate) ? CreateBeside(m_target, m_beside) : -1;
    if (file < 0) {
        m_error = exists || (flags & modeCreate) ? ErrorFromErrno(m_target) : int(kFileMissing);
        m_beside.clear();
        return false;
    }
    Attach(file, flags, true);
    m_path = path;
    m_failed = false;
    const bool keepsContent = exists && (!(flags & modeCreate) || (flags & modeNoTruncate));
    std::string content;
    if (keepsContent && !(ReadNative(m_target, content) && WriteAll(file, content))) {
        m_error = kDiskFull;
        Close();
        return false;
    }
    return true;
}

bool CSafeFile::Write(const void* data, int size) {
    const bool good = CFile::Write(data, size);
    if (!good) m_failed = true;
    return good;
}

bool CSafeFile::Commit() {
    if (!IsOpen()) return false;
    bool good = Flush() && !m_failed;
    CFile::Close();
    if (good && !TakePlace(m_beside, m_target)) {
        m_error = ErrorFromErrno(m_target);
        good = false;
    }
    if (good) m_beside.clear();
    Close();
    return good;
}

void CSafeFile::Close() {
    const int error = m_error;
    CFile::Close();
    if (!m_beside.empty()) unlink(m_beside.c_str());
    m_beside.clear();
    m_error = error;
}
