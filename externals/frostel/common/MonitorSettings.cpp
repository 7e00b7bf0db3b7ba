#include "externals/frostel/common/MonitorSettings.h"

#include "externals/statlib/Folders.h"
#include "externals/statlib/Settings.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace frostel {
namespace {

using namespace statlib;
using Settings = MonitorSettings;

// A key that is missing or empty leaves its member at the start value, so each kind of key only says what a value does.
using Take = void (*)(Settings& settings, const std::string& value);
template <std::string Settings::*member> void Text(Settings& settings, const std::string& value) { settings.*member = value; }
template <bool Settings::*member> void IsTrue(Settings& settings, const std::string& value) { settings.*member = value == "true"; }
template <bool Settings::*member> void IsNotTrue(Settings& settings, const std::string& value) { settings.*member = value != "true"; }
template <bool Settings::*member> void IsNotFalse(Settings& settings, const std::string& value) { settings.*member = value != "false"; }

void TakeLifeTime(Settings& settings, const std::string& value) {
    if (ParseInt(value) > 0) settings.logsLifeTime = ParseInt(value);
}

void TakeServer(Settings& settings, const std::string& value) {
    settings.uploadUrl = value + (value.ends_with('/') ? "" : "/") + "2.0/upload";
}

void TakeIgnoredLogs(Settings& settings, const std::string& value) {
    for (const std::string& name : SplitText(value, ",")) settings.ignoredLogs.push_back(TrimText(name));
}

void TakeOutputFilter(Settings& settings, const std::string& value) {
    for (const std::string& raw : SplitText(value, ";")) {
        const std::string part = TransformText(kTrim | kUpper, raw);
        if (part.empty()) continue;
        if (part.size() == 1) return settings.debugOutputFilter.clear();
        const bool hasSign = part[0] == '-' || part[0] == '+';
        settings.debugOutputFilter[TrimText(part.substr(hasSign))] = part[0] == '-';
    }
}

constexpr struct {
    const char* key;
    Take take;
} kKeys[] = {
    {"silent report", IsTrue<&Settings::silentReport>},
    {"no gui", IsNotTrue<&Settings::guiAllowed>},
    {"test mode", IsTrue<&Settings::testMode>},
    {"description file", Text<&Settings::descriptionFile>},
    {"debug mode", IsTrue<&Settings::debugMode>},
    {"send last crash on startup", IsTrue<&Settings::sendLastCrashOnStartup>},
    {"logs life time", TakeLifeTime},
    {"mail address", Text<&Settings::mailAddress>},
    {"ftp server", Text<&Settings::ftpServer>},
    {"ftp login", Text<&Settings::ftpLogin>},
    {"ftp password", Text<&Settings::ftpPassword>},
    {"ftp folder", Text<&Settings::ftpFolder>},
    {"http url", Text<&Settings::uploadUrl>},
    {"crashdb server", TakeServer}, // wins over the row above
    {"attach extension", Text<&Settings::attachExtension>},
    {"make full dump", IsTrue<&Settings::makeFullDump>},
    {"ignore logs", TakeIgnoredLogs},
    {"send empty logs", IsNotFalse<&Settings::sendEmptyLogs>},
    {"mail subject", Text<&Settings::mailSubject>},
    {"report title", Text<&Settings::reportTitle>},
    {"detect hungs", IsTrue<&Settings::detectHangs>},
    {"debug output filter", TakeOutputFilter},
};

std::string IniFileOf(const std::string& program) {
    const std::string own = program.substr(0, program.size() - PathExt(program).size()) + ".frostel.ini";
    return FileExists(own) ? own : PathJoin(PathFolder(program), "frostel.ini");
}

std::string ReportRoot(const IniFileSection& ini, const std::string& program) {
    if (const std::string local = ini.Read("local folder"); !local.empty()) return PathJoin(PathFolder(program), local);
    const std::string working = ini.Read("working folder");
    return working.empty() ? "" : PathJoin(AppDataFolder(AppData::Local), working);
}

} // namespace

bool MonitorSettings::CopiesToDebugger(std::string_view module) const {
    if (!debugMode) return false;
    for (const std::string& name : {ToUpperText(module), std::string("*")})
        if (const auto entry = debugOutputFilter.find(name); entry != debugOutputFilter.end()) return !entry->second;
    return true;
}

std::optional<MonitorSettings> LoadSettings(const std::string& hostProgram, uint32_t hostProcess) {
    const IniFileSection ini = {kLower | kTrim, IniFileOf(hostProgram), "global settings"};
    MonitorSettings settings;
    settings.reportRoot = WithTrailingBackslash(ReportRoot(ini, hostProgram));
    if (settings.reportRoot.empty()) return std::nullopt;
    settings.workingFolder = Format("%s%u\\", settings.reportRoot, hostProcess);
    settings.sentFolder = settings.reportRoot + "Sent\\";
    settings.hostModuleName = ToLowerText(PathTail(hostProgram)) + ".exe"; // as the report server knows the program

    for (const auto& row : kKeys)
        if (const std::string value = ini.Read(row.key); !value.empty()) row.take(settings, value);
    CRegKey key;
    if (DWORD debugMode; key.Open(kRegUser, "Software\\Zentrik\\Frostel") && key.GetDword("DebugMode", debugMode))
        settings.debugMode = debugMode != 0;
    return settings;
}

} // namespace frostel
