#include "platform/core/include/File.h"
#include "platform/core/include/Process.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

static std::string Suite(const std::string& arguments) {
    CProcess program;
    EXPECT_TRUE(program.Start({.commandLine = "suite " + arguments, .output = true}));
    EXPECT_TRUE(program.Wait(30000));
    return program.ReadAvailable();
}

TEST(Suite, ImplodesTablesAndBack) {
    const std::string plain = TestHome::Folder() + "plain.tab", packed = TestHome::Folder() + "packed.tab",
                      back = TestHome::Folder() + "back.tab";
    std::string table, text;
    for (int i = 0; i < 300; ++i) table += "|STRING|Title|a table of many like lines|\r\n";
    EXPECT_TRUE(WriteWholeFile(plain, table));
    EXPECT_EQ(Suite("implode " + plain + " " + packed + " text"), "");
    EXPECT_EQ(Suite("explode " + packed + " " + back), "");
    ASSERT_TRUE(ReadWholeFile(packed, text));
    EXPECT_LT(text.size(), table.size() / 20);
    ASSERT_TRUE(ReadWholeFile(back, text));
    EXPECT_TRUE(text == table);
    EXPECT_EQ(Suite("explode " + plain + " " + back), "the file isn't imploded, or is damaged\n");
}
