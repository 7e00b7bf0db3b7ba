// The running program and the modules that it has loaded.
#pragma once
#include <cstdint>
#include <string>

namespace statlib {

std::string ProgramProductName(); // both "unknown" for a program without version information
std::string ProgramProductVersion();
std::string KnownUserName(); // both "unknown" when the system doesn't tell
std::string KnownComputerName();

// The module that begins last at or below the address; the program itself when all lie above.
std::string ModuleNameAt(uintptr_t address);

} // namespace statlib
