#include "externals/statlib/Modules.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"

namespace statlib {

static constexpr char kUnknown[] = "unknown";

static std::string ProgramText(const char* name) {
    VersionDetails version;
    return VersionInfo(ProgramPath(), version) ? version.Text(name) : kUnknown;
}

static std::string OrUnknown(const std::string& name) { return name.empty() ? kUnknown : name; }

std::string ProgramProductName() { return ProgramText("ProductName"); }
std::string ProgramProductVersion() { return ProgramText("ProductVersion"); }
std::string KnownUserName() { return OrUnknown(UserName()); }
std::string KnownComputerName() { return OrUnknown(ComputerName()); }
std::string UserProfileFolder() { return Environment("HOME"); }

std::string ModuleFileName(const ModuleInfo& module) {
    return module.path.starts_with(InstallFolder()) || module.path == ProgramPath() ? module.name : PathTail(module.path);
}

std::vector<std::string> ModuleNames(const std::vector<ModuleInfo>& modules) {
    std::vector<std::string> names;
    std::ranges::transform(modules, std::back_inserter(names), ModuleFileName);
    return names;
}

std::optional<ModuleInfo> ModuleAt(uintptr_t address) {
    std::optional<ModuleInfo> nearest;
    for (const ModuleInfo& module : ListModules())
        if (module.base <= address && (!nearest || module.base > nearest->base)) nearest = module;
    return nearest;
}

std::string ModuleNameAt(uintptr_t address) {
    if (const std::optional<ModuleInfo> module = ModuleAt(address)) return ModuleFileName(*module);
    const std::vector<ModuleInfo> modules = ListModules();
    return modules.empty() ? "unknown module" : ModuleFileName(modules.front());
}

std::vector<uint32_t> ThreadIdsOfProcess(uint32_t except) {
    std::vector<uint32_t> ids;
    for (const FoundFile& task : FindFiles("/proc/self/task/*"))
        if (const auto id = uint32_t(ParseInt(task.name)); id != except) ids.push_back(id);
    return ids;
}

std::vector<uint32_t> OtherThreadIds() { return ThreadIdsOfProcess(CurrentThreadId()); }

} // namespace statlib
