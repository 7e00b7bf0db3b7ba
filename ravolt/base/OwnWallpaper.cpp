#include "ravolt/base/OwnWallpaper.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

std::string OwnWallpaper::Path() const { return PathJoin(ProgramFolder(), fileName); }

const OwnWallpaper* FindOwnWallpaper(const std::string& path) {
    for (const OwnWallpaper* own : {&kStartWallpaper, &kReadyWallpaper})
        if (CompareNoCase(PathTail(path), own->fileName) == 0) return own;
    return nullptr;
}
