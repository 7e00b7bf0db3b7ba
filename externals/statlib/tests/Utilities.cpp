#include "externals/statlib/Folders.h"
#include "externals/statlib/IniStore.h"
#include "externals/statlib/JobThread.h"
#include "externals/statlib/Modules.h"
#include "externals/statlib/Settings.h"
#include "externals/statlib/SystemInformation.h"
#include "externals/statlib/Texts.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/Shell.h"

#include <gmock/gmock.h>
#include <unistd.h>

using namespace statlib;
using namespace testing;

TEST(Texts, FollowTheFormsOfReports) {
    const std::pair<std::string, std::string> cases[] = {
        {SizeToText(1023), "1023 B"},
        {SizeToText(1048575), "1023 KB"},
        {HexAndSizeText(1572864), "0x00180000 (1 MB)"},
        {HexAndSizeText(uint64_t(24) << 30), "0x600000000 (24576 MB)"},
        {HexDump("\x01\xFF\x10", 2), "01 FF\n10"},
        {TransformText(kUpper | kTrim, "\t caf\xE9 x\r\n"), "CAF\xE9 X"},
        {TransformText(kUpper | kLower, " aB"), " aB"},
        {JoinText(SplitText("=C:==x", "="), "|"), "C:|x"},
        {JoinText({"", "b", "", "c"}, "="), "b=c"},
        {ParentFolder("C:\\a\\b\\"), "C:\\a\\"},
        {ParentFolder("C:\\"), "C:\\"},
        {LastFolderName("/reports\\123\\"), "123"},
        {ModuleNameAt(0), "statlib_tests.exe"},
        {ModuleNameAt(uintptr_t(&SuiteFolder)), "platformcore.dll"},
    };
    for (const auto& [got, expected] : cases) EXPECT_EQ(got, expected);
    EXPECT_THAT(LocalTimeStamp(), MatchesRegex("[0-3][0-9]\\.[01][0-9]\\.[0-9]{4} [0-9:]{8}\\.[0-9]{3}"));
}

TEST(Folders, AreListedByAgeAndDeletedWithoutFollowingLinks) {
    const std::string root = TempFolder() + "tree/";
    Shell("cd " + Quoted(TempFolder()) + "; mkdir -p tree/sub other; touch other/kept; touch -d '25 hours ago' tree/sub/old;"
          + "touch -d '23 hours ago' tree/young");
    EXPECT_THAT(FileList(root), ElementsAre(Field(&ListedFile::entryName, "tree\\sub\\old"), Field(&ListedFile::entryName, "tree\\young")));
    EXPECT_THAT(FilesOlderThan(root, 1), ElementsAre(EndsWith("old")));
    Shell("ln -s ../other " + Quoted(root + "link"));
    DeleteFolderTree(root);
    EXPECT_FALSE(FileExists(root));
    EXPECT_TRUE(FileExists(TempFolder() + "other/kept"));
}

TEST(IniStore, WritesWhatWasSetAndReadsUpToABadLine) {
    IniStore store;
    EXPECT_TRUE(store.Set("Total", "5") && store.Set("A\\B\\Key", "1") && store.Set("a\\b\\KEY", "2"));
    EXPECT_FALSE(store.Set("Sec\\", "x"));
    EXPECT_FALSE(store.Load("# remark\r\n[S]\r\nKey = 'x y' ; note\nkey=2\nalone\nbad=\"open\nlost=1"));
    EXPECT_EQ(store.Serialize(), "[]\nTotal=5\n\n[A\\B]\nKey=2\n\n[S]\nKey=x y\nkey=2\nalone\n\n");
    EXPECT_EQ(store.Get("s\\KEY"), "x y");
    EXPECT_EQ(store.Get("S\\lost"), std::nullopt);
    EXPECT_FALSE(store.Load("[open"));
}

TEST(IniFileSection, WritesAndReadsInOneSpelling) {
    const IniFileSection section = {kLower | kTrim, TempFolder() + "spelling.ini", "Mixed"};
    EXPECT_TRUE(section.WriteAll({{" One", "A "}, {"Two", "B"}}));
    EXPECT_EQ(FileText(section.iniFile), "[mixed]\none=a\ntwo=b\n");
    EXPECT_EQ(section.Read("TWO "), "b");
}

TEST(Modules, AreFoundByAddressAndNamedAsAMaintainerKnowsThem) {
    EXPECT_THAT(ModuleNames(ListModules()), IsSupersetOf({"statlib_tests.exe", "platformcore.dll", "libc.so.6"}));
    EXPECT_EQ(ModuleNameAt(uintptr_t(&::getppid)), "libc.so.6");
    EXPECT_FALSE(ModuleAt(0));
    EXPECT_EQ(ModuleNameAt(0), "statlib_tests.exe");
    EXPECT_THAT(ThreadIdsOfProcess(0), Contains(CurrentThreadId()));
    EXPECT_THAT(OtherThreadIds(), Not(Contains(CurrentThreadId())));
}

TEST(JobThread, RunsOneJobAtATimeAndLosesNone) {
    const auto thread = JobThread::Create();
    CEvent release;
    std::string order;
    EXPECT_TRUE(thread->PostIfIdle([&](CEvent&) {
        release.Wait(INFINITE);
        order += "posted ";
        return 1;
    }));
    EXPECT_FALSE(thread->PostIfIdle([](CEvent&) { return 2; }));
    release.Set();
    EXPECT_EQ(thread->RunAndWait([&](CEvent&) { return int32_t(order.append("awaited").size()); }), 14);
    EXPECT_EQ(order, "posted awaited");
}

TEST(SystemInformation, NamesAllVariablesButTellsOnlyHarmlessValues) {
    setenv("MY_TOKEN", "marked-secret", 1);
    setenv("LC_PAPER", "B=C", 1);
    const std::string path = TempFolder() + "sysinfo.ini";
    ASSERT_TRUE(WriteSystemInformationFile(path, ""));
    const std::string text = FileText(path);
    EXPECT_THAT(text, StartsWith("\xEF\xBB\xBF[Application]\r\ncomputername="));
    EXPECT_THAT(text,
                AllOf(HasSubstr("\nsessionid=\r"), HasSubstr("\nMY_TOKEN=\r"), HasSubstr("\nLC_PAPER=B=C\r"),
                      HasSubstr("\nplatformcore.dll=6.2.1.0\r"), HasSubstr("\nlibc.so.6=0.0.0.0\r"), Not(HasSubstr("[Screen Info]"))));
    EXPECT_THAT(text, ContainsRegex("OS Info.*CPU Info.*Memory Info.*Process Memory Info.*Environment Variables.*Modules Info"));
    EXPECT_THAT(text, HasSubstr("Total physical memory=" + Shell("printf 0x%08X $(($(awk '/MemTotal/{print $2}' /proc/meminfo) * 1024))")));
    EXPECT_FALSE(WriteSystemInformationFile(TempFolder() + "missing/sysinfo.ini", std::nullopt));
}
