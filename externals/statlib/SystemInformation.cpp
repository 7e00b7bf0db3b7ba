#include "externals/statlib/SystemInformation.h"

#include "externals/statlib/Folders.h"
#include "externals/statlib/IniStore.h"
#include "externals/statlib/Modules.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Machine.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"

namespace statlib {
namespace {

constexpr uint32_t kPlatformId = 2; // the report server's number for every system of today

#if defined(__x86_64__)
constexpr int16_t kArchitecture = 9;
constexpr char kArchitectureName[] = "AMD64";
#else
constexpr int16_t kArchitecture = -1;
constexpr char kArchitectureName[] = "unknown";
#endif

std::string CpuVendorName(const std::string& vendor) {
    static constexpr std::pair<const char*, const char*> kNames[] = {
        {"GenuineIntel", "Intel"},  {"AuthenticAMD", "AMD"},       {"CyrixInstead", "Cyrix"}, {"CentaurHauls", "Centaur"},
        {"NexGenDriven", "NexGen"}, {"GenuineTMx86", "Transmeta"}, {"RiseRiseRise", "Rise"},  {"UMC UMC UMC ", "UMC"},
        {"SiS SiS SiS ", "SiS"},    {"Geode by NSC", "NSC"}};
    for (const auto& [text, name] : kNames)
        if (CompareNoCase(vendor, text) == 0) return name;
    return vendor;
}

// Only the GUI thread knows the screens, and it may hang or have crashed. Other threads get what it told last, and ask for the next time.
std::vector<DisplayDetails> ListDisplays() {
    static auto& lock = *new std::mutex; // both outlast an abandoned thread
    static auto& known = *new std::vector<DisplayDetails>;
    const auto refresh = [] {
        std::vector<DisplayDetails> displays = Displays();
        const std::lock_guard guard(lock);
        known = std::move(displays);
    };
    if (IsGuiThread())
        refresh();
    else
        PostFunction(refresh);
    const std::lock_guard guard(lock);
    return known;
}

// Tokens and the passwords of proxies stand in the environment too, so a value is told only where it is known to be harmless.
bool IsHarmless(std::string_view variable) {
    constexpr std::string_view kNames[] = {"PATH", "LANG", "TZ", "DISPLAY", "WAYLAND_DISPLAY"};
    constexpr std::string_view kBeginnings[] = {"LC_", "LD_", "QT_", "XDG_", "RAVOLT_"};
    return std::ranges::count(kNames, variable)
           || std::ranges::any_of(kBeginnings, [variable](std::string_view beginning) { return variable.starts_with(beginning); });
}

void CollectEnvironment(SectionMap& section) {
    for (const std::string& entry : EnvironmentEntries()) {
        std::vector<std::string> tokens = SplitText(entry, "=");
        if (tokens.empty()) continue;
        const std::string name = std::exchange(tokens.front(), "");
        section[name] = IsHarmless(name) ? JoinText(tokens, "=") : "";
    }
}

void CollectModules(SectionMap& section) {
    for (const ModuleInfo& module : ListModules()) {
        const std::string name = ModuleFileName(module);
        if (section.contains(name)) continue;
        VersionDetails version;
        VersionInfo(module.path, version);
        section[name] = VersionText(version);
    }
}

void ReadMachine(SystemInformation& record, uint32_t process) {
    TimeZone zone;
    GetTimeZone(zone);
    record.gmtOffset = -zone.bias;
    std::tm now{};
    record.timeZoneName = LocalTime(Now(), now) && now.tm_zone ? now.tm_zone : "unknown timezone";
    record.machine = MachineInfo();
    record.platformId = kPlatformId;
    record.architecture = kArchitecture;
    const ProcessorIdentity processor = IdentifyProcessor();
    record.cpuId = uint64_t(processor.brand) << 32 | processor.signature;
    record.vendorId = CpuVendorName(processor.vendor);
    record.displays = ListDisplays();
    ProcessMemory memory;
    record.process = GetProcessMemory(process, memory) ? std::optional(memory) : std::nullopt;
}

SectionMap OsSection(const SystemInformation& record) {
    const SystemDetails& machine = record.machine;
    return {{"Version", Format("%d.%d", machine.versionMajor, machine.versionMinor)},
            {"Build", std::to_string(machine.build)},
            {"Additional", machine.versionText},
            {"TimeZoneGMTOffset", std::to_string(record.gmtOffset)},
            {"TimeZoneName", record.timeZoneName}};
}

SectionMap CpuSection(const SystemInformation& record) {
    return {{"Architecture", kArchitectureName},
            {"Vendor", record.vendorId},
            {"Count", std::to_string(record.machine.processors)},
            {"CpuID", HexText(uint32_t(record.cpuId))}};
}

SectionMap ScreenSection(const SystemInformation& record) {
    SectionMap section;
    for (size_t i = 0; i < record.displays.size(); ++i) {
        const DisplayDetails& display = record.displays[i];
        section[Format("Display%d Name", i)] = display.name;
        section[Format("Display%d Adapter", i)] = display.adapter;
        section[Format("Display%d Resolution", i)] = Format("%dx%dx%d", display.width, display.height, display.bitsPerPixel);
    }
    if (!section.empty()) section["NumberOfMonitors"] = std::to_string(record.displays.size());
    return section;
}

SectionMap MemorySection(const SystemInformation& record) {
    const SystemDetails& machine = record.machine;
    return {{"Total physical memory", HexAndSizeText(machine.memoryTotal)},
            {"Available physical memory", HexAndSizeText(machine.memoryFree)},
            {"Total virtual memory", HexAndSizeText(machine.virtualTotal)},
            {"Available virtual memory", HexAndSizeText(machine.virtualFree)}};
}

SectionMap ProcessMemorySection(const SystemInformation& record) {
    SectionMap section;
    if (record.process)
        for (const auto& [name, value] : ProcessMemoryCounters(*record.process)) section[name] = HexAndSizeText(value);
    return section;
}

} // namespace

std::vector<std::pair<std::string, uint64_t>> ProcessMemoryCounters(const ProcessMemory& memory) {
    constexpr uint64_t kNoPools = 0; // this system keeps no such quotas
    return {{"PageFaultCount", memory.pageFaults},    {"WorkingSetSize", memory.workingSet}, {"PeakWorkingSetSize", memory.peakWorkingSet},
            {"QuotaPagedPoolUsage", kNoPools},        {"QuotaPeakPagedPoolUsage", kNoPools}, {"QuotaNonPagedPoolUsage", kNoPools},
            {"QuotaPeakNonPagedPoolUsage", kNoPools}, {"PagefileUsage", memory.pageFile},    {"PeakPagefileUsage", memory.peakPageFile}};
}

void RememberDisplays() { ListDisplays(); }

void RefreshSystemInformation(SystemInformation& record, const std::string& productName, const std::string& productVersion) {
    record.productName = productName;
    record.productVersion = productVersion;
    record.userName = KnownUserName();
    record.computerName = KnownComputerName();
    ReadMachine(record, CurrentProcessId());
    CollectModules(record.modules);
    CollectEnvironment(record.environment);
}

bool WriteSystemInformationFile(const std::string& path, const std::optional<std::string>& sessionId) {
    SectionMap application = {{"productname", ProgramProductName()},
                              {"productversion", ProgramProductVersion()},
                              {"username", KnownUserName()},
                              {"computername", KnownComputerName()}};
    if (sessionId) application["sessionid"] = *sessionId;
    SectionMap environment, modules;
    CollectEnvironment(environment);
    CollectModules(modules);
    return WriteSystemInformationFileFor(CurrentProcessId(), path, application, environment, modules);
}

bool WriteSystemInformationFileFor(uint32_t process, const std::string& path, const SectionMap& application, const SectionMap& environment,
                                   const SectionMap& modules) {
    if (path.empty()) return false;
    SystemInformation record;
    ReadMachine(record, process);
    const std::pair<std::string, SectionMap> sections[] = {
        {"Application", application},           {"OS Info", OsSection(record)},
        {"CPU Info", CpuSection(record)},       {"Screen Info", ScreenSection(record)},
        {"Memory Info", MemorySection(record)}, {"Process Memory Info", ProcessMemorySection(record)},
        {"Environment Variables", environment}, {"Modules Info", modules}};
    IniStore store;
    for (const auto& [name, section] : sections)
        for (const auto& [key, value] : section)
            if (!store.Set(name + '\\' + key, value)) break;
    return WriteUtf8TextFile(path, store.Serialize());
}

} // namespace statlib
