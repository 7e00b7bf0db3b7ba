// The folder that holds everything one user's suite keeps: registry, ini files, locks, sockets. RAVOLT_HOME moves it.
#pragma once
#include <string>

enum class AppData { Local, Roaming, Common };

std::string SuiteFolder();   // all folders end in "/"
std::string ProgramFolder(); // the user's workspaces and tables; a name that it lacks is looked for in the install folder
std::string ProgramPath();   // the running program, as found through the program folder
std::string InstallFolder(); // where the running program really lies, for paths that leave the suite; may be read-only
std::string WindowsFolder(); // where ini files are found by their bare name
std::string DesktopFolder();
std::string AppDataFolder(AppData kind);
std::string TempFolder();
std::string RunFolder(); // locks, sockets, shared memory, one entry a process
std::string UserName();
std::string ComputerName();
bool HasDisplay();                                // without one nobody sees a message
std::string Environment(const std::string& name); // "" when unset; "AppData" in any case answers the roaming folder
