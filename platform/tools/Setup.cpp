// What the suite needs for a first start on the sample market: tables, settings and an account. May be run again at any time; what the
// user has changed meanwhile (tables, account, workspace to open) stays.
#include "platform/tools/Command.h"

#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/tools/SetupFiles.h"
#include "platform/tools/SetupReports.h"

namespace {

constexpr char kDaskelIni[] = "daskel.ini", kMarketIni[] = "market.ini";
constexpr char kEarlierDataServer[] = "127.0.0.1:2290";       // its port is not certain, and nobody would start it
constexpr char kUser[] = "WKFHJKL", kPassword[] = "TRUMVEXA"; // the account of a new installation
constexpr char kNewUser[] = "NEWUSER";                        // what the logon dialog proposes to somebody without an account
constexpr char kProfile[] = "Software\\Zentrik\\Ravolt_6_2_1";

// Writes a value that the user may change later, so only when there is none.
bool Propose(const char* section, const char* key, const std::string& value, const char* file) {
    if (!GetPrivateProfileString(section, key, "", 0, file).empty()) return true;
    return WritePrivateProfileString(section, key, value, file);
}

// Takes back what an earlier set-up has written, and nothing that the user has.
bool Withdraw(const char* key, const char* value) {
    return GetPrivateProfileString("DASKEL", key, "", 0, kDaskelIni) != value || DeletePrivateProfileKey("DASKEL", key, kDaskelIni);
}

bool WriteIniFiles(const std::string& folder) {
    // Readers append names to these as they stand, with a backslash.
    std::string path = folder;
    while (path.ends_with('/') || path.ends_with('\\')) path.pop_back();
    path += '\\';
    const auto write = [](const char* key, const std::string& value) {
        return WritePrivateProfileString("DASKEL", key, value, kDaskelIni);
    };
    bool done = write("startpath", path) && write("FilePath", path) && Propose("DASKEL", "InternetConnection", "1", kDaskelIni)
                && Withdraw("InternetServer", kEarlierDataServer) && Propose("DASKEL", "InternetServer", kDataServerPattern, kDaskelIni);

    // Without the data-manager program, quotes come from the data server itself.
    done &= FileExists(InstallFolder() + "daskel") ? Withdraw("QuoteServer", kDataServerPattern)
                                                   : Propose("DASKEL", "QuoteServer", kDataServerPattern, kDaskelIni);

    if (PrivateProfileKeys("users", kMarketIni).empty()) done &= WritePrivateProfileString("users", kUser, kPassword, kMarketIni);
    // A name without a password is an account whose password shall not be saved.
    if (GetPrivateProfileString("DASKEL", "InternetUserName", "", 0, kDaskelIni).empty())
        done &= write("InternetUserName", kUser) && WritePrivateProfileSecret("DASKEL", "InternetPassword", kPassword, kDaskelIni);
    return done && WritePrivateProfileString("Data", "Path", path, "morlith.ini");
}

bool WriteRegistry() {
    CRegKey machine, user;
    if (!machine.Create(kRegMachine, "Software\\Kvr") || !user.Create(kRegUser, kProfile)) return false;
    DWORD number;
    bool done = machine.GetDword("UseProxy", number) || machine.SetDword("UseProxy", 0) == kRegOk;
    std::string text;
    done &= machine.GetText("DefaultUserName", text) || machine.SetText("DefaultUserName", kUser) == kRegOk;
    done &= machine.GetText("NewUserName", text) || machine.SetText("NewUserName", kNewUser) == kRegOk;
    done &= machine.GetText("DefaultPassword", text) || machine.SetText("DefaultPassword", kPassword) == kRegOk;
    done &= user.SetDword("CancelRavolt", 0) == kRegOk; // else the charting program takes the logon for cancelled

    // A blank workspace was asked for in the logon dialog, which a start with a stored password doesn't show again.
    constexpr DWORD kLastWorkspace = 0, kBlankWorkspace = 2;
    const bool isAsked = GetPrivateProfileSecret("DASKEL", "InternetPassword", "", kDaskelIni).empty();
    const bool isChosen = user.GetDword("OpenType", number) && (isAsked || number != kBlankWorkspace);
    return done && (isChosen || user.SetDword("OpenType", kLastWorkspace) == kRegOk);
}

// The news program's Online Support leads to the sample market.
bool ProposeSupportPage() {
    CProfile news("Zentrik", "Hollet");
    return !news.GetString("Ambient", "Support Page").empty()
           || news.WriteString("Ambient", "Support Page", Format("http://%s/service", kDataServerPattern));
}

int SetUp(const Arguments& args) {
    std::string folder = args.empty() ? ProgramFolder() : NativePath(args[0]);
    if (!folder.starts_with('/')) folder = PathJoin(CurrentFolder(), folder);
    if (args.empty() && !TakeOverEarlierFolder(GetPrivateProfileString("DASKEL", "startpath", "", 0, kDaskelIni))) return 1;
    if (!DeliverTables(folder)) return 1;
    return WriteIniFiles(folder) && WriteRegistry() && ProposeSupportPage() && SetUpReports(folder)
               ? 0
               : Fail("cannot write the settings in " + SuiteFolder());
}

const Command kRows[] = {{"setup", "[program folder]", "puts the sample market's tables there and writes what a first start needs", SetUp}};
const CommandRows s_rows(kRows);

} // namespace
