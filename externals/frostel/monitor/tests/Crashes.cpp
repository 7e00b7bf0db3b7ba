// Whatever way a host dies, a debugger finds it in the report.
#include "externals/frostel/monitor/tests/MonitoredHost.h"
#include "platform/core/include/Registry.h"

using namespace testing;

namespace {

struct Death {
    const char *name, *actions, *signal;
    const char* stack; // of the first thread
};
void PrintTo(const Death& death, std::ostream* out) { *out << death.name; }

const Death kDeaths[] = {
    {"NullPointer", "null", "SIGSEGV", "#0 [^#]*WriteToNull.*main"},
    {"BusError", "bus", "SIGBUS", "#0 [^#]*ReadBehindFile.*main"},
    {"DivisionByZero", "divide", "SIGFPE", "#0 [^#]*DivideByZero.*main"},
    {"IllegalInstruction", "illegal", "SIGILL", "#0 [^#]*RunIllegal.*main"},
    {"Abort", "abort", "SIGABRT", "CallAbort.*main"},
    {"UncaughtException", "throw", "SIGABRT", "ThrowOut.*main"},
    {"PureVirtualCall", "pure", "SIGABRT", "CallPure.*main"},
    {"StackOverflow", "overflow", "SIGSEGV", "#0 [^#]*Recurse.*#19 [^#]*Recurse"},
    {"StackOverflowOfAThread", "overflow-thread wait", "SIGSEGV", "#0 [^#]*Recurse.*#19 [^#]*Recurse"},
#ifndef __SANITIZE_ADDRESS__ // it has an allocator of its own
    {"InsideMalloc", "heap", "SIG", "malloc.*SpoilHeap.*main"},
#endif
    {"TwoThreadsAtOnce", "two", "SIGSEGV", "#0 [^#]*OfTwo"},
    {"WhileAnotherThreadIsInAnExport", "in-export null", "SIGSEGV", "#0 [^#]*WriteToNull.*main"},
    {"WithACallbackThatCrashes", "crashing-callback divide", "SIGFPE", "#0 [^#]*DivideByZero.*main"},
    {"WithACallbackThatNeverReturns", "endless-callback null", "SIGSEGV", "#0 [^#]*WriteToNull.*main"},
};

class Dying : public MonitoredHost, public WithParamInterface<Death> {};

} // namespace

TEST_P(Dying, LeavesAReportWithTheFailingThreadFirst) {
    EXPECT_EQ(Run("no gui=true", GetParam().actions), 1);
    UnpackOnlyArchive();
    EXPECT_FALSE(FileExists(WorkingFolder()));
    EXPECT_THAT(Debug(unpacked + "crash.dmp", "bt 20"),
                AllOf(HasSubstr(std::string("with signal ") + GetParam().signal), ContainsRegex(GetParam().stack)));
    EXPECT_EQ(FileText(unpacked + "userdesc.log"), "\xEF\xBB\xBF"
                                                   "Crash Report");
}
INSTANTIATE_TEST_SUITE_P(Host, Dying, ValuesIn(kDeaths), PrintToStringParamName());

TEST_F(MonitoredHost, BothOfTwoCrashedThreadsShowInElfutilsToo) {
    EXPECT_EQ(Run("no gui=true", "two"), 1);
    UnpackOnlyArchive();
    EXPECT_THAT(Shell("eu-stack --core " + Quoted(unpacked + "crash.dmp") + " -e " + Quoted(ProgramFolder() + "crash_host")),
                AllOf(HasSubstr("FirstOfTwo"), HasSubstr("SecondOfTwo"), HasSubstr(" main")));
}

TEST_F(MonitoredHost, ReportHoldsLogsEventsAndWhatTheHostAdded) {
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Shown") && key.SetDword("Zoom", 3) == kRegOk);
    for (const char* name : {"Extra.TXT", "layout.pg", "about"}) ASSERT_TRUE(WriteWholeFile(TempFolder() + name, "one\r\ntwo"));
    EXPECT_EQ(Run("no gui=true\ndescription file=" + TempFolder() + "about", "content log bad-pointer check null"), 1);
    UnpackOnlyArchive();
    EXPECT_EQ(Shell("cd " + Quoted(unpacked) + "; LC_ALL=C ls | xargs"),
              "assert1.dmp bad.csv crash.dmp crash_host.csv events.csv extra.txt "
              "internal.csv pelmor.file registry.reg sysinfo.ini userdesc.log\n");
    const std::pair<const char*, const char*> contents[] = {
        {"pelmor.file", "^\5"},
        {"crash_host.csv", ";price of XYZ \r\n.*;from a callback\r\n"},
        {"bad.csv", ";badptr;badptr\r\n"},
        {"events.csv", "\\[assertion\\] .*\\[application crash\\]  Module: crash_host.exe Address: 0x[0-9a-f]{9,}\r\n"},
        {"internal.csv", "Make dump message: Dump of [^\n]*\\{the 'session'\\}"},
        {"internal.csv", "Get custom file name via callback failed"},
        {"internal.csv", "Custom file /missing copy failed. Last err: 2"},
        {"registry.reg", "\"Zoom\"=dword:00000003"},
        {"userdesc.log", "one\r\ntwo\r\n"},
    };
    for (const auto& [file, pattern] : contents) EXPECT_THAT(FileText(unpacked + file), ContainsRegex(pattern)) << file;
}

TEST_F(MonitoredHost, OnlyAFullDumpHoldsSecrets) {
    const auto filesWithSecret = [&] {
        return Shell("cd " + Quoted(unpacked) + "; LC_ALL=C grep -laP 'k\\x00?3\\x00?y\\x00?W\\x00?0\\x00?r' *");
    };
    setenv("MARKED", "k3yW0rd", 1);
    EXPECT_EQ(Run("no gui=true\nftp password=k3yW0rd", "secrets"), 1);
    UnpackOnlyArchive();
    EXPECT_EQ(filesWithSecret(), "");
    EXPECT_LT(FileText(unpacked + "crash.dmp").size(), 2u << 20);
#ifndef __SANITIZE_ADDRESS__ // its writable memory is terabytes
    statlib::DeleteFolderTree(root);
    EXPECT_EQ(Run("no gui=true\nmake full dump=true", "secrets"), 1);
    UnpackOnlyArchive();
    EXPECT_EQ(filesWithSecret(), "crash.dmp\n");
    EXPECT_THAT(Debug(unpacked + "crash.dmp", "bt"), ContainsRegex("#0 [^#]*HoldSecrets.*main"));
#endif
}

TEST_F(MonitoredHost, FailedCheckIsDumpedThreeTimesAndToldNineTimes) {
    std::string actions;
    for (int i = 0; i < 11; ++i) actions += "check ";
    EXPECT_EQ(Run("debug mode=true\nno gui=true", actions + "say"), 0);
    EXPECT_THAT(said, HasSubstr("going on"));
    EXPECT_EQ(FindFiles(WorkingFolder() + "*.dmp").size(), 3u);
    EXPECT_THAT(Debug(WorkingFolder() + "assert3.dmp", "bt"), ContainsRegex("FailCheck.*main"));
    const std::vector<std::string> events = Split(FileText(WorkingFolder() + "events.csv"), '\n', false);
    ASSERT_EQ(events.size(), 10u);
    EXPECT_THAT(events[3], EndsWith("Function: FailCheck Condition: s_zero == 1 Dump saved in file: assert3.dmp\r"));
    EXPECT_THAT(events[4], EndsWith("Dump skipped by count restriction: failed for 4 time\r"));
}

TEST_F(MonitoredHost, HungWindowIsCountedAndReportedAfterTheProgramWasKilled) {
    const std::string settings = "detect hungs=true\nsend last crash on startup=true\nsend empty logs=false";
    Start(settings, "hang");
    ASSERT_TRUE(Says("counted"));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return FileText(WorkingFolder() + "internal.csv").find("successfull\r") != std::string::npos; }));
    const std::string folder = WorkingFolder();
    Shell(Quoted(ProgramFolder() + "crash_host") + " cleanup");
    EXPECT_TRUE(FileExists(folder + "snapshot1.dmp")) << "a session that still runs is left alone";
    host.Terminate();
    ExitCode();

    statlib::DeleteFolderTree(root + "Sent");
    EXPECT_EQ(Run(settings, "cleanup"), 0);
    EXPECT_FALSE(FileExists(folder));
    UnpackOnlyArchive();
    EXPECT_THAT(Debug(unpacked + "snapshot1.dmp", "thread apply all bt"), ContainsRegex("StandStill.*QEventLoop::exec.*HangWithWindow"));
}

TEST_F(MonitoredHost, FullDiskLosesNoReport) {
    EXPECT_EQ(Run("no gui=true", "check full-disk null"), 1);
    EXPECT_THAT(said, HasSubstr("Is the disk full?"));
    EXPECT_THAT(FileText(WorkingFolder() + "internal.csv"), HasSubstr("No dump: cannot write"));
    const std::string folder = WorkingFolder();
    EXPECT_EQ(Run("send last crash on startup=true", "full-disk cleanup"), 0);
    EXPECT_TRUE(FileExists(folder + "pelmor.file") && FileExists(folder + "assert1.dmp"));
}
