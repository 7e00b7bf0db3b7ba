#include "ravolt/base/TableWriter.h"

#include <gtest/gtest.h>

TEST(TableWriter, QuotesWhatAReaderWouldTakeApart) {
    TableWriter table(',');
    for (const char* text : {"", "5\" disk", "a, \"b\"", "\"c\"", "two\nlines"}) table.Cell(text);
    table.EndLine();
    table.Cell("next");
    table.EndLine();
    EXPECT_EQ(table.Text(), ",5\" disk,\"a, \"\"b\"\"\",\"\"\"c\"\"\",\"two\nlines\"\r\nnext\r\n");
    EXPECT_FALSE(table.Save("/no/such/folder/table.csv"));
}
