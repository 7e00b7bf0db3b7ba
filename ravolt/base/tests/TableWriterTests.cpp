#include "ravolt/base/TableWriter.h"

#include "platform/ui/dialogs/MessageBoxes.h"

#include <gtest/gtest.h>

TEST(TableWriter, QuotesWhatAReaderWouldTakeApart) {
    TableWriter table(',');
    for (const char* text : {"", "5\" disk", "a, \"b\"", "\"c\"", "two\nlines"}) table.Cell(text);
    table.EndLine();
    table.Cell("next");
    table.EndLine();
    EXPECT_EQ(table.Text(), ",5\" disk,\"a, \"\"b\"\"\",\"\"\"c\"\"\",\"two\nlines\"\r\nnext\r\n");

    TableWriter blanks(' ');
    for (const char* text : {"IBM", "", "sell it", "7"}) blanks.Cell(text);
    EXPECT_EQ(blanks.Text(), "IBM \"\" \"sell it\" 7");

    std::string told;
    SetMessageBoxHook([&told](const std::string& text, unsigned, int&) {
        told = text;
        return true;
    });
    EXPECT_FALSE(table.Save("/no/such/folder/table.csv"));
    SetMessageBoxHook({});
    EXPECT_NE(told.find("/no/such/folder/table.csv"), std::string::npos);
}
