#include "platform/core/include/Machine.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Text.h"
#include "platform/core/system/OldNames.h"

#include <dirent.h>
#include <fstream>
#include <functional>
#include <iterator>
#include <sstream>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <unistd.h>

static void ForEachProcess(const std::function<void(uint32_t id, const std::string& folder)>& call) {
    DIR* proc = opendir("/proc");
    if (!proc) return;
    while (const dirent* entry = readdir(proc))
        if (const int id = ParseInt(entry->d_name); id > 0) call(uint32_t(id), std::string("/proc/") + entry->d_name);
    closedir(proc);
}

static std::string LinkTarget(const std::string& path) {
    char target[4096];
    const ssize_t length = readlink(path.c_str(), target, sizeof target);
    return length > 0 ? std::string(target, size_t(length)) : "";
}

static uint32_t CountEntries(const std::string& folder) {
    DIR* open = opendir(folder.c_str());
    uint32_t count = 0;
    while (open && readdir(open)) ++count;
    if (open) closedir(open);
    return count < 2 ? 0 : count - 2; // "." and ".."
}

// The number behind "<name>:" in a status file of the kernel.
static uint64_t StatusNumber(const std::string& text, const std::string& name) {
    const size_t at = ("\n" + text).find("\n" + name);
    if (at == std::string::npos) return 0;
    const size_t colon = text.find(':', at);
    return colon == std::string::npos ? 0 : uint64_t(ParseInt64(Trim(text.substr(colon + 1, 40))));
}

static std::string ReadSystemFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<ProcessInfo> ListProcesses() {
    std::vector<ProcessInfo> list;
    ForEachProcess([&](uint32_t id, const std::string& folder) {
        struct stat status;
        if (stat(folder.c_str(), &status) != 0 || status.st_uid != geteuid()) return;
        std::string path = LinkTarget(folder + "/exe"); // none for programs that have ended and for the kernel's own
        if (path.empty()) return;
        constexpr std::string_view kReplaced = " (deleted)"; // a newer build lies there by now
        if (path.ends_with(kReplaced)) {
            path.resize(path.size() - kReplaced.size());
            const size_t name = path.rfind('/') + 1;
            const std::string known = Trim(ReadSystemFile(folder + "/comm"));               // at most 15 characters
            if (!path.substr(name).starts_with(known)) path = path.substr(0, name) + known; // the linker renames what it replaces
        }
        path = FromUtf8(path);
        list.push_back({id, OldProgramName(path), path});
    });
    return list;
}

uint64_t WorkingSet() {
    ProcessMemory memory;
    GetProcessMemory(CurrentProcessId(), memory);
    return memory.workingSet;
}

uint64_t ProcessorTime() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto ms = [](const timeval& time) { return uint64_t(time.tv_sec) * 1000 + uint64_t(time.tv_usec) / 1000; };
    return ms(usage.ru_utime) + ms(usage.ru_stime);
}

bool GetProcessMemory(uint32_t process, ProcessMemory& out) {
    const std::string folder = "/proc/" + std::to_string(process);
    const std::string status = ReadSystemFile(folder + "/status");
    if (StatusNumber(status, "VmRSS") == 0) return false;
    out.workingSet = StatusNumber(status, "VmRSS") * 1024;
    out.peakWorkingSet = StatusNumber(status, "VmHWM") * 1024;
    out.pageFile = (StatusNumber(status, "RssAnon") + StatusNumber(status, "VmSwap")) * 1024;
    out.peakPageFile = std::max(out.pageFile, out.peakWorkingSet);
    // The program's name in brackets may hold anything; the counts of page faults are the 8th and 10th field behind it.
    std::string counters = ReadSystemFile(folder + "/stat");
    counters.erase(0, counters.rfind(')') + 1);
    std::istringstream fields(counters);
    std::string skipped;
    uint64_t minor = 0, minorOfChildren = 0, major = 0;
    for (int i = 0; i < 7; ++i) fields >> skipped;
    fields >> minor >> minorOfChildren >> major;
    out.pageFaults = minor + major;
    return true;
}

SystemDetails MachineInfo() {
    SystemDetails details;
    utsname names{};
    if (uname(&names) == 0) details.versionText = std::string(names.sysname) + " " + names.release;
    details.processors = int(sysconf(_SC_NPROCESSORS_ONLN));

    const std::string memory = ReadSystemFile("/proc/meminfo");
    details.memoryTotal = StatusNumber(memory, "MemTotal") * 1024;
    details.memoryFree = StatusNumber(memory, "MemAvailable") * 1024;
    details.virtualTotal = uint64_t(1) << 47;
    details.virtualFree = details.virtualTotal - StatusNumber(ReadSystemFile("/proc/self/status"), "VmSize") * 1024;
    return details;
}

SystemDetails SystemInfo() {
    SystemDetails details = MachineInfo();
    const std::string processor = ReadSystemFile("/proc/cpuinfo");
    details.processorMhz = int(StatusNumber(processor, "cpu MHz"));
    details.processorLevel = int(StatusNumber(processor, "cpu family"));
    details.processorRevision = int(StatusNumber(processor, "model\t") << 8 | StatusNumber(processor, "stepping"));
    if (const size_t at = processor.find("model name"); at != std::string::npos) {
        const size_t colon = processor.find(':', at);
        details.processorName = Trim(processor.substr(colon + 1, processor.find('\n', colon) - colon - 1));
    }

    ForEachProcess([&](uint32_t, const std::string& folder) {
        ++details.processes;
        details.threads += CountEntries(folder + "/task");
        details.handles += CountEntries(folder + "/fd");
    });
    return details;
}
