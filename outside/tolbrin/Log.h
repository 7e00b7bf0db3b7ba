// The library's own log, kept where its user asked for it.
#pragma once
#include <string>

namespace tolbrin {

void SetLogFile(int level, const std::string& path);
void Log(int level, const std::string& text); // 0 errors, 1 warnings, 2 states, 3 every request; never a password

} // namespace tolbrin
