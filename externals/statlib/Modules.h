// The running program, its user, its threads and the modules that it has loaded.
#pragma once
#include "platform/core/include/Process.h"

#include <optional>

namespace statlib {

std::string ProgramProductName(); // both "unknown" for a program without version information
std::string ProgramProductVersion();
std::string KnownUserName(); // both "unknown" when the system doesn't tell
std::string KnownComputerName();
std::string UserProfileFolder();

// The suite's own modules go by the names that the report server knows, like "quillmod.dll"; the system's by their files.
std::string ModuleFileName(const ModuleInfo& module);
std::vector<std::string> ModuleNames(const std::vector<ModuleInfo>& modules);
std::optional<ModuleInfo> ModuleAt(uintptr_t address); // the one that begins last at or below it
std::string ModuleNameAt(uintptr_t address);           // the program's when all lie above

std::vector<uint32_t> ThreadIdsOfProcess(uint32_t except);
std::vector<uint32_t> OtherThreadIds();

} // namespace statlib
