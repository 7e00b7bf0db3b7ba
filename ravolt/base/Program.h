// The running program as a whole: its name, its command line and its help.
#pragma once
#include "platform/ui/include/StoredLook.h"

#include <string>
#include <vector>

inline const char* NameAndVersion() { return "Ravolt 6.2"; }
const std::string& VersionText(); // "Ravolt 6.2.1"

std::vector<std::string>& ProgramArguments(); // without the options that the start has used up

void WinHelp(DWORD context);
