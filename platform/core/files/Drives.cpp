#include "platform/core/files/Drives.h"

#include "platform/core/files/Native.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"

#include <array>
#include <mutex>

namespace {

// What drives.ini says, kept as long as the file is the same: every path with a drive comes by here.
struct DriveList {
    std::string file;
    struct stat status {};
    std::array<std::string, 26> folders;

    bool IsCurrent(const std::string& path, const struct stat& now) const {
        return file == path && status.st_ino == now.st_ino && status.st_size == now.st_size && status.st_mtim.tv_sec == now.st_mtim.tv_sec
               && status.st_mtim.tv_nsec == now.st_mtim.tv_nsec;
    }
};

} // namespace

std::string DriveFolder(char letter) {
    letter = ToLower(letter);
    const std::string& home = NativeHome();
    const std::string usual = home + "drive_" + letter + "/", file = home + "windows/drives.ini";
    struct stat now;
    if (stat(file.c_str(), &now) != 0) return usual;

    static std::mutex& lock = *new std::mutex;
    static DriveList& list = *new DriveList;
    const std::lock_guard guard(lock);
    if (!list.IsCurrent(file, now)) {
        list = {file, now, {}};
        for (char c = 'a'; c <= 'z'; c++) {
            const std::string folder = GetPrivateProfileString("drives", std::string(1, c), "", 0, FromUtf8(file));
            if (folder.starts_with('/')) list.folders[size_t(c - 'a')] = ToUtf8(folder) + "/";
        }
    }
    const std::string& chosen = list.folders[size_t(letter - 'a')];
    return chosen.empty() ? usual : chosen;
}
