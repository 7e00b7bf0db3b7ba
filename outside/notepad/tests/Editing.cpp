// The editor as the suite starts it, worked through its window and judged by the file that it leaves.
#include "platform/core/include/Bus.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "tests/support/TestHome.h"

#include <cstdlib>
#include <gtest/gtest.h>

TEST(Notepad, SavesWithTheFilesOwnLineEndsAndEndsOnClose) {
    setenv("RAVOLT_DRIVE", "1", 1);
    const std::string path = TestHome::Folder() + "trade report.txt";
    for (const std::string text : {"one\r\ntwo\r\n", "one\ntwo", "caf\xC3\xA9\n", "caf\xE9\r\n"}) {
        ASSERT_TRUE(WriteWholeFile(path, text));
        CProcess editor;
        ASSERT_TRUE(editor.Start({.commandLine = "Notepad.exe \"" + path + "\""}));
        const auto drive = [&](const std::string& request) {
            std::string answer;
            AskProgram(editor.Id(), "drive", request, answer, 5000);
            return answer;
        };
        std::string saved;
        EXPECT_TRUE(PumpFor(20000, [&] { return drive("windows").find("trade report.txt - Notepad") != std::string::npos; }));
        drive("key\tx");
        drive("key\tCtrl+S");
        EXPECT_TRUE(PumpFor(20000, [&] { return ReadWholeFile(path, saved) && saved != text; }));
        EXPECT_EQ(saved, "x" + text);
        drive("key\tCtrl+Q");
        EXPECT_TRUE(editor.Wait(20000));
        editor.Terminate();
    }
}
