#include "externals/statlib/Modules.h"

#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"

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

std::string ModuleNameAt(uintptr_t address) {
    const std::vector<ModuleInfo> modules = ListModules();
    if (modules.empty()) return "unknown module";
    const ModuleInfo* nearest = nullptr;
    for (const ModuleInfo& module : modules)
        if (module.base <= address && (!nearest || module.base > nearest->base)) nearest = &module;
    return (nearest ? *nearest : modules.front()).name;
}

} // namespace statlib
