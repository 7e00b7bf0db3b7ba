#include "client/refdata/OfficialSymbols.h"

#include "ECommon/Globals.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/File.h"
#include "tests/support/OwnProcess.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <unistd.h>

TEST(MyMapOfficialSymbols, SurvivesARestart) {
    CGlobals globals;
    const std::string base = TestHome::Folder() + "Aliases";
    std::string today;
    ASSERT_TRUE(Symbology::UserSymbolToInternalSymbol("BRANDNEW:ABC", today));
    MyMapOfficialSymbols symbols;
    EXPECT_EQ(symbols.SetString("IBM", "=\x01IBM"), 1u);
    EXPECT_EQ(symbols.SetString("ABC", ("=" + today).c_str()), 2u);
    EXPECT_EQ(symbols.SetString("MSFT", "=\x02MSFT"), 3u);
    EXPECT_EQ(symbols.SetString(std::string(300, 'x').c_str(), "=\x01X"), 0u);
    EXPECT_EQ(symbols.GetString("unknown"), nullptr) << "the long key must not become everybody's answer";
    ASSERT_TRUE(symbols.Save(base));

    MyMapOfficialSymbols loaded;
    ASSERT_TRUE(loaded.Load(base));
    EXPECT_EQ(loaded.GetCount(), 4u);
    EXPECT_STREQ(loaded.GetString("IBM"), "=\x01IBM");
    EXPECT_EQ(loaded.GetKeyByNumber(3), "MSFT");
    EXPECT_STREQ(loaded.GetStringByNumber(3), "=\x02MSFT");
    EXPECT_EQ(loaded.GetString("ABC"), nullptr) << "its exchange code belongs to another exchange tomorrow";

    std::string values;
    ASSERT_TRUE(ReadWholeFile(base + ".STR", values));
    const std::string damaged[] = {"", values.substr(0, 3), values.substr(0, values.size() - 1), std::string("\0\0\0\0", 4),
                                   "\xff\xff\xff\xff" + values.substr(4)};
    for (const std::string& bytes : damaged) {
        ASSERT_TRUE(WriteWholeFile(base + ".STR", bytes));
        EXPECT_FALSE(loaded.Load(base));
        EXPECT_EQ(loaded.GetCount(), 1u);
        EXPECT_EQ(loaded.GetString("IBM"), nullptr);
    }
    ASSERT_TRUE(WriteWholeFile(base + ".STR", values));
    EXPECT_TRUE(loaded.Load(base));
    DeleteFile(base + ".KEY");
    EXPECT_FALSE(loaded.Load(base));

    ASSERT_TRUE(MyMapOfficialSymbols().Save(base)); // without any symbol
    EXPECT_TRUE(loaded.Load(base));
}

// A lost display ends the program in the middle of everything; the session, which is older than the symbols, saves them even then.
TEST(MyMapOfficialSymbols, AreThereUntilTheProcessHasEnded) {
    if (RunsInOwnProcess()) return;
    static constexpr char kSymbol[] = "O:WIDE 26L182.5 and what else makes it long";
    static const struct Session {
        ~Session() {
            if (TheRefData().officialSymbols.GetKeyByNumber(1) != kSymbol) _exit(1);
        }
    } session;
    EXPECT_EQ(TheRefData().officialSymbols.SetString(kSymbol, "=\x01WIDE"), 1u);
}

TEST(MyMapOfficialSymbolToDelay, PrefersTheArkwellValue) {
    MyMapOfficialSymbolToDelay delays;
    delays.Set("\x01IBM", 15 | kLocalServiceFlag, false);
    EXPECT_EQ(delays.Get("\x01IBM"), 15 | kLocalServiceFlag);
    delays.Set("\x01IBM", 20, true);
    EXPECT_EQ(delays.Get("\x01IBM"), 20u);
    delays.Set("", 5, true);
    EXPECT_EQ(delays.Get("\x01XYZ"), 0u) << "an empty symbol must not set the default";
}
