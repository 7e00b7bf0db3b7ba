// The real programs after set-up, with the sample market as their report server.
#include "platform/core/include/Bus.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/Shell.h"
#include "tests/support/SourcePath.h"

#include <csignal>
#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr DWORD kPatience = 60000;
constexpr char kPassword[] = "Zq9#marked";

class Programs : public Test {
protected:
    void SetUp() override {
        setenv("RAVOLT_DRIVE", "1", 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        Shell("cd " + Quoted(SuiteFolder()) + "; rm -rf reports appdata/*/* temp/*");
        ASSERT_EQ(Shell(suite + " setup"), "");
        for (const char* host : {"ravolt", "gatrel"})
            ASSERT_TRUE(WritePrivateProfileString("global settings", "no gui", "true", ProgramFolder() + host + ".frostel.ini"));
        ASSERT_TRUE(WritePrivateProfileString("users", "trader", kPassword, "market.ini"));
        for (const char* delay : {"min_delay", "max_delay"}) ASSERT_TRUE(WritePrivateProfileString("statlib", delay, "0", "ravolt.ini"));
        market.emplace();
        ASSERT_TRUE(
            WritePrivateProfileString("DASKEL", "QuoteServer", market->DataServer(), "daskel.ini")); // a crash leaves no data manager
    }
    void TearDown() override { program.Terminate(); }

    void StartWithChart() {
        const std::string script = Format("exec %s /silent-logon trader <<END\n%s\nEND\n", Quoted(ProgramFolder() + "ravolt"), kPassword);
        ASSERT_TRUE(WriteWholeFile(TempFolder() + "start", script));
        ASSERT_TRUE(program.Start({.commandLine = "/bin/sh \"" + TempFolder() + "start\""}));
        const std::string counterFile = Format("%sperformance/ravolt.exe_PID=%u", AppDataFolder(AppData::Common), program.Id());
        std::string counters;
        ASSERT_TRUE(
            PumpFor(kPatience, [&] { return ReadWholeFile(counterFile, counters) && counters.size() > 16 && Get64le(&counters[8]); }));
    }
    std::string Decoded(const std::string& packet) const {
        return Shell(
            Format("%s report %s plain && protoc -I %s --decode=crashdatabase.StatisticPacket statisticpacket.proto <plain | xargs",
                   "cd " + Quoted(TempFolder()) + "; " + suite, packet, Quoted(SourcePath("externals/statlib/session"))));
    }
    // A thread that is hit while it holds a lock leaves a report without the host's part, and a busy one holds many.
    bool Rests() const {
        std::string state;
        return ReadWholeFile(Format("/proc/%u/stat", program.Id()), state) && state.find(") S ") != std::string::npos;
    }
    // Ends the program with a signal, and answers the stack of the failing thread as a maintainer would get it.
    std::string CrashAndDebug(const char* name) {
        EXPECT_TRUE(PumpFor(kPatience, [&] { return Rests(); }));
        kill(pid_t(program.Id()), SIGSEGV);
        EXPECT_TRUE(program.Wait(kPatience));
        EXPECT_EQ(program.ExitCode(), 1);
        return Shell(
            Format("cd %s; %s report ../reports/*.report r.zip; unzip -qj -d report r.zip; gdb -batch -nx -iex 'set debuginfod enabled "
                   "off' -iex 'set debug-file-directory /none' -ex bt %s report/crash.dmp",
                   Quoted(TempFolder()), suite, Quoted(ProgramFolder() + name)));
    }

    const std::string suite = Quoted(ProgramFolder() + "suite"), packets = AppDataFolder(AppData::Roaming) + "counters/Zentrik Ravolt/";
    std::optional<MarketProcess> market;
    CProcess program;
};

} // namespace

TEST_F(Programs, SessionLeavesAPacketThatTheNextOneUploads) {
    const std::string counterFiles = AppDataFolder(AppData::Common) + "performance/*";
    StartWithChart();
    Shell(Quoted(ProgramFolder() + "ravolt") + " -"); // finds the first copy and ends
    EXPECT_THAT(FindFiles(counterFiles), SizeIs(1));
    Shell(suite + " send RavoltMain 16");
    ASSERT_TRUE(program.Wait(kPatience));
    EXPECT_THAT(FindFiles(counterFiles), IsEmpty());
    const std::string first = FindFiles(packets + "*.pkt").at(0).path;

    StartWithChart();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !FileExists(first); }));
    Shell("unzip -d " + Quoted(TempFolder()) + " " + Quoted(SuiteFolder() + "reports") + "/*.pkz");
    EXPECT_THAT(Decoded(PathTail(first)), AllOf(HasSubstr("Required.sessionStatus value: 1 "), HasSubstr("Window.Chart.count value: 1 "),
                                                Not(HasSubstr("Window.TimeAndSales")), HasSubstr("Required.zentrikAccount value: trader "),
                                                HasSubstr("TOLBRIN.History.bytesReceived"), Not(HasSubstr(kPassword))));
}

TEST_F(Programs, CrashOfTheChartingProgramIsReportedUnderItsSessionAndWithoutThePassword) {
    StartWithChart();
    const std::string stack = CrashAndDebug("ravolt");
    EXPECT_THAT(stack, ContainsRegex("SIGSEGV.*QCoreApplication::exec|SIGSEGV.*QEventLoop::exec"));
    EXPECT_THAT(stack, ContainsRegex("RunApplication.*main")); // ours, or in an optimised build only the system's
    const std::string session = stack.substr(stack.find('{'), 38);
    EXPECT_THAT(Decoded(Quoted(packets) + "*.pkt"), AllOf(HasSubstr("sessionId value: " + session), HasSubstr("sessionStatus value: 3 ")));
    const std::string report = TempFolder() + "report/";
    EXPECT_EQ(FileText(report + "daskel.ini"), "InternetUserName=trader");
    EXPECT_LT(FileText(report + "crash.dmp").size(), 2u << 20);
    EXPECT_EQ(Shell("cat " + Quoted(report) + "* | tr -d '\\0' | grep -ac '" + kPassword + "'"), "0\n");
}

TEST_F(Programs, CrashOfTheLogonProgramIsReported) {
    ASSERT_TRUE(program.Start({.commandLine = "gatrel"}));
    std::string answer;
    ASSERT_TRUE(PumpFor(kPatience, [&] { return AskProgram(program.Id(), "drive", "shown\t1764", answer) && answer == "done"; }));
    EXPECT_THAT(CrashAndDebug("gatrel"), ContainsRegex("SIGSEGV.*CDialog::DoModal.*RunApplication"));
}
