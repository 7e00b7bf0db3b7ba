#include "outside/implode/implode.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/TestHome.h"

#include <cstdlib>
#include <gtest/gtest.h>

TEST(Setup, PreparesAFirstStartAndKeepsWhatTheUserChanged) {
    const std::string folder = TestHome::Folder() + "My Programs/";
    const std::string command = "'" + ProgramFolder() + "suite' setup '" + folder + "'";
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

    user.SetDword("OpenType", 1);
    user.SetDword("CancelRavolt", 1);
    WritePrivateProfileString("DASKEL", "InternetUserName", "trader", "daskel.ini");
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_TRUE(user.GetDword("OpenType", number) && number == 1);
    EXPECT_TRUE(user.GetDword("CancelRavolt", number) && number == 0);
    EXPECT_EQ(GetPrivateProfileString("DASKEL", "InternetUserName", "", 0, "daskel.ini"), "trader");
}
