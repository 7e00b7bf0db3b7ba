#include "platform/core/system/OldNames.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <sys/stat.h>

static bool IsFile(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

static std::string Stem(const std::string& name) {
    const std::string lower = Lower(name);
    for (const char* ending : {".exe", ".dll", ".ocx"})
        if (lower.ends_with(ending)) return lower.substr(0, lower.size() - 4);
    return lower;
}

static std::string Find(const std::string& name, const char* before, const char* after) {
    const std::string tail = PathTail(name);
    if (tail.empty()) return "";
    std::string folder = PathFolder(name);
    if (folder.empty()) folder = ProgramFolder();
    for (const std::string& file : {tail, before + Stem(tail) + after, Lower(tail)}) {
        const std::string path = NativePath(PathJoin(folder, file));
        if (IsFile(path)) return FromUtf8(path);
    }
    return "";
}

std::string ProgramFile(const std::string& name) { return Find(name, "", ""); }
std::string ModuleFile(const std::string& name) { return Find(name, "lib", ".so"); }

std::string OldProgramName(const std::string& path) { return PathTail(path) + ".exe"; }

std::string OldModuleName(const std::string& path) {
    std::string name = PathTail(path);
    const size_t end = name.find(".so");
    if (!name.starts_with("lib") || end == std::string::npos) return name;
    return name.substr(3, end - 3) + ".dll";
}
