// What is known about a file: size, times, marks.
#include "platform/core/files/Native.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

namespace {

constexpr uint64_t kTicks = 10000000;                   // a second in steps of 100 ns
constexpr uint64_t kTicksTo1970 = 11644473600 * kTicks; // from 1601
constexpr char kCreated[] = "user.ravolt.created";      // the system keeps no time of creation that could be set

uint64_t Ticks(const timespec& time) { return kTicksTo1970 + uint64_t(time.tv_sec) * kTicks + uint64_t(time.tv_nsec) / 100; }
int64_t Seconds(uint64_t ticks) { return int64_t(ticks / kTicks) - int64_t(kTicksTo1970 / kTicks); }

// Callers that set only the seconds leave the finer number empty or old.
uint64_t Ticks(int64_t seconds, uint64_t ticks) {
    return !seconds || (ticks && Seconds(ticks) == seconds) ? ticks : kTicksTo1970 + uint64_t(seconds) * kTicks;
}

timespec FromTicks(uint64_t ticks) {
    if (!ticks) return {0, UTIME_OMIT};
    return {time_t(Seconds(ticks)), long(ticks % kTicks * 100)};
}

} // namespace

bool FileExists(const std::string& path) {
    struct stat status;
    return stat(NativePath(path).c_str(), &status) == 0;
}

bool IsFolder(const std::string& path) {
    struct stat status;
    return stat(NativePath(path).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

bool FileStatus(const std::string& path, FileStatusInfo& out) {
    const std::string native = NativePath(path);
    struct stat status;
    if (stat(native.c_str(), &status) != 0) return false;
    out.size = status.st_size;
    out.write100ns = Ticks(status.st_mtim);
    out.access100ns = Ticks(status.st_atim);
    char created[24] = {};
    const bool known = getxattr(native.c_str(), kCreated, created, sizeof created - 1) > 0;
    out.create100ns = known ? uint64_t(ParseInt64(created)) : out.write100ns;
    out.write = Seconds(out.write100ns);
    out.access = Seconds(out.access100ns);
    out.create = Seconds(out.create100ns);
    out.readOnly = !(status.st_mode & S_IWUSR);
    return true;
}

bool KeepPrivate(const std::string& path) { return chmod(NativePath(path).c_str(), S_IRUSR | S_IWUSR) == 0; }

bool SetFileTimes(const std::string& path, const FileStatusInfo& times) {
    const std::string native = NativePath(path);
    const timespec values[2] = {FromTicks(Ticks(times.access, times.access100ns)), FromTicks(Ticks(times.write, times.write100ns))};
    if (utimensat(AT_FDCWD, native.c_str(), values, 0) != 0) return false;
    // Where the file system keeps no such attribute the write time goes on to answer.
    const std::string created = Format("%u", Ticks(times.create, times.create100ns));
    if (created != "0") setxattr(native.c_str(), kCreated, created.data(), created.size(), 0);
    return true;
}
