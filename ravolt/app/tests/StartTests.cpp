// What the start relies on before there is a window: the command line, stored places, the profile, and addresses by their names.
#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/Program.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/UnsavedValues.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

using Words = std::vector<std::string>;

TEST(CommandLine, IsTakenApart) {
    const struct {
        const char* line;
        Words words;
    } kCases[] = {{"/silent-logon user /data/a.rvw", {"/silent-logon", "user", "/data/a.rvw"}},
                  {"", {}},
                  {"  IBM  ", {"IBM"}},
                  {"my charts/day one.rvw", {"my charts/day one.rvw"}}, // a dropped file comes without quotes
                  {"\"my charts/day one.rvw\" \"IBM,5\" x", {"my charts/day one.rvw", "IBM,5", "x"}},
                  {"- IBM", {"-", "IBM"}},
                  {"\"open end", {"open end"}},
                  {"\"\" IBM", {"", "IBM"}}};
    for (const auto& test : kCases) EXPECT_EQ(RavoltApp::SplitCommandLine(test.line), test.words) << test.line;

    EXPECT_EQ(WithoutOptions({"/Silent-Logon", "user", "a.rvw", "/history", "bars.txt", "IBM"}), (Words{"a.rvw", "IBM"}));
    EXPECT_EQ(WithoutOptions({"IBM", "/out"}), Words{"IBM"});

    EXPECT_EQ(MistypedOption({"/silent-logon", "user", "/OUT", "list.txt", "/history", "prices.txt"}), "");
    EXPECT_EQ(MistypedOption({"/out", "list.txt", "/history"}), "/history names no file");
    EXPECT_EQ(MistypedOption({"/out", "list.txt", "/histroy", "prices.txt"}), "/histroy is no option");
    EXPECT_EQ(MistypedOption({"--history=prices.txt", "/out", "list.txt"}), "--history=prices.txt is no option");
    EXPECT_EQ(MistypedOption({"/out", "list.txt", "weekly.txt"}), "weekly.txt stands behind no option");
    EXPECT_EQ(MistypedOption({"-", "IBM"}), "");
    EXPECT_EQ(MistypedOption({"/history", "prices.txt", "IBM"}), "IBM is no workspace");
    EXPECT_EQ(MistypedOption({"/data/new.rvw", "IBM"}), "") << "its window tells that it is missing";
    EXPECT_EQ(MistypedOption({"/out", "list.txt", "/OUT", "more.txt"}), "/OUT is there twice");
    EXPECT_EQ(MistypedOption({"/out", "list.txt", "/proc/self/stat"}), "/proc/self/stat is one file too many: each option takes one");
}

TEST(StoredPlaces, ComeBackOntoTheScreen) {
    CRect desktop;
    GetDesktopRect(desktop);
    for (const CRect& stored : {CRect(-5000, -5000, -4000, -4200), CRect(90000, 90000, 91000, 90800), CRect(10, 10, 400, 300)}) {
        WINDOWPLACEMENT placement;
        placement.rcNormalPosition = stored;
        EnsurePlacementVisible(placement, true);
        const CRect now = placement.rcNormalPosition;
        EXPECT_EQ(now.Size(), stored.Size());
        EXPECT_EQ(now.left, stored.left == 10 ? 10 : stored.left < 0 ? desktop.left : std::max(desktop.left, desktop.right - 1000));
        EnsurePlacementVisible(placement, false);
        EXPECT_EQ(placement.rcNormalPosition, now);
    }
}

TEST(Profile, AnswersOnlyValuesOfTheAskedSize) {
    EXPECT_EQ(GetProfileIntById("Frame", "None", 7), 7);
    ASSERT_TRUE(WriteProfileIntById("Frame", "Number", -3));
    EXPECT_EQ(GetProfileIntById("Frame", "Number", 7), -3);
    ASSERT_TRUE(WriteProfileStringById("Frame", "Number", "eight letters"));
    EXPECT_EQ(GetProfileIntById("Frame", "Number", 7), 7);
    std::string text;
    ASSERT_TRUE(GetProfileStringById("Frame", "Number", text));
    EXPECT_EQ(text, "eight letters");
}

TEST(Profile, WritesLaterWhatFoundNoRoom) {
    const std::string inTheWay = TestHome::Folder() + "registry/user/software/zentrik/ravolt_6_2_1/full";
    ASSERT_TRUE(WriteProfileIntById("Frame", "Number", 1));
    ASSERT_TRUE(WriteWholeFile(inTheWay, ""));
    drive::OnNextMessageBox(IDOK);
    for (const int value : {2, 3}) EXPECT_FALSE(WriteProfileIntById("Full", "Number", value));
    RetryUnsavedValues();
    ASSERT_EQ(DeleteFile(inTheWay), kFileOk);
    EXPECT_EQ(GetProfileIntById("Full", "Number", 7), 7);
    RetryUnsavedValues();
    EXPECT_EQ(GetProfileIntById("Full", "Number", 7), 3);
}

TEST(Profile, WritesFilesOfSettingsLaterToo) {
    const std::string path = TestHome::Folder() + "full.dat";
    ASSERT_TRUE(CreateFolders(path)); // in the way
    int value = 2;
    drive::OnNextMessageBox(IDOK);
    EXPECT_FALSE(SaveOrKeepStream(path, "The setting", [&](StreamData& stream) {
        const StreamBlock all(stream);
        stream.PutInt(&value);
    }));
    value = 3;
    RetryUnsavedValues();
    ASSERT_EQ(RemoveFolder(path), kFileOk);
    RetryUnsavedValues();
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false));
    const StreamBlock all(stream);
    int32_t written = 0;
    stream.GetInt(&written);
    EXPECT_EQ(written, 3);
}

TEST(AdUrls, AreReadBackUnlessTheirUpdateIsThere) {
    const auto stored = [](const char* file, const Words& urls) {
        CAdURLs list(file, "");
        for (const std::string& url : urls) list.Add(url);
        return list.Save();
    };
    CAdURLs list("AdTest.dat", "AdTest.dut");
    list.Add("http://old.example");
    list.Load();
    EXPECT_EQ(list.Urls(), Words{"http://old.example"});
    ASSERT_TRUE(stored("AdTest.dat", {"http://a.example", "", "http://b.example"}));
    list.Load();
    EXPECT_EQ(list.Urls(), (Words{"http://a.example", "http://b.example"}));
    ASSERT_TRUE(stored("AdTest.dut", {"http://c.example"}));
    list.Load();
    EXPECT_EQ(list.Urls(), Words{"http://c.example"});
    for (const char* file : {"AdTest.dat", "AdTest.dut"}) DeleteFile(ProgramFolder() + file);
}

TEST(NamedUrls, TakeTheFilesLines) {
    const std::string file = TestHome::Folder() + "urls.inf";
    ASSERT_TRUE(WriteWholeFile(file, "; FAQ=no\r\n# FAQ=no\r\n//FAQ=no\r\n=no\r\n faq\t=\thttp://a.example/?q=%s \r\n"
                                     "SYMBOLS=!final\r\nSymbols=later\r\nNEW=1"));
    ResetNamedUrls();
    EXPECT_FALSE(LoadNamedUrls(file + "x", false));
    ASSERT_TRUE(LoadNamedUrls(file, false));
    EXPECT_EQ(NamedUrl("FAQ"), "http://a.example/?q=%s");
    EXPECT_EQ(NamedUrl("SYMBOLS"), "!final");
    EXPECT_EQ(NamedUrl("NEW"), "1");
    EXPECT_EQ(NamedUrl("ADCYCLESECS"), "40");
    EXPECT_EQ(NamedUrl("UNKNOWN"), "");
    ResetNamedUrls();
    EXPECT_EQ(NamedUrl("NEW"), "");
}
