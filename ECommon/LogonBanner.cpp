#include "ECommon/LogonBanner.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"

std::string LogonBannerFile() {
    for (const char* name : {"Screen.bmp", "Screen.inf"})
        if (const std::string path = PathJoin(ProgramFolder(), name); FileExists(path)) return path;
    return "";
}
