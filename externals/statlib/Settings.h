// Reading settings: one section of an ini file with one spelling for all, and registry keys that are named with their root.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace statlib {

// The flags of TransformText apply to the section's name, to keys and to values alike.
struct IniFileSection {
    uint32_t flags = 0;
    std::string iniFile, section;

    std::string Read(std::string_view key) const; // "" when it is missing; cut to 255 characters
    [[nodiscard]] bool Write(std::string_view key, std::string_view value) const;
    [[nodiscard]] bool WriteAll(const std::vector<std::pair<std::string, std::string>>& entries) const; // up to the first failure
};

struct RegistryRoot {
    const char* abbreviation;
    const char* name;
    std::optional<int> root; // for CRegKey; only two of the five exist here
};
const RegistryRoot* RegistryRootOf(std::string_view keyPath); // "hkcu\Software"; null without a known abbreviation and a backslash

} // namespace statlib
