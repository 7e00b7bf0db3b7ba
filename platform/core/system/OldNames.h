// Settings, command lines and comparisons name programs and libraries as they were called once: "daskel.exe", "JRS_UT.DLL".
// This is the one place that knows their files here.
#pragma once
#include <string>

// The file of a program or library; "" when there is none. Without a folder only the program folder counts.
std::string ProgramFile(const std::string& name);
std::string ModuleFile(const std::string& name);

// "/opt/suite/daskel" -> "daskel.exe", "libfrostel.so" -> "frostel.dll"
std::string OldProgramName(const std::string& path);
std::string OldModuleName(const std::string& path);
