#include "ravolt/frame/GlobalsHelper.h"

#include "client/include/ArkwellClient.h"
#include "client/include/HostSettings.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/Playback.h"
#include "quillmod/include/Quillmod.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SnapshotFieldFilter.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/StatusListener.h"

#include <cstdio>
#include <unistd.h>

static constexpr char kDaskelIni[] = "daskel.ini", kDaskelSection[] = "DASKEL";
static constexpr char kUserKey[] = "InternetUserName", kPasswordKey[] = "InternetPassword";
static constexpr char kSilentLogon[] = "/silent-logon";

static CGlobals& Block() { return *pGlobals; }

// Named in the report, so that support finds the account; never with its password.
static const char16_t* WriteCrashReportAccountFile() {
    static std::u16string path;
    const std::string file = PathJoin(TempFolder(), kDaskelIni);
    const std::string user = GetPrivateProfileString(kDaskelSection, kUserKey, "", 259, kDaskelIni);
    path = WriteWholeFile(file, "InternetUserName=" + user) ? To16(file) : u""; // the report does without it
    return path.c_str();
}

// Byte by byte, so that whatever follows the first line stays for others. False without a first character.
static bool ReadPasswordLine(std::string& password) {
    if (StdInKind() != StdIn::Stream) return false;
    char c;
    bool any = false;
    while (read(STDIN_FILENO, &c, 1) == 1) {
        any = true;
        if (c == '\n') break;
        password += c;
    }
    if (password.ends_with('\r')) password.pop_back();
    password.resize(std::min<size_t>(password.size(), 1023));
    return any;
}

bool CGlobalsHelper::IsSilentLogon() {
    static const bool silent = [] {
        const std::vector<std::string> arguments = CommandArgs();
        for (size_t i = 0; i + 1 < arguments.size(); ++i) {
            if (CompareNoCase(arguments[i], kSilentLogon) != 0) continue;
            std::string password;
            if (!ReadPasswordLine(password)) return false;
            Block().m_szUserName = arguments[i + 1].substr(0, 1023);
            Block().m_szPassword = password;
            return true;
        }
        return false;
    }();
    return silent;
}

HWND CGlobalsHelper::FindInstanceInFolder() {
    for (const HWND window : EnumWindows("RavoltMain")) {
        if (GetWindowText(window).empty()) continue; // it hangs, and would never answer the next message
        const WORD atom = LOWORD(uintptr_t(SendMessage(window, WM_QUERY_PROGRAM_FOLDER)));
        if (!atom) continue;
        const std::string folder = GlobalGetAtomName(atom);
        GlobalDeleteAtom(atom);
        if (SamePath(folder, ProgramFolder())) return window;
    }
    return 0;
}

// The pre-logon program asks for the account and writes the user's choices, unless they came with the command line.
static void RunPreLogonProgram() {
    const std::string path = PathJoin(ProgramFolder(), "gatrel");
    CProcess gatrel;
    if (FileExists(path) && gatrel.Start({path, "", ProgramFolder()})) gatrel.Wait(INFINITE);
}

// The pre-logon program hands the password over on the disk. It stays there only when the user wants it saved.
void CGlobalsHelper::StoreAccount(const std::string& user, const std::string& password) {
    LogonSettings choice;
    choice.ReadFromProfile();
    const bool stored =
        WritePrivateProfileString(kDaskelSection, kUserKey, user, kDaskelIni)
        && (choice.Enable_SaveRestorePassword ? WritePrivateProfileSecret(kDaskelSection, kPasswordKey, password, kDaskelIni)
                                              : DeletePrivateProfileKey(kDaskelSection, kPasswordKey, kDaskelIni));
    if (!stored) AfxMessageBox("Your logon cannot be saved. Is the disk full?", MB_ICONEXCLAMATION);
}

bool CGlobalsHelper::InitGlobals(CGlobals& globals) {
    const FrostelClient& monitor = FrostelClient::Instance();
    monitor.InstallCheckHook();
    monitor.CleanupOutdatedReports();
    monitor.AddCustomFileCallback(WriteCrashReportAccountFile);

    globals.m_pSnapshotFieldFilter = std::make_shared<MySnapshotFieldFilter>();
    globals.m_pOptionExpiration = std::make_shared<COptionExpirationData>();
    globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
    globals.m_szModulePath = ProgramPath();
    globals.m_szProgramFolder = ProgramFolder();

    if (!FindInstanceInFolder()) {
        if (!IsSilentLogon()) RunPreLogonProgram();
        LogonSettings& choice = globals.m_LogonSettings;
        choice.ReadFromProfile();
        if (choice.CancelRavolt) return false;
        globals.m_bLogonChoiceRead = 1;
        globals.m_bMaintainZentrikConnection = choice.UseZentrik ? 1 : choice.EnableBothFeedsInSingleSession;
        globals.m_bMaintainArkwellConnection = choice.UseZentrik ? choice.EnableBothFeedsInSingleSession : 1;
    }
    if (!IsSilentLogon()) {
        globals.m_szUserName = GetPrivateProfileString(kDaskelSection, kUserKey, InstalledAccount("DefaultUserName"), 1023, kDaskelIni);
        globals.m_szPassword = GetPrivateProfileSecret(kDaskelSection, kPasswordKey, InstalledAccount("DefaultPassword"), kDaskelIni);
    }
    StoreAccount(globals.m_szUserName, globals.m_szPassword);
    if (!globals.m_bMaintainZentrikConnection && !globals.m_bMaintainArkwellConnection) globals.m_bMaintainZentrikConnection = 1;
    globals.m_byFeedMask = uint8_t((globals.m_bMaintainArkwellConnection ? 1 : 0) | (globals.m_bMaintainZentrikConnection ? 2 : 0));
    globals.m_bStartUpConnectionModeDetermined = 1;
    return true;
}

std::string CGlobalsHelper::GetDataManagerStartPath() {
    static const std::string path = [] {
        std::string found;
        if (!Block().m_bAppRootFromExePath) found = GetPrivateProfileString(kDaskelSection, "StartPath", "", 259, kDaskelIni);
        if (found.empty()) found = ProgramFolder();
        return found.ends_with('\\') || found.ends_with('/') ? found : found + '/';
    }();
    return path;
}

// What helps a developer must not reach users.
static void CheckRelease(const CGlobals& globals) {
    if (!globals.m_bIsShippable && !globals.m_bReleasableToInternalTesters) return;
    E_ASSERT(globals.m_bUseA2ZSymbolMapper);
    E_ASSERT(!globals.m_bEnableOrvaneCyclesStudy && !globals.m_bEnableWipStudies);
    E_ASSERT(!globals.m_bDebugTestHScalePane && !globals.m_bImmediatelyUnsubscribeSnapshot);
    if (globals.m_bIsShippable)
        E_ASSERT(globals.m_bReleasableToInternalTesters && globals.m_nZentrikHotlistRefreshInterval == 30);
    else
        E_ASSERT(!globals.m_bDoNotKillModelessMessageBox);
}

void CGlobalsHelper::Init() {
    CGlobals& globals = Block();
    globals.SetRecordSetCreationFlag(false);
    globals.m_sRuntimeRoot = GetDataManagerStartPath();
    globals.m_sPelTextFolder = globals.m_sRuntimeRoot + "PelText/";
    const auto table = [&](const char* name, const char* info) {
        return TableFile{globals.m_sPelTextFolder + name, *info ? globals.m_szProgramFolder + info : ""};
    };
    globals.m_TableFiles = {table("MktHoursZentrik.tab", "MktHoursZentrik.inf"), table("MktHours.tab", "MktHours.inf"),
                            table("CorpActs.tab", "CorpActs.inf"), table("misc.tab", "")};
    globals.m_sIndustryGroupsPath = GetIndustryGroupsFolder();
    globals.m_sAppPath = globals.m_szModulePath;
    globals.m_sProgramFileName = PathTail(globals.m_szModulePath);
    globals.m_sProgramPathNoFileName = globals.m_szProgramFolder;
    pArkwellClient->SetParam(Param::Globals, &globals);
    CheckRelease(globals);
}

// Whoever takes quotes straight from a data server needs no data-manager program.
static constexpr char kOwnDataManager[] = "127.0.0.1";
static std::string QuoteServer() {
    const std::string server = GetPrivateProfileString(kDaskelSection, "QuoteServer", "", 259, kDaskelIni);
    return server.empty() ? kOwnDataManager : server;
}

bool CGlobalsHelper::NeedsDataManagerProgram() { return QuoteServer() == kOwnDataManager; }

void CGlobalsHelper::StartDataManager(const std::string& user, const std::string& password) {
    CGlobals& globals = Block();
    if (!globals.m_bMaintainZentrikConnection || globals.m_pQuillmod) return;
    globals.m_pStatusListener = std::make_shared<CMyStatusListener>();
    const std::string quoteServer = QuoteServer();
    Quillmod::Init(kHostName, 666, "", 20050315,
                   quoteServer == kOwnDataManager ? kStartNoSessions : kStartNoSessions | kStartNoDataManager);
    Quillmod* manager = globals.m_pQuillmod = Quillmod::CreateInstance("");
    if (!manager) {
        if (!globals.m_hMainWnd) return;
        AfxMessageBox("Ravolt failed to initialize, please reinstall. Application will be closed now.", MB_ICONEXCLAMATION);
        PostMessage(globals.m_hMainWnd, WM_CLOSE);
        return;
    }
    manager->AddStatusListener(globals.m_pStatusListener.get(), false);

    ConfigureDataManager(*manager, globals);
    manager->SetStringSetting(kTextQuoteServer, quoteServer.c_str());
    manager->SetStringSetting(kTextLogonExtra1, kDataServerPattern);
    manager->SetStringSetting(kTextQuoteServer + 1, user.c_str());
    manager->SetStringSetting(kTextQuoteServer + 2, password.c_str());
    manager->SetStringSetting(kTextRollPreferences, GetDataManagerStartPath().c_str());

    const LogonSettings& choice = globals.m_LogonSettings;
    const struct {
        int32_t chosen, setting;
        const std::string& server;
    } servers[] = {{choice.UserSupplied_TicSrv, kTextTickServer, choice.TicSrv},
                   {choice.UserSupplied_HistSrv, kTextHistoryServer, choice.HistSrv},
                   {choice.UserSupplied_DediRor, kTextNewsServer, choice.DediRor},
                   {choice.UserSupplied_IntlTicSrv, kTextSecondTickServer, choice.IntlTicSrv},
                   {choice.UserSupplied_NL2Srv, kTextDepthServer, choice.NL2Srv}};
    for (const auto& row : servers)
        if (row.chosen) manager->SetStringSetting(row.setting, row.server.c_str());

    manager->Start(user.c_str(), password.c_str(), 1, 0);
    CreatePlaybackPlugins();
}

void CGlobalsHelper::ChangeAccount(const std::string& user, const std::string& password) {
    CGlobals& globals = Block();
    Quillmod* manager = globals.m_pQuillmod;
    if (!manager) return;
    globals.m_szUserName = user;
    globals.m_szPassword = password;
    manager->SetStringSetting(kTextQuoteServer + 1, user.c_str());
    manager->SetStringSetting(kTextQuoteServer + 2, password.c_str());
    manager->Start(user.c_str(), password.c_str(), 1, 0);
}

static bool s_hasUntoldPrices = false;
bool CGlobalsHelper::HasUntoldPrices() { return s_hasUntoldPrices; }

static void TellUnreadPrices(const std::vector<std::string>& faults) {
    constexpr size_t kMostShown = 10;
    if (faults.empty()) return;
    DataTestRun* const run = DataTestRun::Current();
    std::string text = "Some of your price files were not taken. ", all;
    text += run ? "No bars of their symbols are written.\n" : "Their symbols have the data service's prices instead.\n";
    for (size_t i = 0; i < std::min(faults.size(), kMostShown); ++i) text += "\n" + faults[i];
    if (faults.size() > kMostShown) {
        for (const std::string& fault : faults) all += fault + "\n";
        const std::string list = PathJoin(ProgramFolder(), "UnreadPrices.txt");
        text += Format("\n... and %d more.", faults.size() - kMostShown);
        if (WriteWholeFile(list, all)) text += " All are listed in " + list;
    }
    if (run) return run->Fail(text);
    s_hasUntoldPrices = !HasDisplay();
    if (s_hasUntoldPrices)
        std::fputs((text + "\n").c_str(), stderr);
    else
        PostFunction([text] { AfxMessageBox(text); }); // not inside the logon
}

// Options of the command line that take a file; whoever writes another plug-in adds its row. One without a maker is passed over with its
// file.
static const struct {
    const char* option;
    void (*make)(CGlobals& globals, const char* file);
} kPlaybackOptions[] = {
    {"/history",
     [](CGlobals& globals, const char* file) {
         if (globals.m_pBarHistoryPlayback) return; // the manager still has the first one
         globals.m_pBarHistoryPlayback = std::make_shared<BarHistoryPlaybackPlugin>(
             globals.m_pQuillmod, [](const std::string& symbol) { return pArkwellClient->GetZentrikSymbol(symbol); });
         globals.m_pQuillmod->AddBarSetPlugin(globals.m_pBarHistoryPlayback.get());
         if (DataTestRun::Current()) globals.m_pBarHistoryPlayback->WithholdRefused();
         TellUnreadPrices(globals.m_pBarHistoryPlayback->loadConfigurationFile(file));
     }},
    {"/symbol",
     [](CGlobals& globals, const char* file) {
         if (globals.m_pQuotePlayback) return;
         globals.m_pQuotePlayback = std::make_shared<QuotePlaybackPlugin>(globals.m_pQuillmod, file);
         globals.m_pQuillmod->AddQuotePlugin(globals.m_pQuotePlayback.get());
     }},
    {"/out", nullptr}, // the application reads it
};

void CGlobalsHelper::CreatePlaybackPlugins() {
    const std::vector<std::string> arguments = CommandArgs();
    for (size_t i = 0; i + 1 < arguments.size(); ++i)
        for (const auto& row : kPlaybackOptions) {
            if (CompareNoCase(arguments[i], row.option) != 0) continue;
            ++i;
            if (row.make) row.make(Block(), FindOptionFile(arguments[i]).c_str());
            break;
        }
}

std::string FindOptionFile(const std::string& name) {
    const std::string here = AbsolutePath(name), delivered = PathJoin(ProgramFolder(), name);
    return !FileExists(here) && FileExists(delivered) ? delivered : here;
}

std::vector<std::string> WithoutOptions(const std::vector<std::string>& arguments) {
    std::vector<std::string> rest;
    for (size_t i = 0; i < arguments.size(); ++i) {
        bool option = CompareNoCase(arguments[i], kSilentLogon) == 0;
        for (const auto& row : kPlaybackOptions) option |= CompareNoCase(arguments[i], row.option) == 0;
        if (option)
            ++i;
        else
            rest.push_back(arguments[i]);
    }
    return rest;
}

static bool IsWorkspaceFile(const std::string& path) { return CompareNoCase(PathExt(path), ".rvw") == 0; }

std::string MistypedOption(const std::vector<std::string>& arguments) {
    const bool exports = std::ranges::any_of(arguments, [](const std::string& argument) { return CompareNoCase(argument, "/out") == 0; });
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        if (WithoutOptions({argument}).empty()) {
            const auto isSame = [&](const std::string& earlier) { return CompareNoCase(earlier, argument) == 0; };
            if (std::any_of(arguments.begin(), arguments.begin() + ptrdiff_t(i), isSame)) return argument + " is there twice";
            if (++i == arguments.size() || arguments[i].empty()) return argument + " names no file";
        } else if (!IsWorkspaceFile(argument)) {
            if (FileExists(AbsolutePath(argument)))
                return argument + " is one file too many: each option takes one"; // as of a shell's pattern
            if (argument.size() > 1 && (argument[0] == '/' || argument[0] == '-')) return argument + " is no option";
            if (exports) return argument + " stands behind no option"; // no window shows it
            if (!argument.empty() && argument != "-" && argument == WithoutOptions(arguments)[0]) return argument + " is no workspace";
        }
    }
    return "";
}

// No setting is kept there any more; what an earlier version has left must not stay in force.
void CGlobalsHelper::SaveEditableSettings() {
    if (!WriteWholeFile(PathJoin(ProgramFolder(), "Ravolt.ini"), "")) AfxMessageBox("Unable to save editable application settings");
}

void CGlobalsHelper::StopDataManager() {
    if (!pGlobals || !pGlobals->m_bMaintainZentrikConnection || !pGlobals->m_pQuillmod) return;
    CGlobals& globals = Block();
    Quillmod* manager = globals.m_pQuillmod;
    manager->FlushBarSetCache();
    if (globals.m_pStatusListener) manager->RemoveStatusListener(globals.m_pStatusListener.get());
    globals.m_pStatusListener.reset();
    if (globals.m_pBarHistoryPlayback) manager->RemoveBarSetPlugin(globals.m_pBarHistoryPlayback.get());
    globals.m_pBarHistoryPlayback.reset();
    if (globals.m_pQuotePlayback) manager->RemoveQuotePlugin(globals.m_pQuotePlayback.get());
    globals.m_pQuotePlayback.reset();
    manager->StopConnectionProvider();
    manager->Stop();
    Quillmod::DestroyInstance(manager);
    globals.m_pQuillmod = nullptr;
    Quillmod::Shutdown();
}

void CGlobalsHelper::SetQuillmodCacheSettings(int seconds, int megabytes) {
    Quillmod* manager = Globals().m_pQuillmod;
    if (!manager || Globals().m_bClientClosing) return;
    manager->SetIntSetting(kSettingBarSetSeconds, std::max(seconds, 10));
    manager->SetIntSetting(kSettingBarSetCache, megabytes ? std::max(megabytes, 20) : 0);
}
