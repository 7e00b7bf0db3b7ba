// The command line of the dump helper, for the crash monitor and the helper itself. Numbers are hexadecimal after "0x".
#pragma once
#include <cstdint>

namespace trandle {

enum Argument {
    kProcess,
    kThread,     // the failing one
    kSignalInfo, // its address in that process, or 0
    kContext,    // the address of the thread's registers at the failure
    kReserved,
    kUser,
    kProduct,
    kVersion,
    kDumpType,
    kDumpFile,
    kSystemInfoFile,
    kSession,
    kArgumentCount
};

constexpr uint32_t kOrdinaryDump = 0x1040, kFullDump = 0x1307;
constexpr uint32_t kWithAllMemory = 2; // the bit of a type that makes the difference

} // namespace trandle
