// The crash monitor's settings for one host, from "<program>.frostel.ini" or "frostel.ini" beside it. All values are in lower case.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace frostel {

struct MonitorSettings {
    std::string hostModuleName;
    std::string reportRoot, workingFolder, sentFolder; // each ends with a backslash

    std::string reportTitle = "Application", descriptionFile;
    std::string mailAddress, mailSubject = "Application Incorrect Termination", attachExtension = ".zip";
    std::string ftpServer, ftpLogin, ftpPassword, ftpFolder;
    std::string uploadUrl;
    int32_t logsLifeTime = 28; // days
    bool debugMode = false, testMode = false, guiAllowed = true, silentReport = true;
    bool sendLastCrashOnStartup = false, sendEmptyLogs = true, makeFullDump = false, detectHangs = false;
    std::vector<std::string> ignoredLogs;
    std::map<std::string, bool> debugOutputFilter; // is that module, in upper case, excluded? "*" stands for all others

    bool MailEnabled() const { return !mailAddress.empty() && guiAllowed; }
    bool FtpEnabled() const { return !ftpServer.empty(); }
    bool HttpEnabled() const { return !uploadUrl.empty(); }
    bool AnyChannelEnabled() const { return MailEnabled() || FtpEnabled() || HttpEnabled(); }
    bool CopiesToDebugger(std::string_view module) const;
};

// Nothing when the settings name no folder: then the monitor stays off. Makes no folder.
std::optional<MonitorSettings> LoadSettings(const std::string& hostProgram, uint32_t hostProcess);

} // namespace frostel
