#include "platform/core/include/File.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/TestHome.h"

#include <atomic>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

std::string Content(const std::string& path) {
    std::string text;
    return ReadWholeFile(path, text) ? text : "(unreadable)";
}

// Runs the body in another process, which must answer true.
template <class F> bool InChild(F body) {
    const pid_t child = fork();
    if (!child) _exit(body() ? 0 : 1);
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

} // namespace

TEST(Files, SharingBindsEveryOpener) {
    // For each pair of access and sharing: may the second open the file while the first has it open?
    ASSERT_TRUE(WriteWholeFile("c:\\shared", "x"));
    const UINT denials[] = {CFile::shareDenyNone, CFile::shareDenyRead, CFile::shareDenyWrite, CFile::shareExclusive, 0};
    const auto denies = [](UINT flags, UINT access) {
        const UINT share = flags & 0x70;
        const bool writing = share == CFile::shareDenyWrite || share == CFile::shareExclusive || (!share && (flags & 3));
        const bool reading = share == CFile::shareDenyRead || share == CFile::shareExclusive;
        return (writing && access != CFile::modeRead) || (reading && access != CFile::modeWrite);
    };
    for (UINT firstAccess = 0; firstAccess < 3; firstAccess++) {
        for (UINT firstShare : denials) {
            const UINT first = firstAccess | firstShare;
            CFile holder;
            ASSERT_TRUE(holder.Open("c:\\shared", first));
            const auto obeyed = [&] {
                for (UINT access = 0; access < 3; access++) {
                    for (UINT share : denials) {
                        const UINT second = access | share;
                        const bool allowed = !denies(first, access) && !denies(second, firstAccess);
                        CFile other;
                        if (other.Open("c:\\shared", second) != allowed || other.Error() != (allowed ? kFileOk : kFileShared)) return false;
                    }
                }
                return DeleteFile("c:\\shared") == kFileShared;
            };
            EXPECT_TRUE(obeyed()) << first;
            EXPECT_TRUE(InChild(obeyed)) << first;
        }
    }
    EXPECT_EQ(DeleteFile("c:\\shared"), kFileOk);
}

TEST(Files, ManyReadersAtOnceDoNotRefuseEachOther) {
    ASSERT_TRUE(WriteWholeFile("c:\\busy", "x"));
    std::atomic<int> refused{0};
    std::vector<std::thread> readers;
    for (int i = 0; i < 4; i++) {
        readers.emplace_back([&] {
            for (int n = 0; n < 500; n++) {
                CFile file;
                if (!file.Open("c:\\busy", CFile::modeRead | CFile::shareDenyWrite)) refused++;
            }
        });
    }
    for (std::thread& reader : readers) reader.join();
    EXPECT_EQ(refused, 0);
}

TEST(Files, TextModeTurnsLineEnds) {
    CFile file;
    ASSERT_TRUE(file.Open("c:\\lines", CFile::modeCreate | CFile::modeWrite | CFile::typeText));
    EXPECT_TRUE(file.Write("a\nb\r\n"));
    file.Close();
    EXPECT_EQ(Content("c:\\lines"), "a\r\nb\r\r\n");

    ASSERT_TRUE(WriteWholeFile("c:\\lines", "one\r\ntwo\rx\n\r\nlast\x1A"
                                            "rest"));
    ASSERT_TRUE(file.Open("c:\\lines", CFile::modeRead | CFile::typeText));
    char buffer[100];
    const int got = file.Read(buffer, sizeof buffer);
    EXPECT_EQ(std::string(buffer, size_t(got)), "one\ntwo\rx\n\nlast");
    EXPECT_EQ(file.GetLength(), 22);
    file.Seek(0, CFile::begin);
    std::vector<std::string> lines;
    for (std::string line; file.ReadLine(line);) lines.push_back(line);
    EXPECT_EQ(lines, (std::vector<std::string>{"one", "two\rx", "", "last"}));
}

TEST(Files, LongLinesComeInPieces) {
    const std::string longLine(40000, 'x'); // reaches over the end of what is read ahead
    ASSERT_TRUE(WriteWholeFile("c:\\long", "abcdef\nabc\n" + longLine + "\r\nend"));
    CFile file;
    ASSERT_TRUE(file.Open("c:\\long", CFile::modeRead | CFile::typeText));
    std::string line;
    for (const char* expected : {"abc", "def", "abc"}) {
        ASSERT_TRUE(file.ReadLine(line, 3));
        EXPECT_EQ(line, expected);
    }
    ASSERT_TRUE(file.ReadLine(line, 0, true));
    EXPECT_EQ(line, longLine + "\n");
    ASSERT_TRUE(file.ReadLine(line));
    EXPECT_EQ(line, "end");
    EXPECT_FALSE(file.ReadLine(line));

    CMemFile memory(std::vector<uint8_t>{'a', '\n', 'b'});
    ASSERT_TRUE(memory.ReadLine(line) && line == "a" && memory.ReadLine(line) && line == "b");
    EXPECT_FALSE(memory.ReadLine(line));
}

TEST(Files, ReadsWritesAndSeeksInOneFile) {
    CFile file;
    ASSERT_TRUE(file.Open("c:\\mixed", CFile::modeCreate | CFile::modeReadWrite));
    EXPECT_TRUE(file.Write("0123456789"));
    EXPECT_EQ(file.Seek(-8, CFile::end), 2);
    char two[3] = {};
    EXPECT_EQ(file.Read(two, 2), 2);
    EXPECT_STREQ(two, "23");
    EXPECT_TRUE(file.Write("AB")); // goes on where reading ended, whatever was read ahead
    EXPECT_EQ(file.GetPosition(), 6);
    EXPECT_EQ(file.Read(two, 2), 2);
    EXPECT_STREQ(two, "67");
    EXPECT_EQ(file.Read(two, 100 > 2 ? 2 : 0), 2);
    EXPECT_EQ(file.Read(two, 2), 0);
    EXPECT_TRUE(file.SetLength(5));
    EXPECT_EQ(file.GetPosition(), 5);
    EXPECT_EQ(file.Seek(-1, CFile::begin), -1);
    file.Close();
    EXPECT_EQ(Content("c:\\mixed"), "0123A");

    ASSERT_TRUE(file.Open("c:\\mixed", CFile::modeCreate | CFile::modeNoTruncate | CFile::modeWrite));
    EXPECT_EQ(file.Read(two, 2), -1);
    file.Seek(0, CFile::end);
    EXPECT_TRUE(file.Write("!"));
    file.Close();
    EXPECT_EQ(Content("c:\\mixed"), "0123A!");
}

TEST(Files, TellsWhyAFileCannotBeHad) {
    ASSERT_TRUE(WriteWholeFile("c:\\locked", "keep"));
    chmod((TestHome::Folder() + "drive_c/locked").c_str(), 0400);
    struct Case {
        const char* path;
        UINT flags;
        int error;
    };
    const Case cases[] = {{"c:\\missing", 0, kFileMissing},
                          {"c:\\none\\missing", 0, kFolderMissing},
                          {"c:\\none\\new", CFile::modeCreate | 1, kFolderMissing},
                          {"c:\\", 0, kFileRefused},
                          {"c:\\locked", CFile::modeCreate | 1, kFileRefused},
                          {"c:\\locked", CFile::modeReadWrite, kFileRefused}};
    for (const Case& c : cases) {
        CFile file;
        EXPECT_FALSE(file.Open(c.path, c.flags));
        EXPECT_EQ(file.Error(), c.error) << c.path << c.flags;
    }
    EXPECT_FALSE(WriteWholeFile("c:\\locked", "changed"));
    EXPECT_EQ(Content("c:\\locked"), "keep");
    FileStatusInfo status;
    EXPECT_TRUE(FileStatus("c:\\locked", status) && status.readOnly);
}

TEST(SafeFile, AFullDiskLeavesTheOldContent) {
    ASSERT_TRUE(WriteWholeFile("c:\\layout", "old"));
    EXPECT_TRUE(InChild([] {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit small{100000, 100000};
        setrlimit(RLIMIT_FSIZE, &small);
        CSafeFile file;
        if (!file.Open("c:\\layout")) return false;
        const std::string block(1000, 'x');
        for (int i = 0; i < 1000; i++) file.Write(block);
        return !file.Commit() && file.Error() == kDiskFull && Content("c:\\layout") == "old";
    }));
    EXPECT_EQ(FindFiles("c:\\*layout*").size(), 1u); // nothing is left beside it
}

TEST(SafeFile, ReplacesOnlyWithCommit) {
    ASSERT_TRUE(WriteWholeFile("c:\\safe", "old"));
    CFile reader;
    ASSERT_TRUE(reader.Open("c:\\safe", CFile::modeRead | CFile::shareDenyWrite));
    {
        CSafeFile file;
        ASSERT_TRUE(file.Open("c:\\safe"));
        file.Write("half");
    }
    EXPECT_EQ(Content("c:\\safe"), "old");
    CSafeFile file;
    ASSERT_TRUE(file.Open("c:\\SAFE", CFile::modeReadWrite)); // begins with the old content
    file.Seek(0, CFile::end);
    file.Write(" and new");
    EXPECT_EQ(file.GetLength(), 11);
    EXPECT_TRUE(file.Commit());
    EXPECT_EQ(Content("c:\\safe"), "old and new");
    char old[10];
    EXPECT_EQ(reader.Read(old, 10), 3); // who had it open keeps what was there
}

TEST(Files, KeepsTheTimesItIsGiven) {
    ASSERT_TRUE(WriteWholeFile("c:\\timed", "x"));
    FileStatusInfo set, got;
    set.write = 1000000000;
    set.create = 900000000;
    ASSERT_TRUE(SetFileTimes("c:\\timed", set));
    ASSERT_TRUE(FileStatus("c:\\timed", got));
    EXPECT_EQ(got.write, set.write);
    EXPECT_TRUE(got.create == set.create || got.create == set.write); // not every file system keeps it
    EXPECT_EQ(got.write100ns, 126444736000000000u);
    ASSERT_EQ(CopyFile("c:\\timed", "c:\\copy"), kFileOk);
    ASSERT_TRUE(FileStatus("c:\\copy", got));
    EXPECT_EQ(got.write, set.write);
}

TEST(Files, CopyingRespectsWhoeverWritesToTheTarget) {
    ASSERT_TRUE(WriteWholeFile("c:\\from", "new") && WriteWholeFile("c:\\to", "old"));
    CFile writer;
    ASSERT_TRUE(writer.Open("c:\\to", CFile::modeWrite));
    EXPECT_EQ(CopyFile("c:\\from", "c:\\to"), kFileShared);
    writer.Close();
    EXPECT_EQ(CopyFile("c:\\from", "c:\\to"), kFileOk);
    EXPECT_EQ(Content("c:\\to"), "new");
    EXPECT_EQ(CopyFile("c:\\nothing", "c:\\to"), kFileMissing);
    EXPECT_EQ(CopyFile("c:\\to", "C:\\TO"), kFileShared);
    EXPECT_EQ(Content("c:\\to"), "new");
}

TEST(Folders, AreMadeListedAndRemoved) {
    EXPECT_EQ(CreateFolder("c:\\list"), kFileOk);
    EXPECT_EQ(CreateFolder("C:\\LIST"), kFileExists);
    EXPECT_EQ(CreateFolder("c:\\no\\deep"), kFolderMissing);
    EXPECT_TRUE(CreateFolders("c:\\list\\Sub\\deep"));
    for (const char* name : {"b.txt", "A.TXT", "c", ".hidden", "b.txt2"})
        ASSERT_TRUE(WriteWholeFile(std::string("c:\\list\\") + name, "12"));
    const auto names = [](const char* pattern) {
        std::string all;
        for (const FoundFile& file : FindFiles(pattern)) all += file.name + (file.folder ? "/ " : " ");
        return all;
    };
    EXPECT_EQ(names("c:\\list\\*.txt"), "A.TXT b.txt ");
    EXPECT_EQ(names("c:\\list\\*.*"), ".hidden A.TXT b.txt b.txt2 c Sub/ ");
    EXPECT_EQ(names("c:\\list\\?"), "c ");
    EXPECT_EQ(names("c:\\list\\B.TXT"), "b.txt ");
    EXPECT_EQ(names("c:\\none\\*"), "");
    const FoundFile hidden = FindFiles("c:\\list\\.h*").at(0);
    EXPECT_TRUE(hidden.hidden && !hidden.system && hidden.size == 2 && Content(hidden.path) == "12");
    EXPECT_EQ(RemoveFolder("c:\\list"), kFileRefused);
    EXPECT_EQ(RemoveFolder("c:\\list\\sub\\deep"), kFileOk);
    EXPECT_GT(DiskFree("c:\\not\\yet\\there"), 0);
}

TEST(Folders, FindsProgramsAndTemporaryPlaces) {
    EXPECT_TRUE(SearchPath("sh").ends_with("/sh"));
    EXPECT_EQ(SearchPath("no such program"), "");
    ASSERT_TRUE(WriteWholeFile(WindowsFolder() + "found.ini", ""));
    EXPECT_EQ(SearchPath("FOUND.INI"), WindowsFolder() + "found.ini");
    const std::string first = TempFile("OPT", "c:\\proposed"), second = TempFile("OPT", "c:\\proposed");
    EXPECT_TRUE(first.starts_with(TempFolder() + "OPT") && first != second && FileExists(first) && FileExists(second));
}
