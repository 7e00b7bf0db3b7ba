#include "client/refdata/CorpActions.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

static ETime Day(int yyyymmdd, uint32_t timeOfDay = 0) {
    ETime day;
    day.SetYMDFromNumber(yyyymmdd);
    return day + ETime(timeOfDay);
}

TEST(CorpActions, MakesOldPricesComparable) {
    const std::string file = TestHome::Folder() + "CorpActs.inf";
    ASSERT_TRUE(WriteWholeFile(file, "; splits\r\n20050601\r\nIBM,2/1\r\nNASD:ABC,3/2\r\n:SPX,10/1\r\nbad line\r\nIBM,x/1\r\nIBM,2\r\n"
                                     "20060601\r\nIBM,3/1\r\nNASDAQ:ABC,0/5\r\n20720101\r\nIBM,7/1\r\nNEW,2/1\r\n"));
    CorpActions actions;
    ASSERT_TRUE(actions.LoadCorpActions(TestHome::Folder()));
    const uint32_t ibm = actions.GetSymbolId("IBM");
    double factor = 0, first = 0, second = 0;
    uint16_t packed = 0;
    EXPECT_TRUE(actions.GetFactor(ibm, Day(20050101), factor));
    EXPECT_DOUBLE_EQ(factor, 1.0 / 6);
    EXPECT_TRUE(actions.GetFactor(ibm, Day(20050601), factor));
    EXPECT_DOUBLE_EQ(factor, 1.0 / 3) << "the day's own prices are new ones";
    EXPECT_FALSE(actions.GetFactor(ibm, Day(20070101), factor)) << "announced splits don't count yet";
    EXPECT_TRUE(actions.IsSplitDate(ibm, Day(20050601, ETime::kDay / 2), first, second, packed));
    EXPECT_EQ(packed, 0x0201);
    EXPECT_EQ(first, 2);
    EXPECT_FALSE(actions.IsSplitDate(ibm, Day(20050602), first, second, packed));
    EXPECT_TRUE(actions.GetFactor(actions.GetSymbolId("NASDAQ:ABC"), Day(20050101), factor));
    EXPECT_DOUBLE_EQ(factor, 2.0 / 3);
    EXPECT_NE(actions.GetSymbolId("INDEX:SPX"), 0u);
    EXPECT_EQ(actions.GetSymbolId("NYSE:IBM=N"), ibm);
    EXPECT_EQ(actions.GetSymbolId("NONE"), 0u);
    EXPECT_NE(actions.GetSymbolId("NEW"), 0u) << "series that are made today hold it when the split begins to count";
    EXPECT_FALSE(actions.GetFactor(9999, Day(20050101), factor));
    std::vector<std::string> lines;
    actions.DumpSplits("NYSE:IBM", lines);
    EXPECT_EQ(lines, (std::vector<std::string>{"Split 3/1 on 6/1/2006\r\n", "Split 2/1 on 6/1/2005\r\n"}));

    // A new file comes while operators hold their numbers.
    ASSERT_TRUE(WriteWholeFile(file, "20050601\nXYZ,2/1\nIBM,4/1\n"));
    ASSERT_TRUE(actions.LoadCorpActions(TestHome::Folder()));
    EXPECT_TRUE(actions.GetFactor(ibm, Day(20050101), factor));
    EXPECT_DOUBLE_EQ(factor, 0.25);
    DeleteFile(file);
    EXPECT_FALSE(actions.LoadCorpActions(TestHome::Folder()));
    EXPECT_TRUE(actions.GetFactor(ibm, Day(20050101), factor));
}

TEST(CorpActions, CountFromNewYorksMidnight) {
    const CGlobals globals;
    ASSERT_TRUE(WriteWholeFile(TestHome::Folder() + "CorpActs.inf", "20120604\nSPL,2/1\n"));
    constexpr int64_t midnight = 1338782400;
    for (const int hours : {-2, 2}) { // the date is the same in London and Tokyo
        SetTestClock(midnight + hours * 3600);
        CorpActions actions;
        ASSERT_TRUE(actions.LoadCorpActions(TestHome::Folder()));
        double factor = 0;
        EXPECT_EQ(actions.GetFactor(actions.GetSymbolId("SPL"), Day(20120601), factor), hours > 0);
        SetTestClock(midnight + 3 * 3600);
        actions.LoadThoseOfToday();
        EXPECT_TRUE(actions.GetFactor(actions.GetSymbolId("SPL"), Day(20120601), factor));
    }
    ClearTestClock();
}
