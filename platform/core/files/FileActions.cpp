// Deleting, renaming, copying, and files that are read or written at once.
#include "platform/core/files/Native.h"
#include "platform/core/files/Sharing.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

int DeleteFile(const std::string& path) {
    const std::string native = NativePath(path);
    struct stat status;
    if (lstat(native.c_str(), &status) != 0) return ErrorFromErrno(native);
    if (S_ISDIR(status.st_mode)) return kFileRefused;
    const int file = S_ISREG(status.st_mode) ? open(native.c_str(), O_RDONLY | O_CLOEXEC) : -1;
    int error = kFileOk;
    {
        const FileGate gate(file); // nobody opens it between the question and the end
        if (file >= 0 && (!gate.IsIn() || IsFileInUse(file)))
            error = kFileShared;
        else if (unlink(native.c_str()) != 0)
            error = ErrorFromErrno(native);
    }
    if (file >= 0) close(file);
    return error;
}

int RenameFile(const std::string& from, const std::string& to) {
    const std::string source = NativePath(from);
    std::string target = NativePath(to);
    // A new spelling of the old name finds the old file; the new spelling is what is wanted.
    if (source == target) target = NativePath(PathFolder(to)) + ToUtf8(PathTail(to));
    if (rename(source.c_str(), target.c_str()) == 0) return kFileOk;
    if (errno != EXDEV) return errno == ENOENT && !FileExists(from) ? ErrorFromErrno(source) : ErrorFromErrno(target);
    const int error = CopyFile(from, to);
    return error ? error : DeleteFile(from);
}

int CopyFile(const std::string& from, const std::string& to) {
    CFile source, inUse;
    if (!source.Open(from, CFile::modeRead)) return source.Error();
    if (SamePath(from, to)) return kFileShared;
    // The old target is held while the new one is written, so whoever writes to it loses nothing.
    if (FileExists(to) && !inUse.Open(to, CFile::modeReadWrite)) return inUse.Error();
    CSafeFile target;
    if (!target.Open(to)) return target.Error();
    std::string block(1 << 18, 0);
    int got;
    while ((got = source.Read(block.data(), int(block.size()))) > 0) {
        if (!target.Write(block.data(), got)) return target.Error();
    }
    if (got < 0) return source.Error();
    if (!target.Commit()) return target.Error();
    FileStatusInfo times, writeTime;
    if (FileStatus(from, times)) {
        writeTime.write = times.write;
        writeTime.write100ns = times.write100ns;
        SetFileTimes(to, writeTime);
    }
    return kFileOk;
}

bool ReadWholeFile(const std::string& path, std::string& out) {
    out.clear();
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return false;
    out.reserve(size_t(file.GetLength()) + 4096);
    int got;
    do {
        const size_t done = out.size();
        out.resize(std::min(out.capacity(), done + (1 << 30)));
        got = file.Read(out.data() + done, int(out.size() - done));
        out.resize(done + size_t(std::max(got, 0)));
        if (out.size() == out.capacity()) out.reserve(out.size() * 2); // it grows while we read
    } while (got > 0);
    return got == 0;
}

bool WriteWholeFile(const std::string& path, std::string_view text) {
    CSafeFile file;
    if (!file.Open(path)) return false;
    for (size_t at = 0; at < text.size(); at += 1 << 30) {
        if (!file.Write(text.substr(at, 1 << 30).data(), int(std::min<size_t>(text.size() - at, 1 << 30)))) return false;
    }
    return file.Commit();
}
