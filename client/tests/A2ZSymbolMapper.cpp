#include "client/refdata/A2ZSymbolMapper.h"

#include "ECommon/Globals.h"
#include "platform/core/include/File.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

TEST(A2ZSymbolMapper, WritesSymbolsAsTheZentrikServiceDoes) {
    CGlobals globals;
    globals.m_bMaintainZentrikConnection = 1;
    ASSERT_TRUE(WriteWholeFile(TestHome::Folder() + "A2ZMap.txt", "# a comment\r\n,nothing\r\nno comma\r\n old+ , new \r\nold+,newer\r\n"));
    A2ZSymbolMapper mapper;
    mapper.Load(TestHome::Folder());
    const char* const cases[][3] = {
        {"ABC-", "ABC/P", "z_"},           {"ABC-A", "ABC/PA", "z_"},     {"abc+", "ABC/W", "z_"},        {"CL05H", "CL H5", "z_"},
        {"INDEX:SPX", "$SPX", "z_"},       {"INDEX:SPX.X", "$SPX", "z_"}, {"INDEX:$SPX", "$SPX", "z_"},   {"OPRA:XYZAB", "XYZ AB", "z_"},
        {"OPRA:XYZ AB", "XYZ AB", "z_"},   {"ABC-RV", "RV:ABC-RV", "r_"}, {"RV:ABC", "RV:ABC-RV", "r_"},  {"=NYSE:IBM", "IBM", "z_"},
        {"O:IBM 05", "O:IBM 05", "z_"},    {"OLD+", "NEWER", "z_"},       {"NYSE:ABC-A", "ABC/PA", "z_"}, {"-", "-", "z_"},
        {"\x81\x01IBM", "\x81\x01IBM", ""}};
    for (const int pass : {1, 2}) // the second answers come from memory
        for (const auto& [symbol, mapped, tag] : cases) {
            std::string tagOut;
            EXPECT_EQ(mapper.Map(symbol, &tagOut), mapped) << symbol << " " << pass;
            EXPECT_EQ(tagOut, tag) << symbol;
        }
    EXPECT_EQ(mapper.Map("INDEX:O:$SPX 17A100"), "O:$SPX 17A100");
    std::string exchange, full;
    mapper.Map("NYSE:IBM", nullptr, &exchange, &full);
    EXPECT_EQ(exchange, "NYSE");
    EXPECT_EQ(full, "NYSE:IBM");

    globals.m_bUseA2ZSymbolMapper = 0;
    EXPECT_EQ(mapper.Map("abc-"), "abc-");
    globals.m_bUseA2ZSymbolMapper = 1;
    globals.m_LogonSettings.UseZentrik = 0;
    EXPECT_EQ(mapper.Map("=nyse:abc-"), "NYSE:ABC-");
    globals.m_bMaintainZentrikConnection = 0;
    EXPECT_EQ(mapper.Map("=abc-"), "=abc-");
}
