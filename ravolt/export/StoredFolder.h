// The folder of the last export, in the fixed field of a stored record.
#pragma once
#include "ravolt/base/Profile.h"

#include <algorithm>
#include <span>
#include <string>

inline std::string StoredFolder(std::span<const char> field) {
    const std::string folder(field.begin(), std::ranges::find(field, '\0'));
    return folder.empty() ? GetProgramFolder() : folder;
}

// One that is too long is forgotten, since a part of it would name another.
inline void StoreFolder(std::span<char> field, const std::string& folder) {
    std::ranges::fill(field, '\0');
    if (folder.size() < field.size()) std::ranges::copy(folder, field.begin());
}
