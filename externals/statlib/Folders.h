// Trees of folders, and text files. Paths may have either separator.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace statlib {

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

std::string WithTrailingBackslash(std::string_view folder); // an empty text stays empty
std::string ParentFolder(std::string_view path);            // with its separator; a root is its own parent
std::string LastFolderName(std::string_view folder);

std::vector<std::string> ListSubFolders(const std::string& folder); // each ends with a backslash
void DeleteFolderTree(const std::string& folder);                   // what can't be deleted stays

struct ListedFile {
    std::string path;
    std::string entryName; // in an archive: the folder's own name, and the path below it with backslashes
    int64_t written = 0;
};
std::vector<ListedFile> FileList(const std::string& folder); // with those of its sub-folders
std::vector<std::string> FilesOlderThan(const std::string& folder, int days);

std::optional<std::string> ReadTextFile(const std::string& path);                     // every line ends with one line feed
[[nodiscard]] bool WriteUtf8TextFile(const std::string& path, std::string_view text); // with the byte-order mark and CR LF

} // namespace statlib
