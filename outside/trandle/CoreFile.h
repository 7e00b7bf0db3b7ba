// The ELF core file that gdb and elfutils read.
#pragma once
#include "outside/trandle/Contents.h"

namespace trandle {

// Answers 0 or the system's error number. The remark stands where a debugger shows the command line. The target is let go as soon as
// its memory has been read, which for a small dump is before anything is written.
int WriteCoreFile(int file, Target& target, const Contents& contents, const std::string& remark);

} // namespace trandle
