// What a failed check names as the time at which its source was last changed.
#pragma once
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/SuiteFolder.h"

inline std::string BuildTime() {
    static const int64_t written = [] {
        FileStatusInfo status;
        return FileStatus(ProgramPath(), status) ? status.write : -1;
    }();
    std::tm fields{};
    return LocalTime(written, fields) ? FormatTime("%a %b %d %H:%M:%S %Y", fields) : "";
}
