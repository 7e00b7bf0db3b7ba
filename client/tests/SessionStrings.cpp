#include "client/refdata/SessionStrings.h"

#include "client/refdata/Symbology.h"

#include "ECommon/Globals.h"
#include "platform/core/include/File.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

TEST(SessionStrings, WildcardsNeverGoBack) {
    const struct {
        const char *text, *pattern;
        bool matches;
    } cases[] = {
        {"IBMX", "IBM*", true}, {"IBM", "IBM*", false}, {"XOM", "*", true},    {"ABC", "A?C", true},    {"A1C", "A#C", true},
        {"ABC", "A#C", false},  {"ABC", "AB", false},   {"AB", "ABC", false},  {"ABC", "A[xB]C", true}, {"AxxC", "A*C", true},
        {"ACxC", "A*C", false}, {"ABC", "A[B", false},  {"abc", "ABC", false}, {"ES H5", "* ?#", true},
    };
    for (const auto& [text, pattern, matches] : cases) EXPECT_EQ(WildcardMatch(text, pattern), matches) << text << " " << pattern;
}

TEST(SessionStrings, TheLongestPatternGivesTheHours) {
    CGlobals globals;
    ASSERT_TRUE(WriteWholeFile(
        TestHome::Folder() + "MktHours.inf",
        "// hours\r\n; more\r\n=18010101{62[9:30,16:00,1]}\r\n; inside\r\n19961128H\r\n:NYSE:*,no colon, NASDAQ:*\r\nAMEX:*\r\n"
        "=18010101{62[9:00,16:00,1]}\r\n:NYSE:I*\r\n"
        ";{ZENT};=18010101{62[8:00,16:00,1]}\r\n;{zent};:NYSE:ABC-\r\n"));
    SessionStrings sessions;
    ASSERT_TRUE(sessions.LoadMarketHours(TestHome::Folder(), "MktHours", false));
    const std::string wide = "18010101{62[9:30,16:00,1]}\n19961128H\n";
    EXPECT_EQ(sessions.GetSessionText(sessions.FindSessionId("\x01XOM")), wide);
    EXPECT_EQ(sessions.GetSessionText(sessions.FindSessionIdForUserSymbol("AMEX:XYZ")), wide);
    EXPECT_EQ(sessions.GetSessionText(sessions.FindSessionId("\x01IBM")), "18010101{62[9:00,16:00,1]}\n");
    EXPECT_EQ(sessions.FindSessionId("\x07XOM"), 0u);
    EXPECT_EQ(sessions.GetSessionText(sessions.FindSessionId("\x01"
                                                             "ABC-")),
              wide)
        << "lines for the other service";
    EXPECT_FALSE(sessions.LoadMarketHours(TestHome::Folder(), "Missing", false));

    ASSERT_TRUE(sessions.LoadMarketHours(TestHome::Folder(), "MktHours", true));
    const std::string early = "18010101{62[8:00,16:00,1]}\n";
    const char* preferred = "\x01"
                            "ABC/P";
    EXPECT_EQ(sessions.GetSessionText(sessions.GetSessionId(preferred)), early) << "written ABC- in the file";
    EXPECT_EQ(sessions.GetSessionId("\x07XOM"), 0u);
    sessions.SetBackstop();
    EXPECT_EQ(sessions.GetSessionId("\x07XOM"), sessions.GetBackstopId());
    EXPECT_NE(sessions.GetBackstopId(), 0u);
    globals.m_LogonSettings.UseZentrik = 0;
    EXPECT_EQ(sessions.GetSessionId("\x07XOM"), 0u);
}

TEST(SessionStrings, TriesTheOtherServicesWaysOfWriting) {
    CGlobals globals;
    const char* const cases[][2] = {{"CME:ES #F", "CME:ES07H"},   {"NYSE:ABC/P", "NYSE:ABC-"}, {"NYSE:ABC/PA", "NYSE:ABC-A"},
                                    {"NYSE:ABC/W", "NYSE:ABC+"},  {"CME:CL H5", "CME:CL05H"},  {"INDEX:$SPX", "INDEX:SPX"},
                                    {"INDEX:SPX.X", "INDEX:SPX"}, {"RV:ABC-RV", "RV:ABC"}};
    for (const auto& [asked, written] : cases) {
        SessionStrings sessions;
        const uint32_t id = sessions.AddSessionText("hours");
        sessions.AddUserFormatWildcardedSessionString(written, id);
        std::string internal;
        ASSERT_TRUE(Symbology::UserSymbolToInternalSymbol(asked, internal));
        EXPECT_EQ(sessions.GetSessionId(internal.c_str()), id) << asked;
    }
}
