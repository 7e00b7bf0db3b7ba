#include "platform/core/include/Services.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Threads.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/stat.h>

static constexpr StringRow kRows[] = {{7, "of the library"}, {8, "%s\nTip"}};
static constexpr StringRow kLaterRows[] = {{7, "of the program"}};
static const StringTable s_table(kRows), s_laterTable(kLaterRows);

TEST(StringTables, AnswerTheProgramsOwnTextFirst) {
    EXPECT_EQ(LoadString(7), "of the program");
    EXPECT_EQ(LoadString(8), "%s\nTip");
    std::string text = "as it was";
    EXPECT_FALSE(LoadString(9, text));
    EXPECT_EQ(text, "as it was");
}

TEST(MessageBoxes, AnswerTheirDefaultButtonWithoutAScreen) {
    EXPECT_EQ(AfxMessageBox("note"), IDOK);
    EXPECT_EQ(AfxMessageBox("question", MB_YESNOCANCEL | MB_ICONQUESTION), IDYES);
    EXPECT_EQ(AfxMessageBox("question", MB_YESNO | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(AfxMessageBox("question", MB_OKCANCEL | MB_DEFBUTTON2), IDCANCEL);
    EXPECT_EQ(AfxMessageBox("question", MB_RETRYCANCEL), IDRETRY);
}

TEST(ScreenServices, AnswerAWorkerOnTheGuiThreadEvenWhileItWaitsForTheWorker) {
    const uint32_t gui = CurrentThreadId();
    ScreenServices services;
    services.messageBox = [gui](const std::string& text, UINT, const std::string& caption) {
        return CurrentThreadId() == gui && text == "text" && caption == "caption" ? IDNO : IDYES;
    };
    services.displays = [] { return std::vector<DisplayDetails>{{1920, 1080, 32, "first", ""}}; };
    SetScreenServices(services);
    CThread worker;
    worker.Start([] { return AfxMessageBox("text", MB_YESNO, "caption") + Displays().at(0).width; });
    EXPECT_TRUE(worker.Join(10000));
    SetScreenServices({});
    EXPECT_EQ(worker.Result(), IDNO + 1920);
    EXPECT_TRUE(Displays().empty());
}

TEST(Sounds, AreKnownByNameOrFile) {
    EXPECT_TRUE(WritePrivateProfileString("open", "player", "/bin/true", "shell.ini"));
    EXPECT_TRUE(PlaySound("systemexclamation"));
    EXPECT_TRUE(PlaySound("c:\\Sounds\\missing.wav"));
    EXPECT_FALSE(PlaySound("NoSuchSound"));
}

TEST(Checks, ReachTheHookAndNeverStopTheProgram) {
    static std::string reported;
    ReportCheck("file", 3, "function", "before anybody listens");
    EXPECT_EQ(SetCheckHook([](const char*, int line, const char*, const char* text) { reported = text + std::to_string(line); }), nullptr);
    ReportCheck("file", 3, "function", "a > b ");
    EXPECT_NE(SetCheckHook(nullptr), nullptr);
    EXPECT_EQ(reported, "a > b 3");
}

TEST(Memory, IsAskedForWithoutTouchingIt) {
    constexpr size_t kPages = 3000 * 4096;
    char* memory = static_cast<char*>(mmap(nullptr, kPages, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    ASSERT_EQ(mprotect(memory + kPages - 4096, 4096, PROT_NONE), 0);
    EXPECT_TRUE(IsReadable(memory, kPages - 4096));
    EXPECT_FALSE(IsReadable(memory, kPages - 4095));
    EXPECT_FALSE(IsReadable(nullptr, 1));
    EXPECT_FALSE(IsReadable(memory, SIZE_MAX));
    EXPECT_TRUE(IsReadable(nullptr, 0));
    munmap(memory, kPages);
}

TEST(ProtectedData, ComeBackOnlyWholeAndOnlyForTheirUser) {
    const std::vector<uint8_t> password = {'s', 'e', 'c', 'r', 'e', 't', 0, 255};
    const std::vector<uint8_t> hidden = ProtectData(password);
    ASSERT_GT(hidden.size(), password.size());
    EXPECT_NE(hidden, ProtectData(password));
    std::vector<uint8_t> back;
    ASSERT_TRUE(UnprotectData(hidden, back));
    EXPECT_EQ(back, password);
    ASSERT_TRUE(UnprotectData(ProtectData({}), back));
    EXPECT_TRUE(back.empty());

    back = password;
    for (size_t i = 0; i < hidden.size(); ++i) {
        auto damaged = hidden;
        damaged[i] ^= 1;
        EXPECT_FALSE(UnprotectData(damaged, back)) << i;
        EXPECT_FALSE(UnprotectData({hidden.data(), i}, back)) << i;
    }
    EXPECT_FALSE(UnprotectData(password, back)); // a value from before there was protection
    EXPECT_EQ(back, password);

    const std::string key = SuiteFolder() + "key";
    struct stat status;
    ASSERT_EQ(stat(key.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    DeleteFile(key);
    EXPECT_FALSE(UnprotectData(hidden, back));
}

TEST(ZipArchives, AreReadByOthers) {
    const std::string folder = TestHome::Folder(), archive = folder + "report.zip";
    std::string large; // packs badly, so that it fills the buffers more than once
    for (uint32_t i = 0, x = 1; i < 300000; ++i) large += char((x = x * 1664525 + 1013904223) >> 24);
    const std::pair<std::string, std::string> members[] = {{"empty.txt", ""}, {"logs/large.bin", large}, {"M\xFCller.txt", "text\n"}};
    CFile target;
    ASSERT_TRUE(target.Open(archive, CFile::modeCreate | CFile::modeReadWrite));
    CZipWriter writer(target);
    for (const auto& [name, content] : members) {
        CMemFile source(content.data(), content.size());
        source.Seek(0, CFile::end); // wherever its last user left it
        EXPECT_TRUE(writer.Add(name, source));
    }
    EXPECT_TRUE(writer.Close());
    target.Close();
    const std::string script = "import sys, zipfile\n"
                               "z = zipfile.ZipFile(sys.argv[1])\n"
                               "assert z.testzip() is None\n"
                               "print([(i.filename, i.file_size, i.date_time[0] > 2000) for i in z.infolist()])\n";
    ASSERT_TRUE(WriteWholeFile(folder + "read.py", script));
    CProcess reader;
    ASSERT_TRUE(
        reader.Start({.application = "/usr/bin/python3", .commandLine = "python3 " + folder + "read.py " + archive, .output = true}));
    ASSERT_TRUE(reader.Wait(60000));
    EXPECT_EQ(reader.ReadAvailable(), "[('empty.txt', 0, True), ('logs/large.bin', 300000, True), ('M\xC3\xBCller.txt', 5, True)]\n");
}
