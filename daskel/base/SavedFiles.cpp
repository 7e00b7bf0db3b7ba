#include "daskel/base/SavedFiles.h"

#include "platform/core/include/File.h"

void RemoveUnfinishedSaves(const std::string& path) {
    CSafeFile neverCommitted; // opening one clears its folder
    [[maybe_unused]] const bool opened = neverCommitted.Open(path);
}
