// The computer, its screens and the running process: as a record for statistic packets, and as the file that goes with every report.
#pragma once
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"

#include <map>
#include <optional>

namespace statlib {

using SectionMap = std::map<std::string, std::string>;

struct SystemInformation {
    std::string productName, productVersion, userName, computerName;
    int32_t gmtOffset = 0; // minutes of standard time ahead of UTC
    std::string timeZoneName;
    SystemDetails machine;
    uint32_t platformId = 0;
    int16_t architecture = 0;
    uint64_t cpuId = 0;
    std::string vendorId;
    std::vector<DisplayDetails> displays;
    std::optional<ProcessMemory> process;
    SectionMap modules, environment; // both keep what earlier refreshes have found
};

std::vector<std::pair<std::string, uint64_t>> ProcessMemoryCounters(const ProcessMemory& memory); // by the names that reports use

// From any thread; never waits for another one. The screens are those that the GUI thread has seen last.
void RememberDisplays();
void RefreshSystemInformation(SystemInformation& record, const std::string& productName, const std::string& productVersion);

[[nodiscard]] bool WriteSystemInformationFile(const std::string& path, const std::optional<std::string>& sessionId);
[[nodiscard]] bool WriteSystemInformationFileFor(uint32_t process, const std::string& path, const SectionMap& application,
                                                 const SectionMap& environment, const SectionMap& modules);

} // namespace statlib
