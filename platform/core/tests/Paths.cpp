#include "platform/core/include/Paths.h"

#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(Paths, OneFileUnderEverySpelling) {
    ASSERT_TRUE(CreateFolders("c:\\Daten\\S\xFC"
                              "d"));
    const std::string path = "c:\\Daten\\S\xFC"
                             "d\\x.txt";
    ASSERT_TRUE(WriteWholeFile(path, "here"));
    const std::string native = TestHome::Folder() + "drive_c/Daten/S\u00FCd/x.txt";
    const std::string spellings[] = {path,
                                     Upper(path),
                                     Lower(path),
                                     "C:Daten/S\xDC"
                                     "D//x.TXT",
                                     "\\daten\\s\xFC"
                                     "d\\X.txt",
                                     "c:\\..\\..\\daten\\.\\other\\..\\S\xFC"
                                     "d\\x.txt",
                                     FromUtf8(native)};
    for (const std::string& spelling : spellings) EXPECT_EQ(NativePath(spelling), native) << spelling;
    EXPECT_EQ(NativePath("C:\\DATEN\\New\\File.TXT"), TestHome::Folder() + "drive_c/Daten/New/File.TXT");
    EXPECT_EQ(NativePath("c:\\"), TestHome::Folder() + "drive_c/");
    EXPECT_EQ(NativePath("/nowhere/A\\b"), "/nowhere/A/b");
}

TEST(Paths, TheExactNameComesFirst) {
    ASSERT_TRUE(WriteWholeFile("c:\\two", "lower"));
    ASSERT_TRUE(CreateFolders("c:\\sub"));
    ASSERT_TRUE(WriteWholeFile(TestHome::Folder() + "drive_c/sub/TWO", "upper"));
    ASSERT_EQ(RenameFile("c:\\sub\\TWO", "c:\\sub\\two"), kFileOk); // only its case changes
    EXPECT_EQ(FindFiles("c:\\sub\\*")[0].name, "two");
    ASSERT_EQ(link((TestHome::Folder() + "drive_c/sub/two").c_str(), (TestHome::Folder() + "drive_c/TWO").c_str()), 0);
    std::string text;
    EXPECT_TRUE(ReadWholeFile("c:\\TWO", text));
    EXPECT_EQ(text, "upper");
    EXPECT_TRUE(ReadWholeFile("c:\\two", text));
    EXPECT_EQ(text, "lower");
    EXPECT_TRUE(ReadWholeFile("c:\\Two", text));
    EXPECT_EQ(text, "upper"); // first in byte order
}

TEST(Paths, DrivesLieWhereTheIniFileSays) {
    ASSERT_TRUE(CreateFolders(TestHome::Folder() + "elsewhere"));
    EXPECT_EQ(NativePath("q:\\a"), TestHome::Folder() + "drive_q/a");
    ASSERT_TRUE(WritePrivateProfileString("drives", "Q", TestHome::Folder() + "elsewhere", "drives.ini"));
    EXPECT_EQ(NativePath("q:\\a"), TestHome::Folder() + "elsewhere/a");
}

TEST(Paths, DifferentNamesInOtherLettersAreDifferentPlaces) {
    for (const std::string name : {"\u5927\u962A", "\u5C71\u7530", "\u0130ndirilenler", "J\u00F6rg"}) {
        const std::string folder = TestHome::Folder() + name, text = PathJoin(FromUtf8(folder), "x");
        ASSERT_TRUE(CreateFolders(FromUtf8(folder)) && WriteWholeFile(Upper(text), name));
        EXPECT_EQ(NativePath(text), folder + "/X");
        std::string content;
        EXPECT_TRUE(ReadWholeFile(text, content));
        EXPECT_EQ(content, name);
        const auto found = FindFiles(PathJoin(FromUtf8(folder), "*"));
        ASSERT_EQ(found.size(), 1u);
        EXPECT_EQ(ToUtf8(found[0].path), folder + "/X");
    }
}

// Written by hand in an editor, which knows only UTF-8, and changed by the suite afterwards.
TEST(Paths, AnIniFileKeepsItsCoding) {
    const std::string file = TestHome::Folder() + "windows/letters.ini", line = "a=/home/J\u00F6rg/\u30C0\n";
    ASSERT_TRUE(WriteWholeFile(file, "[drives]\n" + line));
    EXPECT_EQ(GetPrivateProfileString("drives", "a", "", 0, file), FromUtf8("/home/J\u00F6rg/\u30C0"));
    ASSERT_TRUE(WritePrivateProfileString("drives", "b",
                                          "S\xFC"
                                          "d",
                                          file));
    std::string text;
    ASSERT_TRUE(ReadWholeFile(file, text));
    EXPECT_EQ(text, "[drives]\n" + line + "b=S\u00FCd\n");

    ASSERT_TRUE(WriteWholeFile(file, "[drives]\na=/home/J\xF6rg\n"));
    ASSERT_TRUE(WritePrivateProfileString("drives", "b", FromUtf8("\u30C0"), file));
    EXPECT_EQ(GetPrivateProfileString("drives", "a", "", 0, file), "/home/J\xF6rg");
    EXPECT_EQ(GetPrivateProfileString("drives", "b", "", 0, file), FromUtf8("\u30C0"));
}

TEST(Paths, TakesNamesApart) {
    struct Case {
        const char *path, *folder, *tail, *ext;
    };
    const Case cases[] = {{"c:\\a.b\\x.txt", "c:\\a.b\\", "x.txt", ".txt"},
                          {"a/b", "a/", "b", ""},
                          {"c:x", "c:", "x", ""},
                          {"dir\\", "dir\\", "", ""},
                          {"", "", "", ""}};
    for (const Case& c : cases) {
        EXPECT_EQ(PathFolder(c.path), c.folder);
        EXPECT_EQ(PathTail(c.path), c.tail);
        EXPECT_EQ(PathExt(c.path), c.ext);
    }
    EXPECT_EQ(PathJoin("c:\\a", "\\b"), "c:\\a/b");
    EXPECT_EQ(PathJoin("a/", "b"), "a/b");
    EXPECT_EQ(PathJoin("", "b"), "b");
    EXPECT_TRUE(SamePath("c:\\New\\x", "C:/NEW/X"));
    EXPECT_FALSE(SamePath("c:\\New\\x", "c:\\New\\y"));
    EXPECT_TRUE(SamePath("/new/x", "/new/./y/../X"));
    EXPECT_EQ(SafeFileName("F:ES/Z4\t\"x\"?.."), "F_ES_Z4__x__..");
    EXPECT_EQ(SafeFileName(".."), "__");
}

TEST(SuiteFolder, IsTheUsersAlone) {
    EXPECT_EQ(SuiteFolder(), TestHome::Folder());
    EXPECT_EQ(Environment("APPDATA"), SuiteFolder() + "appdata/roaming/");
    ASSERT_TRUE(WriteWholeFile(PathJoin(WindowsFolder(), "secret.ini"), "[a]\n"));
    struct stat status;
    ASSERT_EQ(stat((SuiteFolder() + "windows/secret.ini").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    ASSERT_EQ(stat((SuiteFolder() + "windows").c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    EXPECT_TRUE(FileExists(ProgramPath()));
    EXPECT_TRUE(ProgramPath().starts_with(ProgramFolder()));
}

TEST(SuiteFolder, WhatTheProgramFolderLacksIsFoundBesideThePrograms) {
    EXPECT_EQ(ProgramFolder(), SuiteFolder() + "program/");
    EXPECT_EQ(NativePath(ProgramFolder() + "CORE_partner"), InstallFolder() + "core_partner");
    EXPECT_EQ(NativePath(ProgramFolder() + "sample\\peltext\\New.tab"), InstallFolder() + "sample/PelText/New.tab");
    EXPECT_EQ(NativePath(ProgramFolder() + "Nowhere/a"), ProgramFolder() + "Nowhere/a");
    EXPECT_EQ(NativePath(ProgramFolder()), ProgramFolder());
    ASSERT_EQ(mkdir((ProgramFolder() + "Bus_Partner").c_str(), 0700), 0);
    EXPECT_EQ(NativePath(ProgramFolder() + "bus_partner/a"), ProgramFolder() + "Bus_Partner/a"); // the user's own comes first
    rmdir((ProgramFolder() + "Bus_Partner").c_str());
}

TEST(SafeFile, RemovesWhatAKilledProgramLeftBesideItsFiles) {
    ASSERT_TRUE(CreateFolders("c:\\left"));
    const std::string dead = "c:\\left\\.a.rvw~7ffffff0-1", living = Format("c:\\left\\.a.rvw~%x-1", getppid()),
                      other = "c:\\left\\.notes~old";
    for (const std::string& path : {dead, living, other}) ASSERT_TRUE(CFile().Open(path, CFile::modeCreate | CFile::modeWrite));
    ASSERT_TRUE(WriteWholeFile("c:\\left\\b.rvw", "saved"));
    EXPECT_FALSE(FileExists(dead));
    EXPECT_TRUE(FileExists(living));
    EXPECT_TRUE(FileExists(other));
}
