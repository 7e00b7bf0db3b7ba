#include "externals/statlib/Folders.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"

namespace statlib {

static std::string_view WithoutTrailingSeparator(std::string_view folder) {
    if (folder.ends_with('\\') || folder.ends_with('/')) folder.remove_suffix(1);
    return folder;
}

static std::vector<FoundFile> Entries(const std::string& folder) {
    return folder.empty() ? std::vector<FoundFile>() : FindFiles(PathJoin(folder, "*"));
}

std::string WithTrailingBackslash(std::string_view folder) {
    return folder.empty() ? "" : std::string(WithoutTrailingSeparator(folder)) + '\\';
}

std::string ParentFolder(std::string_view path) {
    if (path.size() <= 1) return std::string(path);
    const size_t separator = WithoutTrailingSeparator(path).find_last_of("/\\");
    return separator == path.npos ? WithTrailingBackslash(path) : std::string(path.substr(0, separator + 1));
}

std::string LastFolderName(std::string_view folder) {
    folder = WithoutTrailingSeparator(folder);
    return std::string(folder.substr(folder.find_last_of("/\\") + 1));
}

std::vector<std::string> ListSubFolders(const std::string& folder) {
    std::vector<std::string> folders;
    for (const FoundFile& entry : Entries(folder))
        if (entry.folder) folders.push_back(WithTrailingBackslash(entry.path));
    return folders;
}

void DeleteFolderTree(const std::string& folder) {
    // A link to a folder is deleted like a file, so that nothing is lost where it leads.
    for (const FoundFile& entry : Entries(folder))
        if (DeleteFile(entry.path) != kFileOk && entry.folder) DeleteFolderTree(entry.path);
    RemoveFolder(folder);
}

static void ListFilesRecursive(const std::string& folder, const std::string& entryName, std::vector<ListedFile>& files) {
    for (const FoundFile& entry : Entries(folder)) {
        if (entry.folder)
            ListFilesRecursive(entry.path, entryName + '\\' + entry.name, files);
        else if (!entry.system) // reading a pipe would wait for ever
            files.push_back({entry.path, entryName + '\\' + entry.name, entry.write});
    }
}

std::vector<ListedFile> FileList(const std::string& folder) {
    std::vector<ListedFile> files;
    ListFilesRecursive(folder, LastFolderName(folder), files);
    return files;
}

std::vector<std::string> FilesOlderThan(const std::string& folder, int days) {
    // The times of files are real ones, whatever the suite's clock shows.
    const int64_t limit =
        std::chrono::system_clock::to_time_t(std::chrono::system_clock::now()) - std::chrono::seconds(std::chrono::days(days)).count();
    std::vector<std::string> old;
    for (const ListedFile& file : FileList(folder))
        if (file.written < limit) old.push_back(file.path);
    return old;
}

std::optional<std::string> ReadTextFile(const std::string& path) {
    CFile file;
    if (!file.Open(path, CFile::modeRead | CFile::typeText)) return std::nullopt;
    std::string text;
    for (std::string line; file.ReadLine(line);) text += line + '\n';
    return text;
}

bool WriteUtf8TextFile(const std::string& path, std::string_view text) {
    CFile file;
    return file.Open(path, CFile::modeCreate | CFile::modeWrite | CFile::typeText)
           && file.Write(std::string(kByteOrderMark) + ToUtf8(text));
}

} // namespace statlib
