#include "platform/core/include/Registry.h"

#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(Registry, EveryValueComesBackAsWritten) {
    CRegKey key;
    EXPECT_FALSE(key.Open(kRegUser, "Software\\Test"));
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Test"));
    const std::string texts[] = {"", " blanks & \"quotes\" ", "two\r\nlines\tand % 100%25", "\x80 price \xE9"};
    for (size_t i = 0; i < std::size(texts); i++) ASSERT_EQ(key.SetText("text " + std::to_string(i), texts[i]), kRegOk);
    for (size_t i = 0; i < std::size(texts); i++) {
        std::string text = "old";
        EXPECT_TRUE(key.GetText("TEXT " + std::to_string(i), text));
        EXPECT_EQ(text, texts[i]);
    }

    // Raw data of any type and shape: with its zero, without, odd, half a surrogate pair, none at all.
    const std::vector<std::vector<uint8_t>> shapes = {{'a', 0, 0, 0},
                                                      {'a', 0},
                                                      {'a', 0, 0},
                                                      {0, 0xD8, 0, 0},
                                                      {'a', 0, 0, 0, 'b', 0, 0, 0, 0, 0},
                                                      {1, 2, 3, 4},
                                                      {1, 2, 3, 4, 5, 6, 7, 0xF8},
                                                      {}};
    for (DWORD type : {kRegText, kRegExpand, kRegBinary, kRegDword, kRegType5, kRegMulti, kRegQword}) {
        for (const auto& shape : shapes) {
            ASSERT_EQ(key.SetRaw("raw", type, shape.data(), DWORD(shape.size())), kRegOk);
            DWORD gotType = 0, size = 16;
            std::vector<uint8_t> got(16);
            ASSERT_EQ(key.Query("Raw", gotType, got.data(), size), kRegOk);
            got.resize(size);
            EXPECT_EQ(gotType, type);
            EXPECT_EQ(got, shape) << type;
        }
    }
}

TEST(Registry, TypedReadersTakeOnlyTheirOwn) {
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Typed"));
    EXPECT_EQ(key.SetDword("number", 0xFFFFFFFF), kRegOk);
    EXPECT_EQ(key.SetText("text", "12345"), kRegOk);
    EXPECT_EQ(key.SetBinary("bytes", "abcd", 4), kRegOk);
    DWORD number = 7, type, size = 4;
    std::string text = "old";
    char bytes[8] = "old";
    EXPECT_FALSE(key.GetDword("text", number));
    EXPECT_EQ(number, 7u);
    EXPECT_TRUE(key.GetDword("number", number));
    EXPECT_EQ(number, 0xFFFFFFFF);
    EXPECT_FALSE(key.GetText("number", text) || key.GetText("text", text, 4) || key.GetText("missing", text));
    EXPECT_EQ(text, "old");
    EXPECT_FALSE(key.GetBinary("bytes", bytes, 3) || key.GetBinary("bytes", bytes, 8));
    EXPECT_STREQ(bytes, "old");
    EXPECT_TRUE(key.GetBinary("bytes", bytes, 8, &size));
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(key.Query("text", type, bytes, size), kRegMoreData);
    EXPECT_EQ(size, 12u);
    EXPECT_EQ(key.Query("missing", type, bytes, size), kRegMissing);
}

TEST(Registry, KeysAreListedByTheirWrittenNames) {
    CRegKey key, other;
    for (const char* name : {"Root\\Beta", "Root\\values", "Root\\a:b/c\xC9", "Root\\.."})
        ASSERT_TRUE(other.Create(kRegMachine, name)) << name;
    EXPECT_TRUE(other.Open(kRegMachine, "ROOT\\A:B/C\xE9"));
    ASSERT_TRUE(key.Open(kRegMachine, "root"));
    std::vector<std::string> names;
    std::string name;
    for (DWORD i = 0; key.EnumKey(i, name) == kRegOk; i++) {
        names.push_back(name);
        EXPECT_TRUE(other.Create(kRegMachine, "Root\\0 new " + std::to_string(i))); // doesn't disturb the walk
    }
    EXPECT_EQ(names, (std::vector<std::string>{"..", "values", "a:b/c\xC9", "Beta"}));

    EXPECT_EQ(key.SetDword("One", 1), kRegOk);
    EXPECT_EQ(key.SetText("Two", "2"), kRegOk);
    EXPECT_EQ(key.SetDword("one", 3), kRegOk); // the first spelling stays, and its place
    DWORD type;
    std::vector<uint8_t> data;
    EXPECT_TRUE(key.EnumValue(0, name, type, data) == kRegOk && name == "One" && data[0] == 3);
    EXPECT_TRUE(key.EnumValue(1, name, type, data) == kRegOk && name == "Two" && type == kRegText);
    EXPECT_EQ(key.EnumValue(2, name, type, data), kRegNoMore);
    EXPECT_EQ(key.DeleteValue("ONE"), kRegOk);
    EXPECT_EQ(key.DeleteValue("ONE"), kRegMissing);

    EXPECT_EQ(CRegKey::DeleteTree(kRegMachine, "Root"), kRegOk);
    EXPECT_EQ(CRegKey::DeleteTree(kRegMachine, "Root"), kRegMissing);
    EXPECT_EQ(CRegKey::DeleteTree(kRegMachine, ""), kRegInvalid);
    EXPECT_EQ(key.SetDword("late", 1), kRegMissing);
}

TEST(Registry, TwoProgramsWriteAtOnceAndLoseNothing) {
    const auto write = [](const std::string& who) {
        CProfile profile("Company", "Program");
        for (int i = 0; i < 1000; i++) {
            if (!profile.WriteInt("Shared\\Deep", who + std::to_string(i), i)) return false;
        }
        return true;
    };
    const pid_t child = fork();
    if (!child) _exit(write("child") ? 0 : 1);
    EXPECT_TRUE(write("parent"));
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    const CProfile profile("Company", "Program");
    for (int i = 0; i < 1000; i++) {
        EXPECT_EQ(profile.GetInt("Shared\\Deep", "child" + std::to_string(i), -1), i);
        EXPECT_EQ(profile.GetInt("Shared\\Deep", "parent" + std::to_string(i), -1), i);
    }
}

TEST(Registry, DamageGivesDefaults) {
    CProfile profile("Company", "Damaged");
    EXPECT_EQ(profile.GetInt("Any", "thing", 5), 5);
    CRegKey key;
    EXPECT_FALSE(key.Open(kRegUser, "Software\\Company\\Damaged\\Any")); // reading makes no key
    ASSERT_TRUE(profile.WriteInt("Any", "good", 1));
    const std::string file = SuiteFolder() + "registry/user/software/company/damaged/any/values";
    std::string text;
    ASSERT_TRUE(ReadWholeFile(file, text));
    ASSERT_TRUE(WriteWholeFile(file, text + "a\tdword\tx\nb\tbinary\t1\nc\n\td\n" + std::string(3, 0) + "e\twhat\t1"));
    for (const char* name : {"a", "b", "c", "", "d", "e"}) EXPECT_EQ(profile.GetInt("Any", name, 5), 5) << name;
    EXPECT_EQ(profile.GetInt("Any", "good", 5), 1);
    EXPECT_TRUE(profile.WriteInt("Any", "a", 2));
    EXPECT_TRUE(profile.WriteInt("Any", "new", 3)); // behind a last line without an end
    EXPECT_EQ(profile.GetInt("Any", "a", 5), 2);
    EXPECT_EQ(profile.GetInt("Any", "new", 5), 3);
}

TEST(IniFile, LeavesEverythingElseAsItIs) {
    const std::string before = "; kept\r\n[One]\r\n key = old ; not a comment\r\n;key=no\r\n\r\n[TWO]\r\nkey=2\r\nnoise\r\n";
    ASSERT_TRUE(WriteWholeFile(WindowsFolder() + "Shared.ini", before));
    EXPECT_EQ(GetPrivateProfileString("one", "KEY", "", 0, "shared.INI"), "old ; not a comment");
    EXPECT_EQ(GetPrivateProfileString("one", "KEY", "", 3, "shared.INI"), "old");
    EXPECT_EQ(GetPrivateProfileInt("two", "key", 9, "shared.ini"), 2);
    EXPECT_EQ(GetPrivateProfileInt("one", "key", 9, "shared.ini"), 9);
    EXPECT_EQ(GetPrivateProfileString("three", "key", "none", 0, "shared.ini"), "none");
    ASSERT_TRUE(WritePrivateProfileString("ONE", "Key", "new", "shared.ini"));
    ASSERT_TRUE(WritePrivateProfileString("one", "more", "1", "shared.ini"));
    ASSERT_TRUE(WritePrivateProfileString("Three", "a", "b", "shared.ini"));
    ASSERT_TRUE(DeletePrivateProfileKey("two", "key", "shared.ini"));
    std::string after;
    EXPECT_TRUE(ReadWholeFile(WindowsFolder() + "shared.ini", after));
    EXPECT_EQ(after, "; kept\r\n[One]\r\n key =new\r\n;key=no\r\nmore=1\r\n\r\n[TWO]\r\nnoise\r\n\r\n[Three]\r\na=b\r\n");
    EXPECT_EQ(PrivateProfileKeys("one", "shared.ini"), (std::vector<std::string>{"key", "more"}));
}

TEST(IniFile, EveryValueComesBackAsWritten) {
    for (const char* value : {"", " ", " pass\"word ", "\"quoted\"", "'single'", "\"", "\"\"", "a=b;c", "[x]", "tail\t"}) {
        ASSERT_TRUE(DeletePrivateProfileKey("DASKEL", "InternetPassword", "daskel.ini"));
        EXPECT_EQ(GetPrivateProfileString("daskel", "internetpassword", "?", 0, "daskel.ini"), "?");
        ASSERT_TRUE(WritePrivateProfileString("DASKEL", "InternetPassword", value, "daskel.ini"));
        EXPECT_EQ(GetPrivateProfileString("daskel", "internetpassword", "?", 0, "daskel.ini"), value);
    }
    EXPECT_FALSE(WritePrivateProfileString("DASKEL", "InternetPassword", "x\n[Other]", "daskel.ini"));
    EXPECT_FALSE(WritePrivateProfileString("DASKEL", "a=b", "x", "daskel.ini"));
    EXPECT_EQ(GetPrivateProfileString("daskel", "internetpassword", "?", 0, "daskel.ini"), "tail\t");
}
