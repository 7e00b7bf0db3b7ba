#include "ECommon/GUtil.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(GUtil, LaysOutBracedText) {
    EXPECT_EQ(GUtil::IndentBraces("a;b{c;d}e"), "a\r\nb{\r\n   c\r\n   d\r\n}\r\ne");
    EXPECT_EQ(GUtil::IndentBraces("}{\r\n{x"), "}\r\n{\r\n   {\r\n      x");
}

TEST(GUtil, TidiesTexts) {
    EXPECT_EQ(GUtil::IndentLines("a\n\nb", 2), "a\n  \n  b\n");
    EXPECT_EQ(GUtil::IndentLines("a\n", 2), "a\n");
    for (const auto& [text, trimmed] : {std::pair("ab  ", "ab"), {"   ", ""}, {" a b", " a b"}}) {
        std::string trying = text;
        GUtil::TrimTrailingBlanks(trying);
        EXPECT_EQ(trying, trimmed);
    }
    EXPECT_TRUE(GUtil::EndsWithNoCase("FILE.TXT", ".txt"));
    EXPECT_FALSE(GUtil::EndsWithNoCase(".txt", "FILE.TXT"));
    std::vector<std::string> texts{"a", "B", "", "A"};
    GUtil::SortStrings(texts);
    EXPECT_EQ(texts, (std::vector<std::string>{"", "A", "B", "a"}));
    std::tm fields{};
    fields.tm_year = 105, fields.tm_mon = 11, fields.tm_mday = 25, fields.tm_hour = 10, fields.tm_min = 30;
    EXPECT_EQ(GUtil::ServerTimeStamp(MakeLocal(fields)), "12-25-2005_10:30:00");
    EXPECT_EQ(GUtil::FormatTimeLocale(MakeLocal(fields)), "12/25/05 10:30:00");
    EXPECT_EQ(GUtil::TraceSystemError(kDiskFull), "Error code: The disk is full.\n");
}

TEST(GUtil, TakesForeignLettersOut) {
    std::string text = "IBM\xE9,5";
    EXPECT_TRUE(GUtil::RemoveNonAscii(text));
    EXPECT_EQ(text, "IBM,5");
    EXPECT_FALSE(GUtil::RemoveNonAscii(text));
}

TEST(GUtil, ShowsTextsInTheEditor) {
    const std::string script = TestHome::Folder() + "editor", shown = TestHome::Folder() + "shown";
    ASSERT_TRUE(WriteWholeFile(script, "#!/bin/sh\ncp \"$1\" '" + shown + ".new'\nmv '" + shown + ".new' '" + shown + "'\n"));
    ASSERT_EQ(system(("chmod +x " + script).c_str()), 0);
    EXPECT_TRUE(WritePrivateProfileString("open", "editor", script, "shell.ini"));
    const std::pair<std::string, std::string> kCases[] = {{"one\r\ntwo", "one\ntwo\n3"},
                                                          {"a", "a\n3"}}; // the second gets a file of its own
    for (const auto& [text, wanted] : kCases) {
        GUtil::DumpCsaToNotepadFile({text, "\n3"}, "Details of a/b");
        std::string content;
        EXPECT_TRUE(PumpFor(20000, [&] { return ReadWholeFile(shown, content); }));
        DeleteFile(shown);
        EXPECT_EQ(content, wanted);
    }
}
