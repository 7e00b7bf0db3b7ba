#include "platform/core/include/File.h"

#include "platform/core/files/Native.h"
#include "platform/core/files/Sharing.h"
#include "platform/core/include/Paths.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace {

constexpr size_t kReadAhead = 16384;
constexpr size_t kWriteBehind = 262144;
constexpr char kEndOfText = 0x1A;

unsigned UsesOf(UINT flags) {
    static constexpr unsigned kAccess[4] = {kReads, kWrites, kReads | kWrites, kReads | kWrites};
    const unsigned access = kAccess[flags & 3];
    switch (flags & 0x70) {
    case CFile::shareExclusive: return access | kDeniesReading | kDeniesWriting;
    case CFile::shareDenyWrite: return access | kDeniesWriting;
    case CFile::shareDenyRead: return access | kDeniesReading;
    case CFile::shareDenyNone: return access;
    default: return access & kWrites ? access | kDeniesWriting : access;
    }
}

// How far the text goes on before a line end (or, with `lines` off, before one that has to be turned) or the mark of its end.
// The first character has been looked at.
size_t PlainRun(std::string_view ahead, bool text, bool lines) {
    size_t run = lines ? ahead.find('\n', 1) : text ? ahead.find("\r\n", 1) : std::string_view::npos;
    run = std::min(run, ahead.size());
    if (!text) return run;
    if (run > 1 && ahead[run - 1] == '\r') run--; // of a line end, perhaps one that is not read yet
    return std::min(run, ahead.substr(0, run).find(kEndOfText, 1));
}

bool LeadsTo(const std::string& path, const struct stat& file) {
    struct stat now;
    return stat(path.c_str(), &now) == 0 && now.st_ino == file.st_ino && now.st_dev == file.st_dev;
}

} // namespace

struct CFile::Impl {
    int file;
    UINT flags;
    bool writeBehind;
    int64_t position = 0;
    std::string ahead;  // read but not asked for yet, from `position` on
    size_t taken = 0;   // how much of it is behind the position
    std::string behind; // written by the caller but not yet to the file
    int64_t behindAt = 0;
    int lost = 0; // why what was written behind could not be kept

    bool IsText() const { return flags & typeText; }
    bool CanRead() const { return (flags & 3) != modeWrite; }
    bool CanWrite() const { return (flags & 3) != modeRead; }
    void ForgetAhead() { ahead.clear(), taken = 0; }

    // Pipes and devices know no positions.
    ssize_t ReadAt(char* out, size_t size, int64_t at) const {
        ssize_t got;
        do {
            got = pread(file, out, size, at);
            if (got < 0 && errno == ESPIPE) got = read(file, out, size);
        } while (got < 0 && errno == EINTR);
        return got;
    }
    bool WriteAt(std::string_view bytes, int64_t at) const {
        while (!bytes.empty()) {
            ssize_t put = pwrite(file, bytes.data(), bytes.size(), at);
            if (put < 0 && errno == ESPIPE) put = write(file, bytes.data(), bytes.size());
            if (put < 0 && errno == EINTR) continue;
            if (put == 0) errno = ENOSPC;
            if (put <= 0) return false;
            bytes.remove_prefix(size_t(put));
            at += put;
        }
        return true;
    }
    bool WriteBehind() {
        if (!behind.empty() && !WriteAt(behind, behindAt) && !lost) lost = errno;
        behind.clear();
        errno = lost;
        return !lost;
    }
};

CFile::CFile() = default;
CFile::~CFile() { CFile::Close(); }

bool CFile::IsOpen() const { return m_impl != nullptr; }

void CFile::Attach(int descriptor, UINT flags, bool writeBehind) {
    m_impl = std::make_unique<Impl>(Impl{descriptor, flags, writeBehind});
    m_error = kFileOk;
}

bool CFile::Open(const std::string& path, UINT flags) {
    CFile::Close();
    const std::string native = NativePath(path);
    const bool creates = flags & modeCreate, writes = (flags & 3) != modeRead;
    const int mode = (writes || creates ? O_RDWR : O_RDONLY) | (creates ? O_CREAT : 0) | O_CLOEXEC | O_NOCTTY;
    while (true) {
        const int file = open(native.c_str(), mode, creates ? NewFileMode(native) : 0);
        if (file < 0) {
            m_error = ErrorFromErrno(native);
            return false;
        }
        m_error = kFileOk;
        struct stat status {};
        {
            const FileGate gate(file);
            fstat(file, &status);
            if (!status.st_nlink && !LeadsTo(native, status)) { // deleted or replaced while we waited
                close(file);
                continue;
            }
            if (S_ISDIR(status.st_mode) || ((writes || creates) && !(status.st_mode & S_IWUSR))) {
                m_error = kFileRefused; // the superuser, too, heeds the mark of a read-only file
            } else if (S_ISREG(status.st_mode) && !(gate.IsIn() && ClaimFile(file, UsesOf(flags)))) {
                m_error = kFileShared;
            }
        }
        if (!m_error && creates && !(flags & modeNoTruncate) && status.st_size && ftruncate(file, 0) != 0) m_error = ErrorFromErrno(native);
        if (m_error) {
            ReleaseFile(file);
            close(file);
            return false;
        }
        Attach(file, flags, false);
        m_path = path;
        return true;
    }
}

void CFile::Close() {
    if (!m_impl) return;
    if (!m_impl->WriteBehind()) m_error = ErrorFromErrno(m_path);
    ReleaseFile(m_impl->file);
    close(m_impl->file);
    m_impl.reset();
}

std::string_view CFile::Ahead(size_t least) {
    if (!m_impl || !m_impl->CanRead()) {
        m_error = kFileRefused;
        return {};
    }
    Impl& f = *m_impl;
    if (f.ahead.size() - f.taken < least) {
        f.WriteBehind();
        f.ahead.erase(0, f.taken);
        f.taken = 0;
        size_t have = f.ahead.size();
        f.ahead.resize(std::max(kReadAhead, least));
        while (have < least) {
            const ssize_t got = f.ReadAt(f.ahead.data() + have, f.ahead.size() - have, f.position + int64_t(have));
            if (got < 0) m_error = ErrorFromErrno(m_path);
            if (got <= 0) break;
            have += size_t(got);
        }
        f.ahead.resize(have);
    }
    return std::string_view(f.ahead).substr(f.taken);
}

void CFile::Skip(size_t count) {
    m_impl->taken += count;
    m_impl->position += int64_t(count);
}

int CFile::Read(void* buffer, int size) {
    if (size <= 0) return size ? -1 : 0;
    m_error = kFileOk;
    char* out = static_cast<char*>(buffer);
    const size_t wanted = size_t(size);
    size_t done = 0;
    const bool text = m_impl && m_impl->IsText();
    while (done < wanted) {
        const bool large = !text && wanted - done >= kReadAhead && m_impl && m_impl->CanRead() && m_impl->taken == m_impl->ahead.size();
        if (large) { // straight into the caller's buffer
            m_impl->WriteBehind();
            const ssize_t got = m_impl->ReadAt(out + done, wanted - done, m_impl->position);
            if (got < 0) m_error = ErrorFromErrno(m_path);
            if (got <= 0) break;
            m_impl->position += got;
            done += size_t(got);
            continue;
        }
        const std::string_view ahead = Ahead(text ? 2 : 1);
        if (ahead.empty() || (text && ahead[0] == kEndOfText)) break;
        if (text && ahead.starts_with("\r\n")) {
            Skip(1);
            continue;
        }
        const size_t run = std::min(PlainRun(ahead, text, false), wanted - done);
        std::memcpy(out + done, ahead.data(), run);
        Skip(run);
        done += run;
    }
    return m_error && !done ? -1 : int(done);
}

bool CFile::ReadLine(std::string& line, int max, bool keepEnd) {
    line.clear();
    m_error = kFileOk;
    const bool text = m_impl && m_impl->IsText();
    const size_t most = max > 0 ? size_t(max) : std::string::npos;
    while (true) {
        const std::string_view ahead = Ahead(2);
        if (ahead.empty() || (text && ahead[0] == kEndOfText)) return !line.empty();
        const size_t end = text && ahead.starts_with("\r\n") ? 2 : ahead[0] == '\n';
        // The end of a line of just `max` characters belongs to it, unless it has to be handed out too.
        if (end && (!keepEnd || line.size() < most)) {
            Skip(end);
            if (keepEnd) line += '\n';
            return true;
        }
        if (line.size() == most) return true;
        const size_t run = std::min(PlainRun(ahead, text, true), most - line.size());
        line += ahead.substr(0, run);
        Skip(run);
    }
}

bool CFile::Write(const void* data, int size) {
    if (!m_impl || !m_impl->CanWrite() || size < 0) {
        m_error = kFileRefused;
        return false;
    }
    Impl& f = *m_impl;
    m_error = kFileOk;
    std::string_view bytes(static_cast<const char*>(data), size_t(size));
    std::string lines;
    if (f.IsText()) {
        lines.reserve(bytes.size() + bytes.size() / 16);
        for (size_t at = 0; at < bytes.size();) {
            const size_t end = std::min(bytes.find('\n', at), bytes.size());
            lines += bytes.substr(at, end - at);
            if (end < bytes.size()) lines += "\r\n";
            at = end + 1;
        }
        bytes = lines;
    }
    f.ForgetAhead();
    bool good = true;
    if (f.writeBehind) {
        if (f.behindAt + int64_t(f.behind.size()) != f.position || f.behind.size() > kWriteBehind) good = f.WriteBehind();
        if (f.behind.empty()) f.behindAt = f.position;
        f.behind += bytes;
    } else {
        good = f.WriteAt(bytes, f.position);
    }
    if (good)
        f.position += int64_t(bytes.size());
    else
        m_error = ErrorFromErrno(m_path);
    return good;
}

int64_t CFile::Seek(int64_t offset, int from) {
    const int64_t base = from == begin ? 0 : from == current ? GetPosition() : GetLength();
    if (!m_impl || base < 0 || offset < -base) {
        m_error = kFileRefused;
        return -1;
    }
    m_impl->ForgetAhead(); // others may have written there meanwhile
    return m_impl->position = base + offset;
}

int64_t CFile::GetPosition() { return m_impl ? m_impl->position : -1; }

int64_t CFile::GetLength() {
    struct stat status;
    if (!m_impl || fstat(m_impl->file, &status) != 0) return -1;
    return std::max<int64_t>(status.st_size, m_impl->behind.empty() ? 0 : m_impl->behindAt + int64_t(m_impl->behind.size()));
}

bool CFile::SetLength(int64_t length) {
    m_error = kFileRefused;
    if (!m_impl || !m_impl->CanWrite() || length < 0) return false;
    m_impl->ForgetAhead();
    const bool good = m_impl->WriteBehind() && ftruncate(m_impl->file, length) == 0;
    m_error = good ? int(kFileOk) : ErrorFromErrno(m_path);
    m_impl->position = std::min(m_impl->position, length);
    return good;
}

bool CFile::Flush() {
    const bool good = m_impl && m_impl->WriteBehind();
    m_error = good ? int(kFileOk) : m_impl ? ErrorFromErrno(m_path) : int(kFileRefused);
    return good;
}
