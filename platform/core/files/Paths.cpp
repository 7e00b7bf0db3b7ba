#include "platform/core/include/Paths.h"

#include "platform/core/files/Drives.h"
#include "platform/core/files/Native.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <dirent.h>

namespace {

bool IsSeparator(char c) { return c == '/' || c == '\\'; }
bool HasDrive(std::string_view path) { return path.size() > 1 && path[1] == ':' && ToLower(path[0]) >= 'a' && ToLower(path[0]) <= 'z'; }

bool Exists(const std::string& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

// The entry of the folder that has this name in any case, the first in byte order; "" without one.
std::string EntryNamed(const std::string& folder, std::string_view name) {
    DIR* entries = opendir(folder.empty() ? "." : folder.c_str());
    if (!entries) return {};
    const std::string wanted = FromUtf8(name);
    std::string found;
    while (const dirent* entry = readdir(entries)) {
        if ((found.empty() || entry->d_name < found) && MeansName(entry->d_name, wanted)) found = entry->d_name;
    }
    closedir(entries);
    return found;
}

// Mends the case of those steps that exist under another spelling. The rest, from the first missing step on, stays as it is.
std::string FollowCase(const std::string& path) {
    size_t known = path.find_last_not_of('/'); // the end of what is there as given; the whole is not
    while (known != std::string::npos) {
        known = path.rfind('/', known);
        if (known == std::string::npos || known == 0 || Exists(path.substr(0, known))) break;
        known--;
    }
    size_t at = known == std::string::npos ? 0 : known + 1;
    std::string out = path.substr(0, at);
    while (at < path.size()) {
        const size_t end = std::min(path.find('/', at), path.size());
        const std::string step = path.substr(at, end - at);
        std::string entry = Exists(out + step) ? step : EntryNamed(out, step);
        if (entry.empty()) break;
        out += entry;
        at = end;
        if (at < path.size()) out += path[at++];
    }
    return out + path.substr(at);
}

// Joins the steps of the text to the root. A drive has nothing above its root, wherever that lies here.
std::string Resolve(std::string_view text, const std::string& root) {
    std::string out = root;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find_first_of("/\\", at), text.size());
        const std::string_view step = text.substr(at, end - at);
        at = end + 1;
        if (step.empty() || step == ".") continue;
        if (step == "..") {
            if (out.size() > root.size()) out.resize(out.rfind('/', out.size() - 2) + 1);
            continue;
        }
        out += ToUtf8(step);
        if (end < text.size()) out += '/';
    }
    return out;
}

std::string Plain(std::string_view text) {
    std::string out = ToUtf8(text);
    size_t length = 0;
    for (char c : out) {
        if (c == '\\') c = '/';
        if (c != '/' || !length || out[length - 1] != '/') out[length++] = c;
    }
    out.resize(length);
    return out;
}

// The program folder is the user's. Programs, modules, help and the sample are not in it, and are found where they were installed.
std::string OrInstalled(const std::string& path) {
    const std::string own = NativeHome() + "program/";
    if (!path.starts_with(own)) return path;
    const std::string inner = path.substr(own.size()), first = inner.substr(0, inner.find('/'));
    if (first.empty() || Exists(own + first)) return path;
    const std::string installed = ToUtf8(InstallFolder());
    return Exists(FollowCase(installed + first)) ? FollowCase(installed + inner) : path;
}

} // namespace

std::string NativePath(std::string_view text) {
    const std::string path = HasDrive(text)           ? Resolve(text.substr(2), DriveFolder(text[0]))
                             : text.starts_with('\\') ? Resolve(text, DriveFolder('c'))
                                                      : Plain(text);
    return path.empty() || Exists(path) ? path : OrInstalled(FollowCase(path));
}

std::string PathFolder(std::string_view path) { return std::string(path.substr(0, path.size() - PathTail(path).size())); }

std::string PathTail(std::string_view path) {
    const size_t separator = path.find_last_of("/\\");
    if (separator != std::string_view::npos) return std::string(path.substr(separator + 1));
    return std::string(HasDrive(path) ? path.substr(2) : path);
}

std::string PathExt(std::string_view path) {
    const std::string tail = PathTail(path);
    const size_t dot = tail.rfind('.');
    return dot == std::string::npos ? "" : tail.substr(dot);
}

std::string PathJoin(std::string_view folder, std::string_view name) {
    if (folder.empty()) return std::string(name);
    while (!name.empty() && IsSeparator(name.front())) name.remove_prefix(1);
    const bool ended = IsSeparator(folder.back()) || (folder.size() == 2 && HasDrive(folder));
    return std::string(folder) + (ended ? "" : "/") + std::string(name);
}

std::string AbsolutePath(std::string_view path) {
    const bool whole = path.empty() || IsSeparator(path.front()) || HasDrive(path);
    return whole ? std::string(path) : PathJoin(CurrentFolder(), path);
}

bool SamePath(std::string_view a, std::string_view b) {
    const std::string first = NativePath(a), second = NativePath(b);
    if (first == second) return true;
    struct stat one, other;
    const bool oneExists = stat(first.c_str(), &one) == 0, otherExists = stat(second.c_str(), &other) == 0;
    if (oneExists && otherExists) return one.st_dev == other.st_dev && one.st_ino == other.st_ino;
    if (oneExists != otherExists) return false;
    auto whole = [](const std::string& path) {
        return FromUtf8(Resolve(FromUtf8(path.starts_with('/') ? path : ToUtf8(CurrentFolder()) + path), "/"));
    };
    return CompareNoCase(whole(first), whole(second)) == 0;
}

std::string SafeFileName(std::string_view text) {
    static constexpr std::string_view kSpecial = "/\\:*?\"<>|\x7F";
    std::string out(text);
    const bool onlyDots = out == "." || out == "..";
    for (char& c : out) {
        if (uint8_t(c) < 32 || kSpecial.find(c) != std::string_view::npos || onlyDots) c = '_';
    }
    return out;
}
