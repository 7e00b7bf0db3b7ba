// Expands a table file that is stored imploded.
#pragma once
#include <string>

int ExplodeFile(const std::string& source, const std::string& target, int mode); // mode 1; 1 done, -2 no source, -3 no target, -4 damaged
