// The running program as a whole: its name, its command line, its help, and its place on the desktop.
#pragma once
#include "platform/ui/include/WndTypes.h"

#include <string>
#include <vector>

inline const char* NameAndVersion() { return "Ravolt 6.2"; }
const std::string& VersionText(); // "Ravolt 6.2.1"

std::vector<std::string>& ProgramArguments(); // without the options that the start has used up

void WinHelp(DWORD context);

// Moves a stored place back onto the desktop, wholly or by 50 pixels.
void EnsurePlacementVisible(WINDOWPLACEMENT& placement, bool whole);
