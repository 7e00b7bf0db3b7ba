#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/TestHome.h"

#include <cstdlib>
#include <gtest/gtest.h>

TEST(Setup, PreparesAFirstStartAndKeepsWhatTheUserChanged) {
    const std::string folder = TestHome::Folder() + "My Programs/";
    const std::string command = "'" + InstallFolder() + "suite' setup '" + folder + "'";
    ASSERT_EQ(std::system(command.c_str()), 0);

    const std::string path = GetPrivateProfileString("DASKEL", "FilePath", "", 0, "Daskel.ini");
    EXPECT_TRUE(FileExists(path + "PelText\\Specs.tab")); // as the readers of the tables put the name together
    std::string packed, table;
    ASSERT_TRUE(ReadWholeFile(path + "PelText\\dksvcice.tab", packed));
    EXPECT_TRUE(ExplodeText(packed, table));
    EXPECT_TRUE(table.starts_with("|STRING|Title|Kvr SERVICE Table"));

    CRegKey machine, user;
    DWORD number = 1;
    ASSERT_TRUE(machine.Open(kRegMachine, "Software\\Kvr") && user.Open(kRegUser, "Software\\Zentrik\\Ravolt_6_2_1"));
    EXPECT_TRUE(machine.GetDword("UseProxy", number) && number == 0);

    EXPECT_EQ(user.SetDword("OpenType", 2), kRegOk); // a blank one, as chosen in the logon dialog for that start
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_TRUE(user.GetDword("OpenType", number) && number == 0);

    EXPECT_EQ(user.SetDword("OpenType", 1), kRegOk);
    EXPECT_EQ(user.SetDword("CancelRavolt", 1), kRegOk);
    EXPECT_TRUE(WritePrivateProfileString("DASKEL", "InternetUserName", "trader", "daskel.ini"));
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_TRUE(user.GetDword("OpenType", number) && number == 1);
    EXPECT_TRUE(user.GetDword("CancelRavolt", number) && number == 0);
    EXPECT_EQ(GetPrivateProfileString("DASKEL", "InternetUserName", "", 0, "daskel.ini"), "trader");

    const std::pair<const char*, const char*> servers[] = {{"127.0.0.1:2290", "*.localhost"}, {"feed.example", "feed.example"}};
    for (const auto& [before, after] : servers) {
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", "InternetServer", before, "daskel.ini"));
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", "QuoteServer", before, "daskel.ini"));
        ASSERT_EQ(std::system(command.c_str()), 0);
        EXPECT_EQ(GetPrivateProfileString("DASKEL", "InternetServer", "", 0, "daskel.ini"), after);
        EXPECT_EQ(GetPrivateProfileString("DASKEL", "QuoteServer", "", 0, "daskel.ini"), before);
    }
}

namespace {

int RunSetup() { return std::system(("'" + InstallFolder() + "suite' setup").c_str()); }

std::string Content(const std::string& path) {
    std::string text;
    return ReadWholeFile(path, text) ? text : "missing";
}

} // namespace

TEST(Setup, RenewsOnlyTablesThatAreMissingOrAsItWroteThem) {
    ASSERT_EQ(RunSetup(), 0);
    const std::string edited = ProgramFolder() + "PelText/Specs.tab", deleted = ProgramFolder() + "PelText/misc.tab";
    const std::string older = ProgramFolder() + "corpacts.tab";
    const std::string delivered = Content(older);
    ASSERT_TRUE(WriteWholeFile(edited, "mine"));
    ASSERT_EQ(DeleteFile(deleted), kFileOk);
    ASSERT_TRUE(WriteWholeFile(older, "123456789")); // as an earlier version's set-up would have left it
    ASSERT_TRUE(WritePrivateProfileString("Checksums", "corpacts.tab", "cbf43926", ProgramFolder() + "Delivered.ini"));

    ASSERT_EQ(RunSetup(), 0);
    EXPECT_EQ(Content(edited), "mine");
    EXPECT_TRUE(FileExists(deleted));
    EXPECT_EQ(Content(older), delivered);
}

TEST(Setup, TakesOverTheFilesOfAnEarlierProgramFolder) {
    const std::string earlier = TestHome::Folder() + "earlier/";
    for (const char* name :
         {"Workspaces/Day.rvw", "Workspaces/Both.rvw", "sample/PelText/indices.tab", "PelText/indices.tab", "ravolt.ver"}) {
        ASSERT_TRUE(CreateFolders(PathFolder(earlier + name)));
        ASSERT_TRUE(WriteWholeFile(earlier + name, "earlier"));
    }
    ASSERT_TRUE(CreateFolders(ProgramFolder() + "Workspaces"));
    ASSERT_TRUE(WriteWholeFile(ProgramFolder() + "Workspaces/Both.rvw", "newer"));
    ASSERT_TRUE(WritePrivateProfileString("DASKEL", "startpath", TestHome::Folder() + "earlier\\", "daskel.ini"));
    CProfile profile("Zentrik", "Ravolt_6_2_1");
    ASSERT_TRUE(profile.WriteString("Settings", "Last", earlier + "Workspaces/Day.rvw"));

    ASSERT_EQ(RunSetup(), 0);
    EXPECT_EQ(profile.GetString("Settings", "Last"), ProgramFolder() + "Workspaces/Day.rvw");
    EXPECT_EQ(Content(ProgramFolder() + "Workspaces/Day.rvw"), "earlier");
    EXPECT_EQ(Content(earlier + "Workspaces/Day.rvw"), "missing");
    EXPECT_EQ(Content(ProgramFolder() + "Workspaces/Both.rvw"), "newer");
    EXPECT_EQ(Content(earlier + "Workspaces/Both.rvw"), "earlier");
    EXPECT_NE(Content(ProgramFolder() + "PelText/indices.tab"), "earlier");
    EXPECT_EQ(Content(earlier + "ravolt.ver"), "earlier");
}

TEST(Setup, LeavesAPasswordAwayThatTheUserDoesNotWantSaved) {
    ASSERT_TRUE(WritePrivateProfileString("DASKEL", "InternetUserName", "trader", "daskel.ini"));
    ASSERT_TRUE(DeletePrivateProfileKey("DASKEL", "InternetPassword", "daskel.ini"));
    ASSERT_EQ(RunSetup(), 0);
    EXPECT_EQ(GetPrivateProfileString("DASKEL", "InternetPassword", "none", 0, "daskel.ini"), "none");
}

TEST(Setup, SendsReportsToTheSampleMarketUnlessTheUserChoseOtherwise) {
    const auto server = [](const std::string& file) { return GetPrivateProfileString("global settings", "crashdb server", "", 0, file); };
    ASSERT_EQ(RunSetup(), 0);
    EXPECT_EQ(server(ProgramFolder() + "ravolt.frostel.ini"), "http://*.localhost");
    EXPECT_EQ(server(InstallFolder() + "ravolt.frostel.ini"), "http://reports.zentrik.example");
    EXPECT_EQ(GetPrivateProfileString("statlib", "hostname", "", 0, "ravolt.ini"), "http://*.localhost");
    const std::string publicKey = Content(WindowsFolder() + "frostel.pub");
    EXPECT_EQ(publicKey.size(), 321u);
    EXPECT_EQ(std::system(("test $(stat -c %a '" + SuiteFolder() + "frostel.key') = 600").c_str()), 0);

    ASSERT_TRUE(WritePrivateProfileString("global settings", "crashdb server", "", ProgramFolder() + "gatrel.frostel.ini"));
    ASSERT_TRUE(WritePrivateProfileString("statlib", "hostname", "http://mine", "ravolt.ini"));
    ASSERT_EQ(DeleteFile(WindowsFolder() + "frostel.pub"), kFileOk);
    ASSERT_EQ(RunSetup(), 0);
    EXPECT_EQ(server(ProgramFolder() + "gatrel.frostel.ini"), "");
    EXPECT_EQ(GetPrivateProfileString("statlib", "hostname", "", 0, "ravolt.ini"), "http://mine");
    EXPECT_EQ(Content(WindowsFolder() + "frostel.pub"), publicKey); // of the private key that is still there
}
