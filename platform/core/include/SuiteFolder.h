// The folder that holds everything one user's suite keeps: registry, ini files, locks, sockets. RAVOLT_HOME moves it.
#pragma once
#include <string>

enum class AppData { Local, Roaming, Common };

std::string SuiteFolder(); // all folders end in "/"
std::string ProgramFolder();
std::string ProgramPath();
std::string WindowsFolder(); // where ini files are found by their bare name
std::string DesktopFolder();
std::string AppDataFolder(AppData kind);
std::string TempFolder();
std::string RunFolder(); // locks, sockets, shared memory, one entry a process
std::string UserName();
std::string ComputerName();
std::string Environment(const std::string& name); // "" when unset; "AppData" in any case answers the roaming folder
