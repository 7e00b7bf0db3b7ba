// Files by their real paths (UTF-8, no drives, no sharing): what the layer's own stores and lists stand on.
#pragma once
#include "platform/core/include/File.h"

#include <string>
#include <string_view>
#include <sys/stat.h>

const std::string& NativeHome();             // the suite folder, ends in "/"; made with its inner folders on first use
mode_t NewFileMode(const std::string& path); // files of the suite folder are the user's alone: passwords lie there
bool MakeNativeFolders(const std::string& path, mode_t mode);
int ErrorFromErrno(const std::string& path); // a FileError for the call that has just failed on this path

bool WriteAll(int file, std::string_view content);
bool ReadNative(const std::string& path, std::string& out);
std::string FollowLinks(const std::string& path);             // whoever replaces a file leaves the links to it alone
int CreateBeside(const std::string& path, std::string& name); // a new file for what shall take the place of `path`; -1 when refused
// Renames once the content is on the disk; else a power cut could leave an empty file in place of both. Then the new name is, too.
bool TakePlace(const std::string& beside, const std::string& path);
// The new content stands beside the old one until it is complete, then takes its place.
bool ReplaceNative(const std::string& path, std::string_view content);

// Does a name of this system mean that program text, in any case?
bool MeansName(std::string_view utf8, std::string_view wanted);

// Holds a folder against other writers of the suite, in this process and in others. Not held when the folder is gone.
class FolderLock {
public:
    explicit FolderLock(const std::string& folder);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;
    explicit operator bool() const { return m_file >= 0; }

private:
    int m_file = -1;
};
