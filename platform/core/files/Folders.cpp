// Folders and what lies in them.
#include "platform/core/files/Native.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace {

// "*" stands for any text, "?" for any character; letters match in either case.
bool Matches(std::string_view name, std::string_view pattern) {
    size_t n = 0, p = 0, retry = std::string_view::npos, star = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = ++p;
            retry = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || ToLower(pattern[p]) == ToLower(name[n]))) {
            n++, p++;
        } else if (retry != std::string_view::npos) {
            n = ++retry;
            p = star;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

mode_t NewFolderMode(const std::string& path) { return NewFileMode(path) == 0600 ? 0700 : 0777; }

std::string Absolute(const std::string& native) { return FromUtf8(native.starts_with('/') ? native : ToUtf8(CurrentFolder()) + native); }

bool IsFile(const std::string& path) { return FileExists(path) && !IsFolder(path); }

} // namespace

int CreateFolder(const std::string& path) {
    const std::string native = NativePath(path);
    if (mkdir(native.c_str(), NewFolderMode(native)) == 0) return kFileOk;
    return errno == ENOENT ? int(kFolderMissing) : ErrorFromErrno(native);
}

bool CreateFolders(const std::string& path) {
    const std::string native = NativePath(path);
    return MakeNativeFolders(native, NewFolderMode(native));
}

int RemoveFolder(const std::string& path) {
    const std::string native = NativePath(path);
    if (rmdir(native.c_str()) == 0) return kFileOk;
    return errno == ENOTEMPTY || errno == EEXIST ? int(kFileRefused) : ErrorFromErrno(native);
}

int64_t DiskFree(const std::string& path) {
    std::string native = NativePath(path);
    struct statvfs status;
    while (statvfs(native.c_str(), &status) != 0) { // what is still to be made will lie on its folder's disk
        const size_t slash = native.find_last_of('/', native.size() < 2 ? 0 : native.size() - 2);
        if (native.size() < 2) return 0;
        native = slash == std::string::npos ? "." : native.substr(0, slash + 1);
    }
    return int64_t(status.f_bavail) * int64_t(status.f_frsize);
}

std::vector<FoundFile> FindFiles(const std::string& pattern) {
    std::vector<FoundFile> found;
    std::string name = PathTail(pattern);
    if (name == "*.*") name = "*"; // names without a dot, too
    const std::string folder = PathFolder(pattern), native = folder.empty() ? "./" : NativePath(folder);
    DIR* entries = opendir(native.c_str());
    if (!entries) return found;
    const std::string shown = folder.empty() ? CurrentFolder() : Absolute(native);
    while (const dirent* entry = readdir(entries)) {
        const std::string_view raw = entry->d_name;
        if (raw == "." || raw == "..") continue;
        FoundFile file;
        file.name = FromUtf8(raw);
        if (!Matches(file.name, name)) continue;
        struct stat status;
        if (fstatat(dirfd(entries), entry->d_name, &status, 0) != 0) continue; // a link to nothing, or gone meanwhile
        file.path = PathJoin(shown, file.name);
        file.folder = S_ISDIR(status.st_mode);
        file.hidden = raw[0] == '.';
        file.system = !file.folder && !S_ISREG(status.st_mode);
        file.size = status.st_size;
        file.write = status.st_mtim.tv_sec;
        found.push_back(std::move(file));
    }
    closedir(entries);
    std::sort(found.begin(), found.end(), [](const FoundFile& a, const FoundFile& b) {
        const int order = CompareNoCase(a.name, b.name);
        return order ? order < 0 : a.name < b.name;
    });
    return found;
}

std::string SearchPath(const std::string& name) {
    if (name.empty()) return {};
    if (!PathFolder(name).empty()) return IsFile(name) ? Absolute(NativePath(name)) : "";
    std::vector<std::string> folders = Split(Environment("PATH"), ':', false);
    folders.insert(folders.begin(), {ProgramFolder(), CurrentFolder(), WindowsFolder()});
    for (const std::string& folder : folders) {
        const std::string path = PathJoin(folder, name);
        if (IsFile(path)) return Absolute(NativePath(path));
    }
    return {};
}

std::string TempFile(const std::string& prefix, const std::string& folder) {
    for (const std::string& place : {TempFolder(), folder}) {
        if (place.empty()) continue;
        std::string name = NativePath(place) + "/" + ToUtf8(SafeFileName(prefix)) + "XXXXXX";
        const int file = mkostemp(name.data(), O_CLOEXEC);
        if (file < 0) continue;
        close(file);
        return PathJoin(place, PathTail(FromUtf8(name)));
    }
    return {};
}

std::string CurrentFolder() {
    char* folder = getcwd(nullptr, 0);
    const std::string path = folder ? FromUtf8(folder) : "";
    std::free(folder);
    return path.ends_with('/') ? path : path + "/";
}
