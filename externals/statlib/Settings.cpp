#include "externals/statlib/Settings.h"

#include "externals/statlib/Texts.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Registry.h"

namespace statlib {

std::string IniFileSection::Read(std::string_view key) const {
    constexpr int kLongestValue = 255;
    return TransformText(flags,
                         GetPrivateProfileString(TransformText(flags, section), TransformText(flags, key), "", kLongestValue, iniFile));
}

bool IniFileSection::Write(std::string_view key, std::string_view value) const {
    return WritePrivateProfileString(TransformText(flags, section), TransformText(flags, key), TransformText(flags, value), iniFile);
}

bool IniFileSection::WriteAll(const std::vector<std::pair<std::string, std::string>>& entries) const {
    return std::ranges::all_of(entries, [this](const auto& entry) { return Write(entry.first, entry.second); });
}

const RegistryRoot* RegistryRootOf(std::string_view keyPath) {
    static constexpr RegistryRoot kRoots[] = {{"HKCR", "HKEY_CLASSES_ROOT"},
                                              {"HKCU", "HKEY_CURRENT_USER", kRegUser},
                                              {"HKLM", "HKEY_LOCAL_MACHINE", kRegMachine},
                                              {"HKU", "HKEY_USERS"},
                                              {"HKCC", "HKEY_CURRENT_CONFIG"}};
    const size_t end = keyPath.find('\\');
    if (end == keyPath.npos) return nullptr;
    const std::string abbreviation = ToUpperText(keyPath.substr(0, end));
    for (const RegistryRoot& root : kRoots)
        if (abbreviation == root.abbreviation) return &root;
    return nullptr;
}

} // namespace statlib
