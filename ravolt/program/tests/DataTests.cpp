// "ravolt /out <list>" as a script would run it.
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class DataTests : public Test {
protected:
    void SetUp() override {
        ASSERT_EQ(Shell(Quoted(ProgramFolder() + "suite") + " setup"), "");
        ASSERT_TRUE(WritePrivateProfileString("users", "trader", "secret", "market.ini"));
        market.emplace();
        ASSERT_TRUE(WritePrivateProfileString("DASKEL", "QuoteServer", market->DataServer(), "daskel.ini"));
    }
    static std::string RunList(const std::string& name) {
        return Shell(Format("echo secret | QT_QPA_PLATFORM=offscreen timeout 120 %s /silent-logon trader /out %s; echo code $?",
                            Quoted(ProgramFolder() + "ravolt"), name));
    }
    static std::string RunTests(const std::string& lines) {
        EXPECT_TRUE(WriteWholeFile(ProgramFolder() + "tests.lst", lines));
        return RunList("tests.lst");
    }
    static std::vector<std::string> Lines(const char* name) { return Split(FileText(ProgramFolder() + name), '\n', false); }

    std::optional<MarketProcess> market;
};

} // namespace

TEST_F(DataTests, WriteTheFinishedRecordsAndEnd) {
    EXPECT_THAT(RunTests("# a=ORCL,D[5]\nno test\ndays.csv=ORCL,D[10]\r\nrsi.csv=RSI(ORCL,14),D[10,0:0:1]\n"
                         "float.csv=FTC(ORCL,100,0,50),D[10]\n"),
                EndsWith("code 0\n"));
    const std::vector<std::string> days = Lines("days.csv");
    ASSERT_THAT(days, SizeIs(Ge(10u)));
    EXPECT_THAT(days[0], StartsWith("Bar,Date,Time,Open,High,Low,Close"));
    EXPECT_THAT(days[1], MatchesRegex("1,[0-9/]{8},[0-9:]{5}(,[0-9]+\\.[0-9]{2}){4},.*"));
    for (const char* file : {"rsi.csv", "float.csv"}) EXPECT_THAT(Lines(file), SizeIs(Ge(10u))) << file;
    EXPECT_FALSE(FileExists(ProgramFolder() + "User/DefaultWorkspace.dat"));
}

TEST_F(DataTests, FailForWhatCannotBeReadStartedOrWritten) {
    EXPECT_THAT(RunList("missing.lst"), AllOf(HasSubstr("Failed tests:\n"), HasSubstr("missing.lst"), EndsWith("code 1\n")));
    EXPECT_THAT(
        RunTests("none.csv=ZZNONE,D[5]\nno/folder.csv=ORCL,D[5]\ngood.csv=ORCL,D[5]\n"),
        AllOf(HasSubstr("none.csv\n"), HasSubstr("folder.csv cannot be written"), Not(HasSubstr("good.csv")), EndsWith("code 1\n")));
    EXPECT_THAT(Lines("UnStartedDataTests.txt"), ElementsAre(EndsWith("none.csv")));
}
