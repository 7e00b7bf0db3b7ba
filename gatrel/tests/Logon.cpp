// The program as its user sees it: started, worked through its windows, and judged by what it leaves in the settings.
#include "ECommon/LogonSettings.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/SuiteFolder.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

class Gatrel : public testing::Test {
protected:
    void SetUp() override {
        setenv("RAVOLT_DRIVE", "1", 1);
        ASSERT_TRUE(program.Start({ProgramFolder() + "gatrel", "", ProgramFolder()}));
        ASSERT_TRUE(PumpFor(20000, [&] { return Drive("shown\t1764") == "done"; }));
    }
    std::string Drive(const std::string& request) {
        std::string answer;
        AskProgram(program.Id(), "drive", request, answer, 5000);
        return answer;
    }
    int CancelRavolt() {
        LogonSettings settings;
        settings.CancelRavolt = -1;
        settings.ReadFromProfile();
        return settings.CancelRavolt;
    }
    CProcess program;
};

} // namespace

TEST_F(Gatrel, ConnectStoresAccountAndChoices) {
    EXPECT_EQ(CancelRavolt(), 1); // until the user has decided
    Drive("set\t1764\t1000\ttrader one");
    Drive("set\t1764\t1002\t se\"cret; ");
    Drive("click\t1764\t1011");
    Drive("click\t1764\t1065");
    Drive("click\t1764\t1");
    EXPECT_TRUE(program.Wait(10000));
    EXPECT_EQ(GetPrivateProfileString("DASKEL", "InternetUserName", "", 100, "daskel.ini"), "trader one");
    EXPECT_EQ(GetPrivateProfileSecret("DASKEL", "InternetPassword", "", "daskel.ini"), " se\"cret; ");
    LogonSettings settings;
    ASSERT_TRUE(settings.ReadFromProfile());
    EXPECT_EQ(settings.CancelRavolt, 0);
    EXPECT_EQ(settings.OpenType, 2);
    EXPECT_EQ(settings.Enable_SaveRestorePassword, 0);
}

TEST_F(Gatrel, AHostOfTheOptionsIsStoredWithTheLogon) {
    Drive("key\tF2");
    ASSERT_TRUE(PumpFor(20000, [&] { return Drive("click\t129\t1028") == "done"; }));
    ASSERT_EQ(Drive("set\t129\t1026\t127.0.0.1:7001"), "done");
    Drive("click\t129\t1");
    ASSERT_TRUE(PumpFor(20000, [&] { return Drive("click\t1764\t1") == "done"; }));
    EXPECT_TRUE(program.Wait(10000));
    LogonSettings settings;
    ASSERT_TRUE(settings.ReadFromProfile());
    EXPECT_EQ(settings.UserSupplied_TicSrv, 1);
    EXPECT_EQ(settings.TicSrv, "127.0.0.1:7001");
}

TEST_F(Gatrel, ShowsTheWelcomePage) {
    EXPECT_TRUE(PumpFor(20000, [&] { return Drive("get\t1764\t1874") == "Welcome to Ravolt"; }));
    Drive("key\tEsc");
    EXPECT_TRUE(program.Wait(10000));
}

TEST_F(Gatrel, EscapeCancelsTheStart) {
    Drive("key\tEsc");
    EXPECT_TRUE(program.Wait(10000));
    EXPECT_EQ(CancelRavolt(), 1);
}
