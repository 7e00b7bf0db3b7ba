#include "ECommon/GUtil.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(GUtil, LaysOutBracedText) {
    EXPECT_EQ(GUtil::IndentBraces("a;b{c;d}e"), "a\r\nb{\r\n   c\r\n   d\r\n}\r\ne");
    EXPECT_EQ(GUtil::IndentBraces("}{\r\n{x"), "}\r\n{\r\n   {\r\n      x");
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
        for (int i = 0; i < 500 && !ReadWholeFile(shown, content); ++i) Sleep(10);
        DeleteFile(shown);
        EXPECT_EQ(content, wanted);
    }
}
