#include "platform/core/files/Native.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/OldNames.h"

#include <dlfcn.h>
#include <link.h>
#include <unistd.h>

static constexpr size_t kMaxModules = 1024; // callers keep the list in a fixed table

std::vector<ModuleInfo> ListModules() {
    std::vector<ModuleInfo> list;
    dl_iterate_phdr(
        [](dl_phdr_info* info, size_t, void* context) {
            auto& modules = *static_cast<std::vector<ModuleInfo>*>(context);
            const std::string path = FromUtf8(info->dlpi_name);
            if (modules.empty()) // the program itself comes first and without a name
                modules.push_back({OldProgramName(ProgramPath()), ProgramPath(), info->dlpi_addr});
            else if (path.find('/') != std::string::npos && modules.size() < kMaxModules)
                modules.push_back({OldModuleName(path), path, info->dlpi_addr});
            return 0;
        },
        &list);
    return list;
}

void* LoadModule(const std::string& name) {
    const std::string path = ModuleFile(name);
    return path.empty() ? nullptr : dlopen(NativePath(path).c_str(), RTLD_LAZY | RTLD_LOCAL);
}

void* FindSymbol(void* module, const std::string& name) { return module ? dlsym(module, name.c_str()) : nullptr; }

void FreeModule(void* module) {
    if (module) dlclose(module);
}

std::string VersionDetails::Text(const std::string& name) const {
    for (const auto& [key, value] : texts)
        if (CompareNoCase(key, name) == 0) return value;
    return "";
}

static void ReadVersion(const std::string& text, int (&version)[4]) {
    const std::vector<std::string> steps = Split(text, '.');
    for (size_t i = 0; i < 4; ++i) version[i] = i < steps.size() ? ParseInt(steps[i]) : 0;
}

// Reports ask for every loaded library, and looking for other spellings in the system's large folders would take a millisecond each.
static bool ReadVersionFile(const std::string& path, std::string& text) {
    const std::string native = NativePath(path);
    if (access(native.c_str(), F_OK) == 0) return ReadNative(native + ".ver", text);
    return ReadWholeFile(path + ".ver", text) || ReadWholeFile(ProgramFile(path) + ".ver", text)
           || ReadWholeFile(ModuleFile(path) + ".ver", text);
}

bool VersionInfo(const std::string& path, VersionDetails& out) {
    std::string text;
    if (!ReadVersionFile(path, text)) return false;
    out = {};
    for (const std::string& line : Split(text, '\n')) {
        const size_t equals = line.find('=');
        if (equals != std::string::npos) out.texts.emplace_back(Trim(line.substr(0, equals)), Trim(line.substr(equals + 1)));
    }
    ReadVersion(out.Text("FileVersion"), out.file);
    ReadVersion(out.Text("ProductVersion"), out.product);
    return true;
}
