#include "platform/tools/SetupReports.h"

#include "externals/frostel/crypt/CryptedReport.h"
#include "externals/statlib/HttpReportUploader.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <filesystem>

namespace {

const std::string kSampleMarket = std::string("http://") + kDataServerPattern;

bool IsBuiltIn(const std::string& server) { return CompareNoCase(server, statlib::kBuiltInReportServer) == 0; }

// By real paths: the layer takes a name that the program folder lacks for the delivered file, and that one must stay as it is.
bool SetUpMonitor(const FoundFile& delivered, const std::string& programFolder) {
    constexpr char kSection[] = "global settings", kServer[] = "crashdb server";
    namespace fs = std::filesystem;
    const fs::path own = fs::path(NativePath(programFolder)) / ToUtf8(delivered.name);
    std::error_code error;
    if (fs::copy_file(ToUtf8(delivered.path), own, fs::copy_options::skip_existing, error))
        fs::permissions(own, fs::perms::owner_read | fs::perms::owner_write, error); // it may come to hold an FTP password
    if (error) return false;
    const std::string file = FromUtf8(own.string());
    return !IsBuiltIn(GetPrivateProfileString(kSection, kServer, "", 0, file))
           || WritePrivateProfileString(kSection, kServer, kSampleMarket, file);
}

bool SetUpStatistics() {
    constexpr char kFile[] = "ravolt.ini", kSection[] = "statlib", kServer[] = "hostname";
    const std::string server = GetPrivateProfileString(kSection, kServer, statlib::kBuiltInReportServer, 0, kFile);
    const bool emptiedByUser = server.empty();
    return emptiedByUser || !IsBuiltIn(server) || WritePrivateProfileString(kSection, kServer, kSampleMarket, kFile);
}

// The public half comes last, so that no report is ever encrypted for a key that is lost.
bool SetUpKeys() {
    const std::string publicFile = WindowsFolder() + frostel::kPublicKeyFile, privateFile = SuiteFolder() + frostel::kPrivateKeyFile;
    if (FileExists(publicFile)) return true;
    std::string privateKey;
    if (FileExists(privateFile) && !ReadWholeFile(privateFile, privateKey)) return false; // it opens the reports received so far
    const frostel::ReportKeys keys = frostel::MakeReportKeys(privateKey);
    return WriteWholeFile(privateFile, keys.privateKey + "\n") && KeepPrivate(privateFile)
           && WriteWholeFile(publicFile, keys.publicKey + "\n");
}

} // namespace

bool SetUpReports(const std::string& programFolder) {
    bool done = SetUpStatistics() && SetUpKeys();
    for (const FoundFile& delivered : FindFiles(InstallFolder() + "*.frostel.ini")) done &= SetUpMonitor(delivered, programFolder);
    return done;
}
