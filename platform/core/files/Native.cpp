#include "platform/core/files/Native.h"

#include "platform/core/include/Text.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/file.h>
#include <unistd.h>

mode_t NewFileMode(const std::string& path) { return path.starts_with(NativeHome()) ? 0600 : 0666; }

bool MakeNativeFolders(const std::string& path, mode_t mode) {
    if (mkdir(path.c_str(), mode) == 0) return true;
    if (errno == ENOENT) {
        const size_t end = path.find_last_not_of('/');
        const size_t parent = end == std::string::npos ? end : path.rfind('/', end);
        if (parent == std::string::npos || !parent || !MakeNativeFolders(path.substr(0, parent), mode)) return false;
        if (mkdir(path.c_str(), mode) == 0) return true;
    }
    struct stat status;
    return errno == EEXIST && stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

int ErrorFromErrno(const std::string& path) {
    switch (errno) {
    case 0: return kFileOk;
    case ENOENT: {
        const size_t slash = path.find_last_of('/', path.size() < 2 ? 0 : path.size() - 2);
        struct stat status;
        const bool folder = slash == std::string::npos || stat(path.substr(0, slash + 1).c_str(), &status) == 0;
        return folder && !path.empty() ? kFileMissing : kFolderMissing;
    }
    case ENOTDIR: return kFolderMissing;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return kDiskFull;
    case EEXIST: return kFileExists;
    default: return kFileRefused;
    }
}

bool ReadNative(const std::string& path, std::string& out) {
    out.clear();
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    struct stat status {};
    fstat(file, &status);
    out.resize(size_t(status.st_size) + 1); // the byte more shows the end; some files announce no size at all
    size_t length = 0;
    ssize_t got;
    while ((got = read(file, out.data() + length, out.size() - length)) > 0) {
        length += size_t(got);
        if (length == size_t(status.st_size)) break;
        if (length == out.size()) out.resize(length * 2 + 4096);
    }
    out.resize(length);
    close(file);
    return got >= 0;
}

std::string FollowLinks(const std::string& path) {
    char* target = realpath(path.c_str(), nullptr);
    const std::string followed = target ? target : path;
    std::free(target);
    return followed;
}

// What killed programs left of their saves, known by the process number in its name. A program looks once into each folder.
static void RemoveLeftovers(const std::string& folder) {
    static std::mutex& lock = *new std::mutex; // both still serve destructors at exit
    static auto& seen = *new std::set<std::string>;
    if (const std::lock_guard guard(lock); !seen.insert(folder).second) return;
    DIR* entries = opendir(folder.empty() ? "." : folder.c_str());
    if (!entries) return;
    while (const dirent* entry = readdir(entries)) {
        const char* mark = entry->d_name[0] == '.' ? std::strrchr(entry->d_name, '~') : nullptr;
        unsigned process = 0, count = 0;
        int length = 0;
        if (!mark || std::sscanf(mark, "~%8x-%8x%n", &process, &count, &length) != 2 || mark[length]) continue;
        if (pid_t(process) > 0 && kill(pid_t(process), 0) != 0 && errno == ESRCH) unlinkat(dirfd(entries), entry->d_name, 0);
    }
    closedir(entries);
}

int CreateBeside(const std::string& path, std::string& name) {
    static std::atomic<unsigned> s_count;
    const size_t tail = path.rfind('/') + 1;
    struct stat old;
    const bool replaces = stat(path.c_str(), &old) == 0;
    if (replaces && !(S_ISREG(old.st_mode) && (old.st_mode & S_IWUSR))) { // the superuser, too, heeds the mark of a read-only file
        errno = EACCES;
        return -1;
    }
    RemoveLeftovers(path.substr(0, tail));
    int file;
    do {
        name = path.substr(0, tail) + Format(".%s~%x-%x", path.substr(tail), getpid(), ++s_count);
        file = open(name.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, replaces ? 0600 : NewFileMode(path));
    } while (file < 0 && errno == EEXIST);
    if (file >= 0 && replaces) fchmod(file, old.st_mode & 07777);
    return file;
}

bool WriteAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        content.remove_prefix(size_t(written));
    }
    return true;
}

bool TakePlace(const std::string& beside, const std::string& path) {
    if (path.starts_with(NativeHome() + "run/")) return rename(beside.c_str(), path.c_str()) == 0; // it ends with the programs anyway
    const int file = open(beside.c_str(), O_RDONLY | O_CLOEXEC);
    const bool synced = file >= 0 && (fdatasync(file) == 0 || errno == EINVAL); // not every file system can
    if (file >= 0) close(file);
    if (!synced || rename(beside.c_str(), path.c_str()) != 0) return false;
    const int folder = open(path.substr(0, path.rfind('/') + 1).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return true; // the new file stands already
    fsync(folder);
    close(folder);
    return true;
}

bool ReplaceNative(const std::string& path, std::string_view content) {
    std::string beside;
    const int file = CreateBeside(path, beside);
    if (file < 0) return false;
    const bool written = WriteAll(file, content);
    const bool good = close(file) == 0 && written && TakePlace(beside, path);
    if (!good) unlink(beside.c_str());
    return good;
}

bool MeansName(std::string_view utf8, std::string_view wanted) {
    if (utf8.empty() || wanted.empty()) return utf8.empty() && wanted.empty();
    const bool otherLetter = utf8[0] >= 0 && ToLower(utf8[0]) != ToLower(wanted[0]); // settles nearly all
    return !otherLetter && 2 * utf8.size() >= wanted.size() && CompareNoCase(FromUtf8(utf8), wanted) == 0;
}

FolderLock::FolderLock(const std::string& folder) {
    m_file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (m_file < 0) return;
    int result;
    while ((result = flock(m_file, LOCK_EX)) < 0 && errno == EINTR) {}
    struct stat status;
    if (result == 0 && fstat(m_file, &status) == 0 && status.st_nlink) return;
    close(m_file); // removed while we waited
    m_file = -1;
}

FolderLock::~FolderLock() {
    if (m_file < 0) return;
    flock(m_file, LOCK_UN); // a child that is being started may still hold a copy
    close(m_file);
}
